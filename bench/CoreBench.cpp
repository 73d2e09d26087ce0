/*
 * Compares the library's fixed-size text with boost::static_string and std::string at joining,
 * copying, assigning and comparing, and its number conversions with the standard to_chars and
 * from_chars. The text tasks are templates over the text type, so the three candidates run the
 * same code, and g_Texts registers them at start-up. Inputs and results go through DoNotOptimize,
 * which stops the compiler from working out an answer beforehand or dropping it.
 */
#include "Core/Convert.h"
#include "Versus.h"

#include <boost/static_string.hpp>

#include <charconv>
#include <string>

// Names as the library joins them: a parameter's group, its name and its unit.
namespace {

using OurText = KCFixedString<63>;
using StaticText = boost::static_string<63>;

// Joined with two spaces they have 10 + 1 + 14 + 1 + 8 = 34 characters. That fits the 63 of the
// fixed texts, but is more than the usual std::string keeps without the heap.
const char* const g_Parts[] = {"Compressor", "Threshold left", "decibels"};

template <class Text> void Join(benchmark::State& state) {
    Text parts[] = {g_Parts[0], g_Parts[1], g_Parts[2]};
    for (auto _ : state) {
        // The compiler has to assume that the parts have changed here, so it can't join them once
        // for all passes.
        benchmark::DoNotOptimize(parts);
        Text joined(parts[0]);
        joined.append(" ").append(parts[1].c_str()).append(" ").append(parts[2].c_str());
        benchmark::DoNotOptimize(joined);
    }
}

template <class Text> void Copy(benchmark::State& state) {
    Text source("Compressor Threshold left");
    for (auto _ : state) {
        benchmark::DoNotOptimize(source);
        // A new object in each pass, so its destruction is timed too.
        Text copy(source);
        benchmark::DoNotOptimize(copy);
    }
}

template <class Text> void Assign(benchmark::State& state) {
    Text source("Compressor Threshold left");
    // The target outlives the passes, so a std::string can reuse the memory of its first
    // assignment; Copy has no such help.
    Text target;
    for (auto _ : state) {
        benchmark::DoNotOptimize(source);
        target = source;
        benchmark::DoNotOptimize(target);
    }
}

template <class Text> void Equal(benchmark::State& state) {
    // Two equal texts in separate objects: the comparison can't stop early at a difference.
    Text a("Compressor Threshold left");
    Text b("Compressor Threshold left");
    for (auto _ : state) {
        benchmark::DoNotOptimize(a);
        benchmark::DoNotOptimize(b);
        bool equal = a == b;
        benchmark::DoNotOptimize(equal);
    }
}

template <class Text> void Less(benchmark::State& state) {
    // The texts part at their 22nd character, "l" against "r", after 21 equal ones, so most of the
    // text has to be read for the answer, which is true.
    Text a("Compressor Threshold left");
    Text b("Compressor Threshold right");
    for (auto _ : state) {
        benchmark::DoNotOptimize(a);
        benchmark::DoNotOptimize(b);
        bool less = a < b;
        benchmark::DoNotOptimize(less);
    }
}

// Initialising this constant runs the registration before main. Its value has no other use.
const bool g_Texts = [] {
    const auto versus = [](const std::string& task, auto ours, auto staticString, auto string) {
        // Task and candidate are joined by a slash, as in "copy a text/ours".
        benchmark::RegisterBenchmark((task + "/ours").c_str(), ours);
        benchmark::RegisterBenchmark((task + "/boost::static_string").c_str(), staticString);
        benchmark::RegisterBenchmark((task + "/std::string").c_str(), string);
    };
    versus("join three texts", Join<OurText>, Join<StaticText>, Join<std::string>);
    versus("copy a text", Copy<OurText>, Copy<StaticText>, Copy<std::string>);
    versus("assign a text", Assign<OurText>, Assign<StaticText>, Assign<std::string>);
    versus("equal texts", Equal<OurText>, Equal<StaticText>, Equal<std::string>);
    versus("order two texts", Less<OurText>, Less<StaticText>, Less<std::string>);
    return true;
}();

KELVO_BENCH("double to fixed decimals", "ours", [](benchmark::State& state) {
    double value = -12.345678;
    for (auto _ : state) {
        benchmark::DoNotOptimize(value);
        OurText text;
        text << value;
        benchmark::DoNotOptimize(text);
    }
});
KELVO_BENCH("double to fixed decimals", "to_chars", [](benchmark::State& state) {
    double value = -12.345678;
    for (auto _ : state) {
        benchmark::DoNotOptimize(value);
        // One of the 64 characters is held back for the terminating zero, which to_chars does not
        // write. Ten decimals make this "-12.3456780000".
        char text[64];
        *std::to_chars(text, text + 63, value, std::chars_format::fixed, 10).ptr = 0;
        benchmark::DoNotOptimize(text);
    }
});

KELVO_BENCH("double to text and back", "ours", [](benchmark::State& state) {
    double value = -12.345678;
    for (auto _ : state) {
        benchmark::DoNotOptimize(value);
        double back = TextToNumber<double>(FormatShortest(value));
        benchmark::DoNotOptimize(back);
    }
});
KELVO_BENCH("double to text and back", "to_chars, from_chars", [](benchmark::State& state) {
    double value = -12.345678;
    for (auto _ : state) {
        benchmark::DoNotOptimize(value);
        char text[64];
        // Without a precision, to_chars writes the shortest text that reads back as the same
        // double. It has no terminating zero, so the end is passed on to from_chars.
        const char* const end = std::to_chars(text, std::end(text), value).ptr;
        double back = 0;
        std::from_chars(text, end, back);
        benchmark::DoNotOptimize(back);
    }
});

} // namespace
