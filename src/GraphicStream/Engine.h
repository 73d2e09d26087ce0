#pragma once

#include "Export.h"

#include "Core/FixedString.h"
#include "Core/Microseconds.h"
#include "GraphicStream/Format.h"
#include "Resources/ResHandles.h"

#include <map>
#include <memory>
#include <vector>

namespace kvKelvoV13_1_0_186::kvGS {

class KCGraphicStreamEngineBase;

/// The images that a stream names by their folder.
class KELVO_API KCStResContainerGraphicStream : public RM::KCStResContainer {
public:
    KCStResContainerGraphicStream(const FM::KCStPath& path, KCGraphicStreamEngineBase* engine)
        : KCStResContainer(path, 0, 0), m_Engine(engine) {}

    uint64_t m_UseCount = 1; ///< in the current walk
    KCGraphicStreamEngineBase* m_Engine;
};

/// What holds between the beginning and the end of a stream or frame. A frame starts with a copy of the state
/// around it.
struct KSFrameState {
    SGSFont font;
    SGSFrame frame;
    int32_t originX = 0, originY = 0; ///< in stream coordinates
    KCFixedString<63> label;          ///< of the stream
    bool isStream = false;
    uint64_t rendererData[4] = {};
    KCStResContainerGraphicStream* images = nullptr;
    size_t dataBefore = 0; ///< data records that were known when it began
};

/// Walks a graphics stream and hands every record to a virtual operation: a derived class draws, translates
/// or collects. The result of a walk is that of the last record's operation; an operation that throws an
/// `int` ends the walk with it.
///
/// The stream is walked by the sizes in its records and must end with eEndStream. An engine belongs to one
/// thread at a time and may walk any number of streams.
class KELVO_API KCGraphicStreamEngineBase {
public:
    KCGraphicStreamEngineBase();
    KCGraphicStreamEngineBase(const KCGraphicStreamEngineBase&) = delete;
    KCGraphicStreamEngineBase& operator=(const KCGraphicStreamEngineBase&) = delete;
    virtual ~KCGraphicStreamEngineBase();

    /// eWrongObjectState for a record without a size or outside a stream, and for no stream at all;
    /// kIllegalRecord for eIllegalCommand.
    int ExecStream(char* stream);
    /// For engines that pair every record with a checksum; the others answer eNotImplemented.
    virtual int ExecStreamWithAllChecksums(char* stream, const std::vector<uint64_t>& checksums);
    /// Passes over the frames whose checksums are equal in both lists, with all that is inside them. The
    /// lists have an entry for each stream and frame that is reached; behind their end everything counts as
    /// changed.
    virtual int ExecStreamWithFrameChecksums(char* stream, const std::vector<uint64_t>& previous,
                                             const std::vector<uint64_t>& current);
    virtual void SetWindowRect(const KURect<short>& rect);

    virtual int BeginStream(SGSStream& record) = 0;
    virtual int EndStream(SGSCommandHeader& record) = 0;
    virtual int BeginFrame(SGSFrame& record) = 0;
    virtual int EndFrame(SGSCommandHeader& record) = 0;
    virtual int RotateFrame(SGSFrameRotate& record) = 0;
    virtual int DrawOldStyle(SGSOldStyleDraw& record) = 0;
    /// The three old image records arrive as `DrawImage`.
    virtual int DrawPNGDeprecated(SGSDrawPNGDeprecated& record);
    virtual int DrawPNGClippedDeprecated(SGSDrawPNGDeprecated& record);
    virtual int DrawPNGScaledDeprecated(SGSDrawPNGDeprecated& record);
    virtual int DrawImage(SGSDrawImage& record) = 0;
    virtual int DrawImageMultipleClips(SGSDrawImageMultipleClips& record) = 0;
    virtual int DrawTheText(SGSDrawText& record) = 0;
    virtual int DrawOval(SGSDrawOval& record) = 0;
    virtual int DrawVertices(SGSDrawVertices& record) = 0;
    virtual int ClipVertices(SGSDrawVertices& record) = 0;
    virtual int ClipRect(SGSClipRect& record) = 0;
    virtual int ClipMultipleRects(SGSClipMultipleRects& record) = 0;
    /// Opens the folder's images, or goes on with those that are open. After an error the frame keeps its
    /// own.
    virtual int ResourcesBaseURL(SGSData& record);
    virtual void CloseRedundantResContainers();
    virtual int Remark(SGSData& record);
    virtual int MetaData(SGSData& record);
    virtual int Font(SGSFont& record);
    /// The record is among the latest data already.
    virtual int Data(SGSData& record);
    virtual int Ignore(int code);
    virtual int Illegal(int code);
    virtual int Unknown(int code);

    // The stack of states. A stream or frame begins after its state was pushed, and ends before it is
    // dropped.
    virtual void RegisterBeginStream(SGSStream& record);
    virtual void RegisterEndStream();
    virtual void RegisterBeginFrame(SGSFrame& record);
    virtual void RegisterEndFrame();
    virtual void ResetResContainersCount();
    virtual void BeforeExceStream();
    /// Not called when an error ended the walk.
    virtual void AfterExceStream();
    /// The caller owns it.
    virtual KCStResContainerGraphicStream* NewResContainerData(FM::KCStPath& path);

    /// The latest record for the purpose in this frame and those around it; null when there is none.
    SGSData* GetLatestDataOfPurpose(int purpose) const;
    void SetLatestData(SGSData* record);
    /// The current frame's.
    SGSFont& GetFont() { return CurrentFrame().font; }
    void SetScalingFactor(double factor) { m_ScalingFactor = factor; }
    static void GetStreamFrameSize(char* stream, SGSSize& size);

    /// Room for a renderer, uninitialised. It is used again after the next eBeginStream.
    float* GetNextAvailableFloatArrayWithLength(uint64_t length) { return m_Floats.Next(length); }
    short* GetNextAvailableInt16ArrayWithLength(uint64_t length) { return m_Int16s.Next(length); }
    unsigned short* GetNextAvailableUint16ArrayWithLength(uint64_t length) { return m_Uint16s.Next(length); }

protected:
    KSFrameState& CurrentFrame() { return m_Frames.back(); }
    const KSFrameState& CurrentFrame() const { return m_Frames.back(); }

    uint64_t m_WalksCount = 0;
    UMicroseconds m_FirstWalkStart = 0, m_LatestWalkEnd = 0;
    double m_ScalingFactor = 1;
    KURect<short> m_WindowRect;
    SGSFont m_DefaultFont;
    uint64_t m_ExecCommandsCount = 0; ///< records of the current walk
    uint64_t m_RecordOffset = 0;      ///< of the current record from the start of the stream
    std::vector<KSFrameState> m_Frames;
    std::vector<SGSData*> m_LatestData; ///< in stream order
    UMicrosecondsAccumulator m_WalkTime;
    KCFixedString<63> m_FirstStreamLabel;
    SGSStream m_LatestStream;

private:
    template <class T> class ScratchArrays {
    public:
        T* Next(uint64_t length) {
            Arrays& arrays = m_ByLength[length];
            if (arrays.next == arrays.all.size())
                arrays.all.push_back(std::make_unique_for_overwrite<T[]>(length));
            return arrays.all[arrays.next++].get();
        }
        void Reset() {
            for (auto& [length, arrays] : m_ByLength) arrays.next = 0;
        }

    private:
        struct Arrays {
            std::vector<std::unique_ptr<T[]>> all;
            size_t next = 0;
        };
        std::map<uint64_t, Arrays> m_ByLength;
    };

    /// `isWanted(code)` is asked for every record.
    template <class IsWanted> int Walk(char* stream, IsWanted isWanted);
    /// Leaves the result alone when the record's kind has none.
    void Execute(SGSCommandHeader& record, int& result);
    void ExecuteData(SGSData& record, int& result);
    void PushState(const SGSFrame& frame, bool isStream);
    void PopState();

    ScratchArrays<float> m_Floats;
    ScratchArrays<short> m_Int16s;
    ScratchArrays<unsigned short> m_Uint16s;
    std::map<KCFixedString<1023>, std::unique_ptr<KCStResContainerGraphicStream>> m_ResContainers;
};

} // namespace kvKelvoV13_1_0_186::kvGS
