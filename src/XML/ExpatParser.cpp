/*
 * Builds an element tree from a document that arrives in pieces. ParseBuffer feeds Expat, which
 * calls the static functions in Handlers; these find the parser through the user pointer and pass
 * on to StartElement, AddText and EndElement. m_Current is the innermost stored element that is
 * still open, and m_Depth also counts the open elements too deep to be stored. Expat is never told
 * that the document ends, so success from ParseBuffer does not mean a complete one: IsDone tells
 * that.
 */
#include "XML/ExpatParser.h"

#include "Core/Logger.h"
#include "XML/AttribText.h"

#include <algorithm>
#include <expat.h>
#include <new>
#include <random>

// Not every Expat has it.
extern "C" [[gnu::weak]] XML_Bool XML_SetReparseDeferralEnabled(XML_Parser parser, XML_Bool enabled);

namespace kvKelvoV13_1_0_186::XML {

namespace {

// Bytes of multi-byte UTF-8 characters match neither test, whether char is signed or not, so they
// count as text.
bool IsBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

void Trim(std::string& text) {
    // The end goes first; a text of blanks alone is already empty after that step.
    const auto isText = [](char c) { return !IsBlank(c) && c != '\a' && c != '\b'; };
    text.erase(std::find_if(text.rbegin(), text.rend(), isText).base(), text.end());
    text.erase(text.begin(), std::find_if(text.begin(), text.end(), isText));
}

/// A four-character code is written as 'ABCD', so that its blanks survive.
void Unquote(std::string& text) {
    if (text.size() != 6 || text.front() != '\'' || text.back() != '\'') return;
    text.pop_back();
    text.erase(0, 1);
}

/// One for the process: Expat asks the system for random bytes at every document that has none.
unsigned long HashSalt() {
    static const unsigned long salt = std::random_device{}() | 1ul; // 0 counts as none
    return salt;
}

void LogError(XML_Parser expat) {
    if (!IsLogEnabled(eLogError)) return;
    const XML_Error error = XML_GetErrorCode(expat);
    KCFixedString<2047> text;
    text << "XML_Parse failed, errorCode: '" << XML_ErrorString(error) << "' (" << static_cast<int>(error)
         << ") at line " << XML_GetCurrentLineNumber(expat);
    constexpr int line = 57; // hosts know this message by it
    WriteLog(eLogError, __FILE__, line, "kvKelvoV13_1_0_186::XML::KCExpatXMLParser::ParseBuffer", text);
}

} // namespace

/// What Expat calls. No exception may pass through it.
struct KCExpatXMLParser::Handlers {
    template <class Action> static void Run(void* user, Action action) {
        auto& parser = *static_cast<KCExpatXMLParser*>(user);
        // Expat may still make a few calls after XML_StopParser, and the tree may have stopped
        // halfway through a change.
        if (parser.m_OutOfMemory) return;
        try {
            action(parser);
        } catch (const std::bad_alloc&) {
            parser.m_OutOfMemory = true;
            XML_StopParser(parser.m_Expat, XML_FALSE);
        }
    }

    static void XMLCALL Start(void* user, const char* name, const char** attribs) {
        Run(user, [&](KCExpatXMLParser& parser) { parser.StartElement(name, attribs); });
    }
    static void XMLCALL End(void* user, const char*) {
        Run(user, [](KCExpatXMLParser& parser) { parser.EndElement(); });
    }
    static void XMLCALL Text(void* user, const char* text, int length) {
        Run(user, [&](KCExpatXMLParser& parser) { parser.AddText({text, static_cast<size_t>(length)}); });
    }
    static void XMLCALL StartCDATA(void* user) {
        Run(user, [](KCExpatXMLParser& parser) {
            if (!parser.IsTooDeep()) parser.m_Current->m_IsCDATA = true;
        });
    }
    static void XMLCALL Declaration(void* user, const char* version, const char* encoding, int) {
        Run(user, [&](KCExpatXMLParser& parser) {
            parser.m_Version = version;
            parser.m_Encoding = encoding;
        });
    }
    /// With a default handler of its own, a document's entities are not expanded in texts.
    static void XMLCALL Other(void*, const char*, int) {}
    /// Each byte is the character of its number.
    static int XMLCALL UnknownEncoding(void*, const char*, XML_Encoding* encoding) {
        // A byte 233 becomes U+00E9, for example, and reaches the handlers as two bytes of UTF-8.
        // No byte starts a longer sequence, so no convert function is needed.
        for (int byte = 0; byte < 256; ++byte) encoding->map[byte] = byte;
        encoding->data = nullptr;
        encoding->convert = nullptr;
        encoding->release = nullptr;
        return XML_STATUS_OK;
    }
};

KCExpatXMLParser::KCExpatXMLParser(CXMLElement& root) : m_Root(&root), m_Expat(XML_ParserCreate(nullptr)) {
    if (!m_Expat) throw std::bad_alloc();
    // The weak symbol is null when the linked Expat lacks the function. With deferral on, Expat
    // could hold back an unfinished token beyond the piece that completes it, and IsDone would lag
    // behind.
    if (XML_SetReparseDeferralEnabled) XML_SetReparseDeferralEnabled(m_Expat, XML_FALSE);
    XML_SetHashSalt(m_Expat, HashSalt());
    // Expat keeps this address, so the object must stay where it is; copying is deleted for that
    // reason.
    XML_SetUserData(m_Expat, this);
    XML_SetElementHandler(m_Expat, Handlers::Start, Handlers::End);
    XML_SetCharacterDataHandler(m_Expat, Handlers::Text);
    XML_SetStartCdataSectionHandler(m_Expat, Handlers::StartCDATA);
    XML_SetXmlDeclHandler(m_Expat, Handlers::Declaration);
    XML_SetDefaultHandler(m_Expat, Handlers::Other);
    XML_SetUnknownEncodingHandler(m_Expat, Handlers::UnknownEncoding, nullptr);
}

KCExpatXMLParser::~KCExpatXMLParser() { XML_ParserFree(m_Expat); }

int KCExpatXMLParser::ParseBuffer(const char* data, uint64_t size) {
    constexpr uint64_t largestPiece = 1 << 30; // Expat counts in int
    // An empty piece still makes one call, so it too reports an earlier failure. A piece of 2.5
    // GiB goes in as 1, 1 and 0.5 GiB.
    do {
        const uint64_t piece = std::min(size, largestPiece);
        if (XML_Parse(m_Expat, data, static_cast<int>(piece), XML_FALSE) != XML_STATUS_OK) {
            // Expat sees the stop in Run only as an aborted parse, so the flag must be asked
            // before its error code.
            if (m_OutOfMemory) return eMemOutOfMemory;
            LogError(m_Expat);
            return eXMLParserFailed;
        }
        data += piece;
        size -= piece;
    } while (size != 0);
    return eNoErr;
}

void KCExpatXMLParser::StartElement(const char* name, const char** attribs) {
    CXMLElement* element = m_Root;
    if (m_Current) {
        ++m_Depth;
        // The element is left out but stays counted, so that its end tag brings m_Depth back.
        // m_Current remains the last stored ancestor, and level 0 keeps the root alone.
        if (IsTooDeep()) return;
        auto& siblings = m_Current->m_SubElements;
        if (siblings.capacity() < 4) siblings.reserve(4);
        element = m_Current->Add(name);
    } else {
        element->m_Name = name;
    }
    // The parent link serves as the way back while the element is open; EndElement clears it. The
    // root's is null, which is how its end is recognised.
    element->m_Parent = m_Current;
    m_Current = element;

    if (!*attribs) return;
    m_Attribs.clear();
    // The array alternates names and values and ends with a null name.
    for (; *attribs; attribs += 2) AttribText::Append(m_Attribs, attribs[0], attribs[1]);
    element->m_Attribs += m_Attribs; // in one allocation
}

void KCExpatXMLParser::EndElement() {
    if (!IsTooDeep()) {
        CXMLElement* const ended = m_Current;
        ended->SetError(eNoErr);
        Trim(ended->m_Text);
        // Unquoting must follow trimming: the quotes in "'ab  '" shield the two blanks, which Trim
        // would otherwise remove.
        Unquote(ended->m_Text);
        m_Current = std::exchange(ended->m_Parent, nullptr);
        m_Done = !m_Current;
    }
    --m_Depth;
}

void KCExpatXMLParser::AddText(std::string_view text) {
    if (IsTooDeep()) return;
    std::string& whole = m_Current->m_Text;
    // Expat may split a text at line breaks, entities and piece borders, so it is collected here.
    // Blanks are skipped only until the first text: "x", a child and then a new line with "y" give
    // "x", the line break and "y".
    const auto begin = whole.empty() ? std::find_if_not(text.begin(), text.end(), IsBlank) : text.begin();
    whole.append(begin, text.end());
}

} // namespace kvKelvoV13_1_0_186::XML
