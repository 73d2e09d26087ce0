#include "GraphicStream/Engine.h"

#include "Core/Errors.h"

#include <cstring>

namespace kvKelvoV13_1_0_186::kvGS {
namespace {

/// Knows which frames look as they did last time.
class ChangedFrames {
public:
    ChangedFrames(const std::vector<uint64_t>& previous, const std::vector<uint64_t>& current)
        : m_Previous(previous), m_Current(current) {}

    bool operator()(int code) {
        const bool begins = code == eBeginStream || code == eBeginFrame;
        const bool ends = code == eEndStream || code == eEndFrame;
        if (m_UnchangedDepth != 0) {
            m_UnchangedDepth += begins;
            m_UnchangedDepth -= ends;
            return false;
        }
        if (begins && IsNextUnchanged()) m_UnchangedDepth = 1;
        return m_UnchangedDepth == 0;
    }

private:
    bool IsNextUnchanged() {
        const size_t i = m_Next++;
        return i < m_Previous.size() && i < m_Current.size() && m_Previous[i] == m_Current[i];
    }

    const std::vector<uint64_t>& m_Previous;
    const std::vector<uint64_t>& m_Current;
    size_t m_Next = 0;
    uint64_t m_UnchangedDepth = 0; ///< open frames from the unchanged one on
};

SGSDrawImage ImageRecord(int32_t id, const SGSRect& drawRect, const SGSRect& clipRect) {
    SGSDrawImage image;
    image.ResID = id;
    image.draw_rect = drawRect;
    image.clip_rect = clipRect;
    return image;
}

} // namespace

KCGraphicStreamEngineBase::KCGraphicStreamEngineBase() {
    std::strcpy(m_DefaultFont.name, "Tahoma");
    m_DefaultFont.font_size = 12;
    m_DefaultFont.color = {0, 0, 0, 255};
}

KCGraphicStreamEngineBase::~KCGraphicStreamEngineBase() = default;

int KCGraphicStreamEngineBase::ExecStream(char* stream) {
    return Walk(stream, [](int) { return true; });
}

int KCGraphicStreamEngineBase::ExecStreamWithAllChecksums(char*, const std::vector<uint64_t>&) {
    return eNotImplemented;
}

int KCGraphicStreamEngineBase::ExecStreamWithFrameChecksums(char* stream,
                                                            const std::vector<uint64_t>& previous,
                                                            const std::vector<uint64_t>& current) {
    return Walk(stream, ChangedFrames(previous, current));
}

template <class IsWanted> int KCGraphicStreamEngineBase::Walk(char* stream, IsWanted isWanted) {
    if (m_WalksCount++ == 0) m_FirstWalkStart.ReadTime();
    m_Frames.clear();
    m_LatestData.clear();
    BeforeExceStream();
    int result = eNoErr;
    try {
        if (!stream) throw int{eWrongObjectState};
        char* next = stream;
        do {
            auto& record = *reinterpret_cast<SGSCommandHeader*>(next);
            if (m_Frames.empty() && record.code != eBeginStream) throw int{eWrongObjectState};
            m_RecordOffset = static_cast<uint64_t>(next - stream);
            ++m_ExecCommandsCount;
            if (isWanted(record.code)) Execute(record, result);
            if (record.size < static_cast<int32_t>(sizeof record)) throw int{eWrongObjectState};
            next += record.size;
        } while (!m_Frames.empty());
    } catch (int error) {
        m_LatestWalkEnd.ReadTime();
        return error;
    }
    AfterExceStream();
    m_LatestWalkEnd.ReadTime();
    return result;
}

void KCGraphicStreamEngineBase::Execute(SGSCommandHeader& record, int& result) {
    switch (record.code) {
    case eBeginStream:
        RegisterBeginStream(static_cast<SGSStream&>(record));
        result = BeginStream(static_cast<SGSStream&>(record));
        break;
    case eEndStream:
        result = EndStream(record);
        RegisterEndStream();
        break;
    case eBeginFrame:
        RegisterBeginFrame(static_cast<SGSFrame&>(record));
        result = BeginFrame(static_cast<SGSFrame&>(record));
        break;
    case eEndFrame:
        result = EndFrame(record);
        RegisterEndFrame();
        break;
    case eRotateFrame: result = RotateFrame(static_cast<SGSFrameRotate&>(record)); break;
    case eDrawImage: result = DrawImage(static_cast<SGSDrawImage&>(record)); break;
    case eDrawImageMultipleClips:
        result = DrawImageMultipleClips(static_cast<SGSDrawImageMultipleClips&>(record));
        break;
    case eDrawText: result = DrawTheText(static_cast<SGSDrawText&>(record)); break;
    case eDrawOval: result = DrawOval(static_cast<SGSDrawOval&>(record)); break;
    case eDrawVertices: result = DrawVertices(static_cast<SGSDrawVertices&>(record)); break;
    case eClipVertices: result = ClipVertices(static_cast<SGSDrawVertices&>(record)); break;
    case eClipRect: result = ClipRect(static_cast<SGSClipRect&>(record)); break;
    case eClipMultipleRects: result = ClipMultipleRects(static_cast<SGSClipMultipleRects&>(record)); break;
    case eFont: result = Font(static_cast<SGSFont&>(record)); break;
    case eDrawPNGDeprecated: result = DrawPNGDeprecated(static_cast<SGSDrawPNGDeprecated&>(record)); break;
    case eDrawPNGClippedDeprecated:
        result = DrawPNGClippedDeprecated(static_cast<SGSDrawPNGDeprecated&>(record));
        break;
    case eDrawPNGScaledDeprecated:
        result = DrawPNGScaledDeprecated(static_cast<SGSDrawPNGDeprecated&>(record));
        break;
    case eOldStyleDraw: result = DrawOldStyle(static_cast<SGSOldStyleDraw&>(record)); break;
    case eDataHere:
    case eDataPtr: ExecuteData(static_cast<SGSData&>(record), result); break;
    case eIgnore: Ignore(record.code); break;
    case eIllegalCommand: Illegal(record.code); throw int{kIllegalRecord};
    default: Unknown(record.code);
    }
}

void KCGraphicStreamEngineBase::ExecuteData(SGSData& record, int& result) {
    switch (record.purpose) {
    case eMetaData: MetaData(record); break;
    case eResourcesBaseURL: ResourcesBaseURL(record); break;
    case eRemark: Remark(record); break;
    default: SetLatestData(&record); result = Data(record);
    }
}

void KCGraphicStreamEngineBase::SetWindowRect(const KURect<short>& rect) { m_WindowRect = rect; }

int KCGraphicStreamEngineBase::DrawPNGDeprecated(SGSDrawPNGDeprecated& record) {
    SGSDrawImage image = ImageRecord(record.ResID, {record.rect.x, record.rect.y, 0, 0}, {});
    return DrawImage(image);
}

int KCGraphicStreamEngineBase::DrawPNGClippedDeprecated(SGSDrawPNGDeprecated& record) {
    SGSDrawImage image = ImageRecord(record.ResID, {record.rect.x, record.rect.y, 0, 0}, record.rect);
    return DrawImage(image);
}

int KCGraphicStreamEngineBase::DrawPNGScaledDeprecated(SGSDrawPNGDeprecated& record) {
    SGSDrawImage image = ImageRecord(record.ResID, record.rect, {});
    return DrawImage(image);
}

int KCGraphicStreamEngineBase::ResourcesBaseURL(SGSData& record) {
    const KCFixedString<1023> folder(record.Text().data(), record.Text().size());
    const auto known = m_ResContainers.find(folder);
    if (known != m_ResContainers.end()) {
        ++known->second->m_UseCount;
        CurrentFrame().images = known->second.get();
        return eNoErr;
    }
    FM::KCStPath path(folder.c_str());
    std::unique_ptr<KCStResContainerGraphicStream> container(NewResContainerData(path));
    if (!container->IsValid()) return container->GetError();
    CurrentFrame().images = container.get();
    m_ResContainers.emplace(folder, std::move(container));
    return eNoErr;
}

void KCGraphicStreamEngineBase::CloseRedundantResContainers() {
    std::erase_if(m_ResContainers, [](const auto& item) { return item.second->m_UseCount == 0; });
}

void KCGraphicStreamEngineBase::ResetResContainersCount() {
    for (auto& [folder, container] : m_ResContainers) container->m_UseCount = 0;
}

KCStResContainerGraphicStream* KCGraphicStreamEngineBase::NewResContainerData(FM::KCStPath& path) {
    return new KCStResContainerGraphicStream(path, this);
}

int KCGraphicStreamEngineBase::Remark(SGSData&) { return eNoErr; }
int KCGraphicStreamEngineBase::MetaData(SGSData&) { return eNoErr; }
int KCGraphicStreamEngineBase::Data(SGSData&) { return eNoErr; }
int KCGraphicStreamEngineBase::Ignore(int) { return eNoErr; }
int KCGraphicStreamEngineBase::Illegal(int) { return eNoErr; }
int KCGraphicStreamEngineBase::Unknown(int) { return eNoErr; }

int KCGraphicStreamEngineBase::Font(SGSFont& record) {
    GetFont() = record;
    return eNoErr;
}

void KCGraphicStreamEngineBase::PushState(const SGSFrame& frame, bool isStream) {
    if (m_Frames.empty())
        m_Frames.emplace_back().font = m_DefaultFont;
    else
        m_Frames.push_back(m_Frames.back());
    KSFrameState& state = CurrentFrame();
    state.frame = frame;
    state.isStream = isStream;
    state.originX = Coordinate::Add(state.originX, frame.rect.x);
    state.originY = Coordinate::Add(state.originY, frame.rect.y);
    state.dataBefore = m_LatestData.size();
}

void KCGraphicStreamEngineBase::PopState() {
    m_LatestData.resize(CurrentFrame().dataBefore);
    m_Frames.pop_back();
}

void KCGraphicStreamEngineBase::RegisterBeginStream(SGSStream& record) {
    SGSFrame frame;
    std::memcpy(static_cast<void*>(&frame), &record, sizeof frame); // both begin alike
    PushState(frame, true);
    KCFixedString<63>& label = CurrentFrame().label;
    label.assign(record.label, sizeof record.label);
    if (m_FirstStreamLabel.empty()) m_FirstStreamLabel = label;
    m_LatestStream = record;
    m_Floats.Reset();
    m_Int16s.Reset();
    m_Uint16s.Reset();
}

void KCGraphicStreamEngineBase::RegisterEndStream() { PopState(); }
void KCGraphicStreamEngineBase::RegisterBeginFrame(SGSFrame& record) { PushState(record, false); }
void KCGraphicStreamEngineBase::RegisterEndFrame() { PopState(); }

void KCGraphicStreamEngineBase::BeforeExceStream() {
    m_WalkTime.Start();
    ResetResContainersCount();
    m_FirstStreamLabel.clear();
    m_ExecCommandsCount = 0;
}

void KCGraphicStreamEngineBase::AfterExceStream() {
    CloseRedundantResContainers();
    m_WalkTime.Stop();
}

SGSData* KCGraphicStreamEngineBase::GetLatestDataOfPurpose(int purpose) const {
    for (auto record = m_LatestData.rbegin(); record != m_LatestData.rend(); ++record)
        if (purpose == eAnyPurpose || (*record)->purpose == purpose) return *record;
    return nullptr;
}

void KCGraphicStreamEngineBase::SetLatestData(SGSData* record) {
    if (m_LatestData.empty()) m_LatestData.reserve(4096);
    m_LatestData.push_back(record);
}

void KCGraphicStreamEngineBase::GetStreamFrameSize(char* stream, SGSSize& size) {
    const SGSRect& rect = reinterpret_cast<const SGSStream*>(stream)->rect;
    size = {rect.w, rect.h};
}

} // namespace kvKelvoV13_1_0_186::kvGS
