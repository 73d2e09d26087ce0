#pragma once

// What can modulate a parameter, as the plug-in lists it. A parameter chooses one of them by its number.

#include "Core/Color.h"
#include "Core/Geometry.h"
#include "GUI/Frame/Forward.h"
#include "Params/RegisterInfo.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

struct KSModSource {
    int32_t kind = 0; ///< 1: it adds to the value, -1: it takes away, 0: both
    char reserved[36]{};
    char label[4]{}; ///< at most three characters and a terminator
    KCRGBAColor color;
};
static_assert(sizeof(KSModSource) == 48 && offsetof(KSModSource, label) == 40);

struct KSModSourceTable {
    KSModSource sources[16];
    uint32_t count = 0;
};
static_assert(offsetof(KSModSourceTable, count) == 768);

/// The plug-in's own; null: it has none.
const KSModSourceTable* GetModSources(cALGORITHM* alg);
/// `number` is a parameter's state: 1 is the first source. Null: there is none of that number.
const KSModSource* FindModSource(const KSModSourceTable* table, double number);

/// What modulates the value of a control, as its registrations say. They hold until the control changes.
struct KSModulation {
    const KSModSource& source;
    double depth; ///< 1: up by the whole range; below 0 downwards
    const KCParamRegistrationData& value;
};

/// `source` and `depth` are the gestures of their registrations; that of the value is User10. Nothing when
/// one of the three is missing, or when no source is chosen.
std::optional<KSModulation> GetModulation(const std::vector<KCParamRegistrationData>& registrations,
                                          const KSModSourceTable* table, ERegisterType source,
                                          ERegisterType depth);
/// Where the modulated value is between the first and the last one, 0 to 1. The parameter of the depth keeps
/// the difference in its graph data; without it: nothing.
std::optional<double> GetModulatedFraction(const std::vector<KCParamRegistrationData>& registrations,
                                           ERegisterType depth, double fraction);
/// The dot that shows it, in this colour unless a description has another.
inline constexpr KCRGBAColor kModDotColor{255, 255, 255, 80};
void DrawModDot(kvGS::KCGraphicStreamBinaryWriter& writer, const KCPoint2D<short>& center,
                const KCRGBAColor& color);
