#pragma once

#include "Export.h"

#include <iosfwd>
#include <vector>

namespace YAML {
class Node;
}

namespace kvKelvoV13_1_0_186::FM {

/// All documents of a text from outside. Throws the parser's exceptions, also for texts that would keep it
/// busy for ever.
KELVO_API std::vector<YAML::Node> LoadDocuments(std::istream& text);

} // namespace kvKelvoV13_1_0_186::FM
