/*
 * Feeds XML text from a buffer, a memory block or a file to one expat parser that fills the root
 * element, and turns the tree back into text. A file is loaded into a block, and the block goes to
 * the parser in one call; the parser keeps its state, so a document may also come in pieces. The
 * builder's write methods all take their text from WriteToString, which puts the declaration
 * before the tree, and pass it on only when it is complete.
 */
#include "XML/TreeBuilder.h"

#include "Core/Logger.h"
#include "Core/MemObj.h"
#include "Files/File.h"
#include "XML/ExpatParser.h"
#include "XML/TreeText.h"

#include <algorithm>
#include <ostream>

namespace kvKelvoV13_1_0_186::XML {

CXMLTreeBuilder::CXMLTreeBuilder(CXMLElement& root)
    : m_Root(root), m_Parser(std::make_unique<KCExpatXMLParser>(root)) {
    // Set before any input, so a root that never got a byte doesn't pass for a complete one.
    root.SetError(eXMLElementIncomplete);
}

// Defined here because the header only declares KCExpatXMLParser, and unique_ptr needs the full
// type to delete it.
CXMLTreeBuilder::~CXMLTreeBuilder() = default;

int CXMLTreeBuilder::BuildFromBuffer(const char* data, uint64_t size, bool& done) {
    const int result = m_Parser->ParseBuffer(data, size);
    done = m_Parser->IsDone();
    return result;
}

int CXMLTreeBuilder::BuildFromSingleBuffer(const char* data, uint64_t size) {
    // An empty element with a one-letter name already takes four bytes, so nothing shorter can be
    // a document.
    return data && size >= 4 ? m_Parser->ParseBuffer(data, size) : eMemNullPointer;
}

int CXMLTreeBuilder::BuildFromSingleBufferWithIdle(const char* data, uint64_t size) {
    uint64_t begin = 0;
    do {
        // The parser reads an unfinished tag again with every piece, so pieces grow with what lies behind.
        const uint64_t piece = begin < 65536 ? 1024 : begin / 4;
        // At 65536 the piece is 16384, at 81920 it is 20480. The minimum cuts the last piece to
        // what is left; a size of 0 still makes one call, with no bytes.
        if (const int error = m_Parser->ParseBuffer(data + begin, std::min(piece, size - begin)))
            return error;
        if (m_IdleCallBack) m_IdleCallBack(m_IdleUser);
        begin += piece;
    } while (begin < size);
    return eNoErr;
}

int CXMLTreeBuilder::BuildFromKCStMemObj(const Utils::KCStConstMemObj& block) {
    return block.Empty()
               ? eNoErr
               : BuildFromSingleBuffer(static_cast<const char*>(block.GetPtr()), block.GetPtrSize());
}

int CXMLTreeBuilder::BuildFromFile(const FM::KCStPath& path) {
    if (!path.IsExist()) return eFMFileNotFound;
    Utils::KCStMemObj content;
    int error = FM::ReadFileToKCStMemObj(path, content);
    if (error == eNoErr) error = BuildFromKCStMemObj(content);
    // An error that only the root holds is logged but not returned, so callers have to ask the
    // root as well.
    if (const int reason = error != eNoErr ? error : m_Root.GetError())
        KELVO_LOG(eLogError, "CXMLTreeBuilder::BuildFromFile",
                  path.GetNativePathString() << " can't be read to its end: " << KTErrName(reason));
    return error == eNoErr && content.Empty() ? kNoContent : error;
}

void CXMLTreeBuilder::SetIdleCallBack(void (*callback)(void*), void* user) {
    m_IdleCallBack = callback;
    m_IdleUser = user;
}

void CXMLTreeBuilder::SetParseLevel(unsigned int level) { m_Parser->SetParseLevel(level); }

bool CXMLTreeBuilder::FormatXMLDecl(KCFixedStringBase& out) const {
    const KCFixedStringBase& version = m_Parser->GetVersion();
    if (version.empty() && !m_Parser->HasEncoding()) return false;
    out << "<?xml";
    if (!version.empty()) out << " version=\"" << version << '"';
    if (m_Parser->HasEncoding()) out << " encoding=\"UTF-8\""; // whatever it was, the tree holds UTF-8
    out << "?>\r\n";
    return true;
}

void CXMLTreeBuilder::WriteToString(std::string& out) const {
    KCFixedString<127> declaration;
    FormatXMLDecl(declaration);
    out = declaration.view();
    // Invalid elements are written too, as checkValid is false.
    AppendTreeText(out, m_Root, false, true, 0);
}

void CXMLTreeBuilder::WriteToKCStMemObj(Utils::KCStMemObj& out) const {
    std::string text;
    WriteToString(text);
    out.Assign(text.data(), text.size());
}

int CXMLTreeBuilder::AppendToOpenFile(KTOpenFileType* file) {
    std::string text;
    WriteToString(text);
    // A write may take only part of the text; the next one goes on behind it. After an error the
    // earlier parts stay in the file.
    for (uint64_t begin = 0, written; begin < text.size(); begin += written) {
        const int error = FM::WriteToFile(file, text.data() + begin, text.size() - begin, written);
        if (error != eNoErr) return error;
        // Without this, a write that takes nothing would repeat forever.
        if (written == 0) return eFMWriteFailed;
    }
    return eNoErr;
}

int CXMLTreeBuilder::WriteToDataFork(const FM::KCStPath& path) {
    if (!path.IsValid()) return path.GetError();
    std::string text;
    WriteToString(text);
    return FM::ReplaceFile(path, text);
}

void WriteXMLToStream(std::ostream& stream, const CXMLElement& element, bool checkValid, bool indent,
                      unsigned int level) {
    std::string text;
    AppendTreeText(text, element, checkValid, indent, level);
    stream << text << std::flush;
}

} // namespace kvKelvoV13_1_0_186::XML
