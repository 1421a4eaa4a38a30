#include "rtc/mvc/MvcModule.h"
#include "rtc/mvc/MvcwModule.h"

// In a file of its own, so that a program with another engine doesn't link the real one and its codecs.
int Mvc_Start() {
    return rtc::mvc::start(qivmme::VoiceEngine::Create);
}
