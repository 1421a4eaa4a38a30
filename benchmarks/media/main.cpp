#include "benchmarks/media/Measures.h"

int main() {
    measureAudio();
}
