/*
 * Reads a preset store, be it a resource, an XML file or a YAML file, into one tree of elements.
 * The constructor does all the work and leaves an error code, to be checked before the root is
 * used. The root is the document's own element or one obtained through the open container, so it
 * must not be used after the document ends.
 */
#include "Presets/PresetDocument.h"

#include "Presets/PresetAPI.h"
#include "Presets/PresetInfo.h"
#include "Resources/ResourceManager.h"
#include "Resources/XMLResources.h"
#include "XML/TreeBuilder.h"

namespace kvKelvoV13_1_0_186::Preset {

// m_Container must stay declared before m_Error: otherwise its null initialiser would wipe the
// handle that opening has just stored.
KCOpenContainer::KCOpenContainer(const FM::KCStPath& path)
    : KCResContainerUser(m_Container), m_Error(RM::OpenResContainer(path, 0, m_Container, 0)) {}

KCOpenContainer::~KCOpenContainer() {
    ReleaseAllLoadedResources();
    if (m_Container) RM::CloseResContainer(m_Container);
}

// Read runs while m_Error, the last member, is initialised, because it already needs the
// container, the own element and the root pointer.
KCPresetDocument::KCPresetDocument(const CPublicAlg& alg, const CPresetsFileInfo& file, const KCResKey& key)
    : m_Error(Read(alg, file, key)) {
    if (m_Error == eNoErr && !m_Root->IsValid()) m_Error = ePresetFileProblem;
}

int KCPresetDocument::Read(const CPublicAlg& alg, const CPresetsFileInfo& file, const KCResKey& key) {
    if (!file.IsValidPresetFile()) return ePresetFileProblem;
    XML::CXMLTreeBuilder builder(m_Own);
    switch (file.m_Format) {
    case eFormatResource: {
        m_Container = std::make_unique<KCOpenContainer>(file);
        if (const int error = m_Container->GetError()) return error;
        return GetXMLResource(*m_Container, key, m_Root);
    }
    case eFormatXMLFile: builder.BuildFromFile(file); break; // what follows the root doesn't matter
    case eFormatYAMLFile: {
        std::string xml;
        FM::KCStPath path(file);
        if (const int error = CPresetAPI::GetDataChunkFromYAMLPresetFile(alg, path, xml)) return error;
        builder.BuildFromSingleBuffer(xml.data(), xml.size());
        break;
    }
    default: break;
    }
    return eNoErr;
}

} // namespace kvKelvoV13_1_0_186::Preset
