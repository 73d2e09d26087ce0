#pragma once

#include "Presets/PresetInfo.h"
#include "Resources/ResUser.h"
#include "XML/Element.h"

#include <memory>

class CPublicAlg;

namespace kvKelvoV13_1_0_186 {

class KCResKey;

namespace Preset {

/// Presets of these files can be listed and read one by one; YAML files are read as a whole.
inline bool HasPlainList(const CPresetsFileInfo& file) {
    return file.m_Format == eFormatResource || file.m_Format == eFormatXMLFile;
}

/// A plug-in's resources, open as long as the object.
class KCOpenContainer : public RM::KCResContainerUser {
public:
    explicit KCOpenContainer(const FM::KCStPath& path);
    ~KCOpenContainer() override;
    int GetError() const { return m_Error; }

private:
    KTResContainerType* m_Container = nullptr;
    int m_Error;
};

/// The elements of a preset file, in whatever format it is. For this room itself.
class KCPresetDocument {
public:
    /// In a plug-in, the presets are the resource of that key.
    KCPresetDocument(const CPublicAlg& alg, const CPresetsFileInfo& file, const KCResKey& key);

    /// ePresetFileProblem also for a document that stops early.
    int GetError() const { return m_Error; }
    /// Complete, unless there is an error.
    const XML::CXMLElement& GetRoot() const { return *m_Root; }

private:
    int Read(const CPublicAlg& alg, const CPresetsFileInfo& file, const KCResKey& key);

    std::unique_ptr<KCOpenContainer> m_Container; ///< null: the elements are our own
    XML::CXMLElement m_Own{"PresetXMLTree"};
    XML::CXMLElement* m_Root = &m_Own;
    int m_Error;
};

} // namespace Preset
} // namespace kvKelvoV13_1_0_186
