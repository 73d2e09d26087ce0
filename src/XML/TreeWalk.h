#pragma once

#include "XML/Element.h"

#include <utility>
#include <vector>

namespace kvKelvoV13_1_0_186::XML {

/// Visits an element and all below it in document order, however deep: `visit(element, level)`, the first one
/// at level 0. When it returns false, nothing below that element is visited. It may change the element.
template <class Element, class Visit> void WalkTree(Element& root, Visit visit) {
    std::vector<std::pair<Element*, uint64_t>> waiting{{&root, 0}};
    while (!waiting.empty()) {
        const auto [element, level] = waiting.back();
        waiting.pop_back();
        if (!visit(*element, level)) continue;
        const auto& children = element->m_SubElements;
        for (auto child = children.rbegin(); child != children.rend(); ++child)
            waiting.emplace_back(*child, level + 1);
    }
}

} // namespace kvKelvoV13_1_0_186::XML
