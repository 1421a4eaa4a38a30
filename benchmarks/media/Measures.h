#pragma once

// Each prints its own lines.
void measureAudio();
void measureVideo();
