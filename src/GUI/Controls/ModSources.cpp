/*
 * Finds the source that modulates a parameter, and works out how far and where to show it.
 * GetModSources asks the plug-in for its table, and GetModulation combines an entry of it with the
 * control's registrations. GetModulatedFraction needs no table, only the graph data of the depth
 * parameter, and DrawModDot draws a dot at a point the caller has chosen.
 */
#include "GUI/Controls/ModSources.h"

#include "Algorithm/Algorithm.h"
#include "GUI/ControlBase/RegistrationValues.h"
#include "GraphicStream/Writer.h"

#include <algorithm>

const KSModSourceTable* GetModSources(cALGORITHM* alg) {
    constexpr int64_t kModSources = 1;
    const KSModSourceTable* table = nullptr;
    // The table stays null unless the call fills it in.
    if (alg) alg->GetPluginInfo_struct_Private(&table, kModSources);
    return table;
}

const KSModSource* FindModSource(const KSModSourceTable* table, double number) {
    // The count comes from the plug-in, so it is capped at the 16 entries that the array has.
    const size_t count = table ? std::min<size_t>(table->count, std::size(table->sources)) : 0;
    // Fractions round down: with three sources, 3.9 still finds the third at index 2, while 0.9
    // and 4 find none.
    return number >= 1 && number < double(count) + 1 ? &table->sources[size_t(number) - 1] : nullptr;
}

std::optional<KSModulation> GetModulation(const std::vector<KCParamRegistrationData>& registrations,
                                          const KSModSourceTable* table, ERegisterType source,
                                          ERegisterType depth) {
    const KCParamRegistrationData* sourceOf = FindRegistration(registrations, source);
    const KCParamRegistrationData* depthOf = FindRegistration(registrations, depth);
    const KCParamRegistrationData* value = FindRegistration(registrations, eRegisterUser10);
    if (!sourceOf || !depthOf || !value) return std::nullopt;
    const KSModSource* found = FindModSource(table, sourceOf->GetValue());
    if (!found) return std::nullopt;
    // The depth runs from 0 to 1000 with its middle at no modulation: 0 becomes -1, 500 becomes 0
    // and 1000 becomes 1. Source and value are references into the table and the registrations.
    return KSModulation{*found, 2 * depthOf->GetValue() / 1000 - 1, *value};
}

std::optional<double> GetModulatedFraction(const std::vector<KCParamRegistrationData>& registrations,
                                           ERegisterType depth, double fraction) {
    const KCParamRegistrationData* found = FindRegistration(registrations, depth);
    const auto difference = found ? GetGraphNumber<int32_t>(*found) : std::nullopt;
    if (!difference) return std::nullopt;
    // The difference is in thousandths of the range. From 0.8, a difference of 300 would lead to
    // 1.1 and is held at 1.
    return std::clamp(fraction + *difference * 0.001, 0.0, 1.0);
}

void DrawModDot(kvGS::KCGraphicStreamBinaryWriter& writer, const KCPoint2D<short>& center,
                const KCRGBAColor& color) {
    constexpr int kSize = 5;
    kvGS::SGSDrawOval dot;
    // 5 / 2 is 2 in integers, so the odd size leaves two pixels on either side of the centre.
    dot.rect = {center.x - kSize / 2, center.y - kSize / 2, kSize, kSize};
    dot.slices_num = 100;
    kvGS::KCRGBAColorToSGSRGBAColor(color, dot.draw_color);
    writer.DrawOval(dot);
}
