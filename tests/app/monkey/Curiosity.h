#pragma once

#include "tests/app/monkey/Dice.h"
#include "tests/app/monkey/Scene.h"

#include <QHash>
#include <QSet>

namespace mirovo::monkey {

/// Chooses what to tap. It prefers what was seldom tapped, and what has led to a place where such things were left.
class Curiosity {
public:
    explicit Curiosity(Dice& dice) : _dice(dice) {}

    /// Takes the scene for the outcome of the last choice.
    void see(const Scene& scene);
    /// The scene has targets.
    const Target& choose(const Scene& scene);

private:
    double appealOf(const Target& target, const QString& place) const;

    Dice& _dice;
    QHash<QString, int> _taps;
    QHash<QString, int> _tapsOfKind;
    QHash<QString, QString> _destinations;
    QHash<QString, QSet<QString>> _destinationsOfKind;
    /// For each place, the greatest appeal that was left there.
    QHash<QString, double> _promise;
    std::optional<Target> _lastChoice;
};

} // namespace mirovo::monkey
