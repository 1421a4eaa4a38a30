#pragma once

/// How many of a thousand minutes at 20 % loss have a picture that stands for 2 % of the time or more, and how long it
/// stands in the worst of them.
void measurePicture();
