// A three-band equaliser. The plug-in turns parameters into coefficients; the process code filters with them.

#include <Algorithm/Algorithm.h>
#include <DSP/Biquad.h>
#include <DSP/Conversions.h>

namespace {

/// Parameters 0 to 8 are gain, frequency and width of the bands.
enum : size_t { kOutput = 9, kMeter = 10 };
/// Coefficients 0 to 14 are b0, b1, b2, a1 and a2 of the bands.
enum : int { kBands = 3, kCoefsPerBand = 5, kOutputCoef = 15, kNumCoefs = 16, kNumStates = 7 };

class Equaliser : public cALGORITHM {
public:
    using cALGORITHM::cALGORITHM;

protected:
    KTBuffers* UpdateParamSelf(size_t param) override {
        if (param == kMeter) return nullptr;
        if (param == kOutput) return Send(kOutputCoef, WriteOutput());
        const int band = int(param / 3);
        return Send(band * kCoefsPerBand, WriteBand(band));
    }

    KTBuffers* UpdateAlgSelf() override {
        for (int band = 0; band < kBands; ++band) WriteBand(band);
        WriteOutput();
        return Send(0, kNumCoefs);
    }
    KTBuffers* InitAlgSelf(bool) override { return UpdateAlgSelf(); }

    int UpdateDisplaySelf(size_t param) override {
        SetParamToUpdateFlag(param, 0);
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
        BIQUAD bell;
        OVBell(GetParamRealWorld(first + 1), GetParamRealWorld(first), GetParamRealWorld(first + 2), &bell,
               GetSampleRate());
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
};

} // namespace

/// The host's way in. It disposes of the instance and deletes it.
extern "C" KELVO_API cALGORITHM* CreateAlgorithm(const KelvoComponentInfo& info,
                                                 KTResContainerType*& container) {
    return new Equaliser(info, container);
}
