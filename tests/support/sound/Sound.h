#pragma once

#include "rtc/media/sound/Samples.h"

#include <string>

namespace support {

/// Mono at 16 kHz, as the engine has it.
using Sound = qivmme::audio::Samples;
using SoundSpan = qivmme::audio::SampleSpan;

/// English speech from espeak-ng, of exactly this length. Each talker has a voice and a text of their own, so two of
/// them never sound alike; the text repeats after about twenty seconds. Throws when espeak-ng fails.
Sound speech(double seconds, int talker = 0);
Sound tone(double hertz, double seconds, double amplitude = 8000);

void writeWav(const std::string& path, SoundSpan sound);
/// Converted to mono at 16 kHz; empty for a file that can't be read.
Sound readWav(const std::string& path);

/// In dB relative to full scale; -120 for silence.
double levelDb(SoundSpan sound);
/// The same of the loudest 100 ms.
double loudestDb(SoundSpan sound);
/// For how long there is anything as loud as this to hear, counted in pieces of so many milliseconds.
int audibleMs(SoundSpan sound, double leastDb, int pieceMs = 10);
/// The share of the power, 0 to 1, that lies at this frequency.
double shareAt(SoundSpan sound, double hertz);

/// How surely `output` holds `speech`, or a part of it, at whatever place and volume: the share (0 to 1) of the
/// output's audible 300 ms pieces whose spectrum moves as some piece of `speech` does. Codecs, pauses, concealment and
/// a little time stretching hardly lower it. The same speech gives more than 0.7, another talker less than 0.2, and
/// silence 0.
double likeness(SoundSpan output, SoundSpan speech);

/// For `eventually`: whether the output holds at least a second of this speech, whatever else it holds.
bool contains(SoundSpan output, SoundSpan speech);

/// By how many samples the waveform of `output` is behind that of `input`; negative when it is ahead.
int lagOf(SoundSpan output, SoundSpan input);

} // namespace support
