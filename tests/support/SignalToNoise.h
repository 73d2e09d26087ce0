#pragma once

#include <cmath>
#include <numbers>
#include <span>
#include <vector>

inline std::vector<float> Sine(int frequency, int rate, double seconds) {
    std::vector<float> sine(static_cast<size_t>(rate * seconds));
    for (size_t i = 0; i < sine.size(); ++i)
        sine[i] = static_cast<float>(
            0.9 * std::sin(2 * std::numbers::pi * frequency * static_cast<double>(i) / rate));
    return sine;
}

/// The power of a sine in one second of sound against that of everything else but a constant, in dB. Over
/// whole periods sine, cosine and constant are independent, so that three sums fit them.
template <class T> double SignalToNoise(std::span<const T> second, int frequency) {
    const auto n = static_cast<double>(second.size());
    const auto angle = [&](size_t i) {
        return 2 * std::numbers::pi * frequency * static_cast<double>(i) / n;
    };
    double sine = 0, cosine = 0, constant = 0, noise = 0;
    for (size_t i = 0; i < second.size(); ++i) {
        sine += second[i] * std::sin(angle(i)) * 2 / n;
        cosine += second[i] * std::cos(angle(i)) * 2 / n;
        constant += second[i] / n;
    }
    for (size_t i = 0; i < second.size(); ++i) {
        const double rest = second[i] - sine * std::sin(angle(i)) - cosine * std::cos(angle(i)) - constant;
        noise += rest * rest / n;
    }
    return 10 * std::log10((sine * sine + cosine * cosine) / 2 / noise);
}
