#include "tests/app/monkey/Curiosity.h"

#include <cmath>

namespace mirovo::monkey {

namespace {

/// What a place's promise is worth from one tap away.
constexpr double Discount = 0.6;

} // namespace

void Curiosity::see(const Scene& scene) {
    if (!_lastChoice)
        return;
    _destinations[_lastChoice->key] = scene.place;
    _destinationsOfKind[_lastChoice->kind].insert(scene.place);
    _lastChoice.reset();
}

const Target& Curiosity::choose(const Scene& scene) {
    std::vector<double> weights;
    for (const Target& target : scene.targets)
        weights.push_back(std::pow(appealOf(target, scene.place), 3));
    const Target& chosen = scene.targets[_dice.weighted(weights)];
    ++_taps[chosen.key];
    ++_tapsOfKind[chosen.kind];
    _lastChoice = chosen;

    double promise = 0;
    for (const Target& target : scene.targets)
        promise = std::max(promise, appealOf(target, scene.place));
    _promise[scene.place] = promise;
    return chosen;
}

double Curiosity::appealOf(const Target& target, const QString& place) const {
    // The rows of a list all lead to one place, and share their novelty; those of a menu each have their own.
    const double variety = std::max<qsizetype>(_destinationsOfKind.value(target.kind).size(), 1);
    const double known = _taps.value(target.key) + _tapsOfKind.value(target.kind) / (variety * variety);
    const double novelty = 1 / (1 + known + (target.objectName == "backButton"));
    const QString destination = _destinations.value(target.key, place);
    return destination == place ? novelty : std::max(novelty, Discount * _promise.value(destination));
}

} // namespace mirovo::monkey
