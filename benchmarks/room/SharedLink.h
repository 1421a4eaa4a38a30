#pragma once

/// Somebody sends or fetches a large file for 20 s over one way of the guest's link: how the sound and the picture fare
/// that go this way, and whether the picture that goes the other way, which is free, keeps its size.
void measureSharedLink();
