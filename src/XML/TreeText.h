#pragma once

#include "XML/Element.h"

#include <string_view>

namespace kvKelvoV13_1_0_186::XML {

/// The text without the rest of a character that the end of a full fixed text has cut.
std::string_view WholeCharacters(std::string_view text, size_t capacity);

/// Appends the element and all below it as XML text: what `WriteXMLToStream` writes. The text is always
/// well-formed: characters that XML can't hold are left out, broken UTF-8 becomes U+FFFD.
void AppendTreeText(std::string& out, const CXMLElement& element, bool checkValid, bool indent,
                    unsigned int level);

} // namespace kvKelvoV13_1_0_186::XML
