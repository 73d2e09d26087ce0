// A three-band equaliser. The plug-in turns parameters into coefficients; the process code filters with them.

#include <Algorithm/Algorithm.h>
#include <DSP/Biquad.h>
#include <DSP/Conversions.h>
#include <DSP/EqCurve.h>
#include <GUI/Frame/StandardGUI.h>
#include <GUI/Graphs/Graph.h>
#include <PluginView/EventData.h>
#include <Presets/PresetsManager.h>

#include <algorithm>
#include <string_view>
#include <vector>

namespace {

/// Parameters 0 to 8 are gain, frequency and width of the bands.
enum : size_t { kOutput = 9, kMeter = 10, kCurve = 11 };
/// Coefficients 0 to 14 are b0, b1, b2, a1 and a2 of the bands.
enum : int { kBands = 3, kCoefsPerBand = 5, kOutputCoef = 15, kNumCoefs = 16, kNumStates = 7 };

/// Loads presets that are dropped anywhere in the window: all controls are asked, wherever the mouse is.
class Curve : public KCGraph {
public:
    using KCGraph::KCGraph;

    bool FileDragOver(PluginViewManager::KCEventData* event) override {
        if (!std::string_view(event->GetDraggedFile()).ends_with(".xps")) return false;
        event->AcceptDraggedFile();
        return true;
    }
    KTBuffers* FileDrop(PluginViewManager::KCEventData* event) override {
        cALGORITHM* const plugin = GetGUI()->GetAlg();
        Preset::CPresetsManager* const presets = plugin->GetPresetsManager();
        const FM::KCStPath file(event->GetDraggedFile(), true);
        if (presets->UserExternalPresetFile_Open(CPublicAlg(plugin), file) == 0)
            GetGUI()->PostLoadMenu(presets);
        return nullptr;
    }
};

class Equaliser : public cALGORITHM {
public:
    using cALGORITHM::cALGORITHM;

    KCGUIControl* CreateSpecificControls(CStandardGUI_X* gui, const KCFixedStringBase& type) override {
        return type == "Graph" ? new Curve(gui) : nullptr;
    }

protected:
    KTBuffers* UpdateParamSelf(size_t param) override {
        SetParamToUpdateFlag(param, kRefreshDisplay); // the next idle call shows the value
        if (param == kMeter || param == kCurve) return nullptr;
        if (param == kOutput) return Send(kOutputCoef, WriteOutput());
        const int band = int(param / 3);
        return Send(band * kCoefsPerBand, WriteBand(band));
    }

    /// Everything anew: the setup or the sample rate may be another one.
    KTBuffers* UpdateAlgSelf() override {
        m_Z1.clear();
        for (int band = 0; band < kBands; ++band) WriteBand(band);
        WriteOutput();
        return Send(0, kNumCoefs);
    }
    KTBuffers* InitAlgSelf(bool) override { return UpdateAlgSelf(); }

    /// While it is bypassed, the process code gets these coefficients: every band passes the signal on.
    void SetBypassCoefsSelf() override {
        for (int band = 0; band < kBands; ++band) ConvertFracToCoefsWithBypass(1, band * kCoefsPerBand);
        ConvertFracToCoefsWithBypass(1, kOutputCoef);
    }

    int UpdateDisplaySelf(size_t param) override {
        SetParamToUpdateFlag(param, 0);
        if (param == kCurve) UpdateCurve();
        return 0;
    }
    bool GetInitialStatesSelf(char* states) override {
        std::fill_n(states, kNumStates * GetDSPWordSize(), char{});
        return true;
    }

private:
    /// Both write into the image of the coefficients and return how many they wrote.
    int WriteBand(int band) {
        const size_t first = size_t(band) * 3;
        BIQUAD& bell = m_Bands[band];
        OVBell(GetParamRealWorld(first + 1), GetParamRealWorld(first), GetParamRealWorld(first + 2), &bell,
               GetSampleRate());
        bell.m_Position = int(GetParamState(first + 1));
        bell.m_Computed = 0;
        SetParamToUpdateFlag(kCurve, kRefreshDisplay);
        int coef = band * kCoefsPerBand;
        for (const double value : {bell.b0, bell.b1, bell.b2, bell.a1, bell.a2})
            ConvertFracToCoefs(value, coef++);
        return kCoefsPerBand;
    }
    int WriteOutput() {
        ConvertFracToCoefs(dbToGain(GetParamRealWorld(kOutput)), kOutputCoef);
        return 1;
    }
    KTBuffers* Send(int first, int count) {
        return PrepareCoefBuffer(first, count, GetPointerToCoef(GetActiveSetup(), first), true);
    }

    /// Brings the bands that changed into the graph of the curve, 1000 units high: 25 for each dB.
    void UpdateCurve() {
        sCONTROL_PARAM& curve = *GetParam(kCurve);
        const int count = int(curve.GetGraphSize(GetActiveSetup()));
        auto* points = static_cast<KCPoint2D<short>*>(curve.GetGraph(GetActiveSetup()));
        if (m_Z1.empty()) {
            m_Z1.resize(size_t(count));
            m_Z2.resize(size_t(count));
            KUInit_ZPlain_Axes(count, points, *GetParam(1), m_Z1.data(), m_Z2.data(), GetSampleRate(), 500);
            for (int band = 0; band < kBands; ++band) {
                m_BandCurves[band].assign(size_t(count), 0);
                m_Bands[band].m_CurveCache = m_BandCurves[band].data();
            }
        }
        Compute_Eq_Curve(count, kBands, m_Bands, points, m_Z1.data(), m_Z2.data(), 250);
    }

    BIQUAD m_Bands[kBands];
    std::vector<int16_t> m_BandCurves[kBands];
    std::vector<TKelvoComplex<double>> m_Z1, m_Z2; ///< the points' frequencies; empty: the curve starts anew
};

} // namespace

/// The host's way in. It disposes of the instance and deletes it.
extern "C" KELVO_API cALGORITHM* CreateAlgorithm(const KelvoComponentInfo& info,
                                                 KTResContainerType*& container) {
    return new Equaliser(info, container);
}
