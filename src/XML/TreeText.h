#pragma once

#include "XML/Element.h"

namespace kvKelvoV13_1_0_186::XML {

/// Appends the element and all below it as XML text: what `WriteXMLToStream` writes. The text is always
/// well-formed: characters that XML can't hold are left out, broken UTF-8 becomes U+FFFD.
void AppendTreeText(std::string& out, const CXMLElement& element, bool checkValid, bool indent,
                    unsigned int level);

} // namespace kvKelvoV13_1_0_186::XML
