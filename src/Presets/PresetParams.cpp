/*
 * Carries parameter values and link laws between a plug-in's vectors and the tagged blocks of a
 * CPresetInfo. Values are saved as descriptors under the parameter's name, which is how LoadParam
 * finds them again; the listed parameters of SaveSpecificParamsToPreset become one text that
 * nothing here reads back. A link law is a block of doubles plus descriptors whose names the saver
 * and the loader must share. After loading parameters, FinishLoad switches off the preset's own
 * values, so that a later read of its data doesn't overwrite them.
 */
#include "Presets/PresetParams.h"

#include "Core/Convert.h"
#include "Core/MemObj.h"
#include "Params/Param.h"
#include "Presets/PluginSpecific.h"
#include "Presets/PresetData.h"
#include "Presets/PresetGroup.h"
#include "Presets/PresetInfo.h"
#include "Presets/PresetXML.h"

#include <cmath>

namespace kvKelvoV13_1_0_186::Preset {

namespace {

using KTParams = std::vector<sCONTROL_PARAM>;

constexpr const char* linkLawBlock = "Source/Target States";
constexpr size_t longestText = 100000;

// The setup serves as index into dRealWorld, so eSetupActive is refused along with unknown values.
bool IsSetup(EPluginSetup setup) { return setup == eSetupA || setup == eSetupB; }

bool NamesNone(const int* indices, size_t count) { return !indices || count == 0 || indices[0] == -1; }

/// Calls `visit` with each parameter that the list names.
template <class Visit> void ForEachParam(KTParams& params, const int* indices, size_t count, Visit visit) {
    const bool isAll = indices[0] == -2;
    if (isAll) count = std::min(count, params.size());
    // A negative entry becomes a huge size_t and fails the range check like one past the end. Of
    // five parameters, the list 3, -1, 7, 0 visits 3 and 0: -1 has its special meaning in the
    // first place alone.
    for (size_t i = 0; i < count; ++i)
        if (const size_t id = isAll ? i : static_cast<size_t>(indices[i]); id < params.size())
            visit(params[id]);
}

void LoadParam(const CPresetInfo& info, int block, EPluginSetup setup, sCONTROL_PARAM& param) {
    const KCFixedString<255> text = info.GetPluginSpecificDescriptor_Index(param.m_Name, block, setup);
    // A parameter that the block doesn't name keeps its value, as does one whose text is no
    // number: that comes back as NaN.
    if (text.empty()) return;
    const double value = ReadRealWorld(text.view(), info.IsStringToDoubleObsoleteVersion());
    if (std::isnan(value)) return;
    param.dRealWorld[setup] = value; // a preset changes its own setup alone
    param.UpdateStateFromRealWorld(setup);
    param.UpdateParamDisplay();
}

/// The preset's own values would replace the loaded ones.
int FinishLoad(CPresetInfo& info) {
    for (sPresetData* data : info.GetPresetDataVec()) data->SetLoadParams(false);
    return eNoErr;
}

/// As many of the block's states as it says and has.
int LoadStates(const CPresetInfo& info, int block, EPluginSetup setup, LinkLawsConn& law) {
    if (info.FindPluginSpecific_Index(block, setup)->GetDataType() != eBufferDouble)
        return eDataFormatNotSupported;
    Utils::KCStMemObj data;
    if (const int error = info.GetPluginSpecificData_Index(block, data, setup)) return error;
    const Utils::KCStMemObjVecConst<double> states(data);
    const int said = KUAtol(info.GetPluginSpecificDescriptor_Index("NumPoints", block, setup).c_str());
    // NumPoints counts source and target states together. With 6 said and 8 stored, half is 3:
    // states 0 to 2 are the source, 3 to 5 the target. An odd count loses its last state, and a
    // negative one gives none.
    const size_t half = std::min<size_t>(states.size(), static_cast<size_t>(std::max(said, 0))) / 2;
    law.m_SourceStates.assign(states.begin(), states.begin() + half);
    law.m_TargetStates.assign(states.begin() + half, states.begin() + 2 * half);
    return eNoErr;
}

} // namespace

int SaveParamsToPreset(CPresetInfo* info, KTParams& params, size_t count, int tag, EPluginSetup setup) {
    if (!IsSetup(setup)) return ePluginSpecifcNotExisting;
    // The block carries no data, its descriptors are the content. It has to be there before they
    // are added, since they find it by its tag.
    info->AddPluginSpecifcData(nullptr, 0, KCFixedString<63>("Internal Params"), tag, eNoData, setup,
                               eKeepEndianity);
    info->AddPluginSpecifcDescriptor_Tag(tag, "SlotIndex", "0", setup);
    int result = info->AddPluginSpecifcDescriptor_Tag(tag, "Bypass", "true", setup);
    for (size_t id = 0; id < std::min(count, params.size()); ++id) {
        KCFixedString<31> value;
        value.append_double_with_precision(params[id].dRealWorld[setup], 10);
        result = info->AddPluginSpecifcDescriptor_Tag(tag, params[id].m_Name, value, setup);
    }
    return result;
}

int SaveSpecificParamsToPreset(CPresetInfo* info, KTParams& params, size_t, int tag, EPluginSetup setup,
                               const int* indices, size_t indexCount) {
    if (NamesNone(indices, indexCount) || !IsSetup(setup)) return ePresetInfoNotFound;
    // The first pass measures, the second writes. With "Cutoff" as the longest name the width is
    // 9: it gets 3 spaces and "Q" gets 8, so the commas line up.
    size_t count = 0, width = 0;
    ForEachParam(params, indices, indexCount, [&](const sCONTROL_PARAM& param) {
        ++count;
        width = std::max<size_t>(width, param.m_Name.size() + 3);
    });
    std::string text = "\nParams size: " + std::to_string(count) + "\n";
    bool isFull = false;
    ForEachParam(params, indices, indexCount, [&](const sCONTROL_PARAM& param) {
        std::string line = "\t\t{\t" + std::string(param.m_Name.view());
        line.append(width - param.m_Name.size(), ' ').append(", ");
        line.append(FormatFixed(param.dRealWorld[setup])).append(",\t}\t,\n");
        // Once a line doesn't fit, later and shorter ones are left out too, so the text ends early
        // but has no gap. The count at its head still includes them.
        isFull = isFull || text.size() + line.size() > longestText;
        if (!isFull) text += line;
    });
    return info->AddPluginSpecifcData(text.data(), text.size(), KCFixedString<63>("Specific Params"), tag,
                                      eBufferString, setup, eKeepEndianity);
}

int LoadParamsFromPreset(CPresetInfo* info, KTParams& params, size_t count, int block, const int* indices,
                         EPluginSetup setup) {
    // Returning here skips FinishLoad: with nothing to load, the preset's own values stay in use.
    if (NamesNone(indices, count) || !IsSetup(setup)) return eNoErr;
    ForEachParam(params, indices, count,
                 [&](sCONTROL_PARAM& param) { LoadParam(*info, block, setup, param); });
    return FinishLoad(*info);
}

int LoadAllParamsFromPreset(CPresetInfo* info, KTParams& params, int count, int block, const int*,
                            EPluginSetup setup) {
    if (!IsSetup(setup)) return eNoErr;
    // A negative count becomes 0 before the cast, which would otherwise turn it into a huge number
    // and load everything.
    for (size_t id = 0; id < std::min(params.size(), static_cast<size_t>(std::max(count, 0))); ++id)
        LoadParam(*info, block, setup, params[id]);
    return FinishLoad(*info);
}

int SaveLinklawToPreset(CPresetInfo* info, int firstTag, EPluginSetup setup,
                        std::vector<LinkLawsConn>& laws) {
    int result = eNoErr;
    int position = 0;
    for (const LinkLawsConn& law : laws) {
        const int tag = firstTag + position;
        // Source states first, target states behind them: LoadStates splits the block in this
        // order.
        std::vector<double> states(law.m_SourceStates);
        states.insert(states.end(), law.m_TargetStates.begin(), law.m_TargetStates.end());
        info->AddPluginSpecifcData(states.data(), states.size() * sizeof(double),
                                   KCFixedString<63>(linkLawBlock), tag, eBufferDouble, setup,
                                   eKeepEndianity);
        const auto add = [&](const char* name, const KCFixedString<1023>& value) {
            result = info->AddPluginSpecifcDescriptor_Tag(tag, name, value, setup);
        };
        add("SlotIndex", KCFixedString<1023>(position));
        add("Bypass", "true");
        add("source_parameter", KCFixedString<1023>(law.m_SourceParam));
        add("target_parameter", KCFixedString<1023>(law.m_TargetParam));
        add("NumPoints", KCFixedString<1023>(states.size()));
        ++position;
    }
    return result;
}

int LoadLinklawFromPreset(CPresetInfo* info, int block, EPluginSetup setup, std::vector<LinkLawsConn>& laws) {
    if (info->GetPluginSpecificName_Index(block, setup) != linkLawBlock) return eNoErr;
    const auto number = [&](const char* name) {
        return KUAtol(info->GetPluginSpecificDescriptor_Index(name, block, setup).c_str());
    };
    LinkLawsConn& law = laws.emplace_back();
    law.m_SourceParam = number("source_parameter");
    law.m_TargetParam = number("target_parameter");
    return LoadStates(*info, block, setup, law);
}

} // namespace kvKelvoV13_1_0_186::Preset
