/*
 * Metadata sets the current parameter id, and a vertex record with 2D points before it is stored
 * as a copy, with that id and a pointer to the points.
 */
#include "GraphicStream/GraphExtractor.h"

#include "Core/Convert.h"
#include "Core/Errors.h"

namespace kvKelvoV13_1_0_186::kvGS {

int KCGSGraphExtractor::MetaData(SGSData& record) {
    constexpr std::string_view label = "ParamID: ";
    const KCFixedString<63> text(record.Text().data(), record.Text().size());
    if (!text.view().starts_with(label)) return eNoErr;
    unsigned long long id = 0;
    // An id that doesn't parse leaves the earlier one in force.
    if (KUAtou(text.c_str() + label.size(), id) == eNoErr) m_ParamID = id;
    return eNoErr;
}

int KCGSGraphExtractor::DrawVertices(SGSDrawVertices& record) {
    SGSData* points = GetLatestDataOfPurpose(ePoint2D);
    if (!points) return kOutOfRange;
    m_Graphs.push_back({record, points, m_ParamID});
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186::kvGS
