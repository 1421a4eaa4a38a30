#pragma once

/// Prints how long a guest's steps into a meeting and out of it take.
void measureSteps();
