#pragma once

#include "XML/Element.h"

#include <iosfwd>
#include <memory>

namespace kvKelvoV13_1_0_186 {

struct KTOpenFileType;

namespace FM {
class KCStPath;
}
namespace Utils {
class KCStConstMemObj;
class KCStMemObj;
} // namespace Utils

namespace XML {

class KCExpatXMLParser;

/// Reads XML text into an element tree and writes a tree as XML text.
///
/// A builder serves one root and one document. From its construction until the document's end the root is
/// marked eXMLElementIncomplete: 0 from a build says that nothing was wrong so far, the root's `IsValid` that
/// the document was complete. Texts lose white space at their ends, and 'ABCD' loses its quotes.
class KELVO_API CXMLTreeBuilder {
public:
    /// The root outlives the builder.
    explicit CXMLTreeBuilder(CXMLElement& root);
    CXMLTreeBuilder(const CXMLTreeBuilder&) = delete;
    CXMLTreeBuilder& operator=(const CXMLTreeBuilder&) = delete;
    ~CXMLTreeBuilder();

    /// Takes a document in pieces; `done` tells whether the root has ended.
    int BuildFromBuffer(const char* data, uint64_t size, bool& done);
    int BuildFromSingleBuffer(const char* data, uint64_t size);
    /// Calls the idle callback after each 1024 bytes, and less often behind the first 65536.
    int BuildFromSingleBufferWithIdle(const char* data, uint64_t size);
    /// An empty block builds nothing and is no error.
    int BuildFromKCStMemObj(const Utils::KCStConstMemObj& block);
    int BuildFromFile(const FM::KCStPath& path);
    void SetIdleCallBack(void (*callback)(void*), void* user);
    /// Elements deeper below the root are left out with all they hold. 512 unless set.
    void SetParseLevel(unsigned int level);

    /// Appends the declaration of the document that was read; false when it had none.
    bool FormatXMLDecl(KCFixedStringBase& out) const;
    void WriteToString(std::string& out) const;
    void WriteToKCStMemObj(Utils::KCStMemObj& out) const;
    int AppendToOpenFile(KTOpenFileType* file);
    /// Replaces the file as a whole; after a failure the old one is still there.
    int WriteToDataFork(const FM::KCStPath& path);

private:
    CXMLElement& m_Root;
    std::unique_ptr<KCExpatXMLParser> m_Parser;
    void (*m_IdleCallBack)(void*) = nullptr;
    void* m_IdleUser = nullptr;
};

/// Writes the element with all below it. With `checkValid` an invalid element becomes the line "XML not
/// valid"; `indent` gives each line four spaces a level, counted from `level`.
KELVO_API void WriteXMLToStream(std::ostream& stream, const CXMLElement& element, bool checkValid,
                                bool indent, unsigned int level);

} // namespace XML
} // namespace kvKelvoV13_1_0_186
