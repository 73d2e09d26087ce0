#pragma once

#include "XML/Element.h"

#include <string>
#include <string_view>

namespace kvKelvoV13_1_0_186::XML {

/// The text without the rest of a character that the end of a full fixed text has cut.
std::string_view WholeCharacters(std::string_view text, size_t capacity);

/// A text as it comes back from a document: without characters that XML can't hold, and U+FFFD for broken
/// UTF-8.
std::string AsXMLKeeps(std::string_view text);

/// Appends the element and all below it as XML text: what `WriteXMLToStream` writes. The text is always
/// well-formed: characters that XML can't hold are left out, broken UTF-8 becomes U+FFFD.
void AppendTreeText(std::string& out, const CXMLElement& element, bool checkValid, bool indent,
                    unsigned int level);

} // namespace kvKelvoV13_1_0_186::XML
