#include "benchmarks/media/Measures.h"

int main() {
    measureVideo();
    measureAudio();
}
