#pragma once

// What users choose once for each plug-in, whichever instance they see: how large its GUI is, and its skin.
// All plug-ins of the family share the two files. Any thread may call.

#include "Core/FixedString.h"
#include "GUI/Frame/Forward.h"

#include <cstdint>
#include <shared_mutex>
#include <vector>

/// The scaling factors of GUIs, by the plug-ins' type codes. The key "AllPlugins" is for those without one of
/// their own.
class KELVO_API GuiSizes {
public:
    static const GuiSizes& getInstance();

    /// No window is useful beyond.
    static constexpr bool IsUseful(double factor) { return factor >= 0.25 && factor <= 4; }

    /// 1.0 when nothing useful is stored.
    double ReadGuiSizeFromPrefs(const KCFixedStringBase& algType) const;
    /// `startFresh`: all other factors are forgotten.
    void WriteGuiSizeToPrefs(const KCFixedStringBase& key, double factor, bool startFresh) const;
    /// The whole file. The caller holds the lock, if others may write.
    void ReadGuiSizeXMLPrefs(XML::CXMLElement& root) const;

private:
    GuiSizes() = default;

    static std::shared_mutex m_RWMutex; ///< guards the file
};

/// The skins of plug-ins, by the plug-ins' names. A skin's number is its place among the plug-in's skins.
class KELVO_API Skins {
public:
    static const Skins& getInstance();

    /// False: nothing is stored, and the text stays as it is.
    bool ReadSkinFromPrefs(KCFixedStringBase& skin, KCFixedString<63> algName) const;
    void WriteSkinToPrefs(const char* skin, KCFixedString<63> algName) const;
    /// Nothing for a number without a skin.
    void WriteSkinToPrefs(double skin, cALGORITHM* alg) const;
    /// Gives the stored skin's number to a parameter, if there is a stored one.
    void SetSkinFromPrefs(uint64_t param, cALGORITHM* alg) const;

    /// Empty: there is no such skin.
    static KCFixedString<31> GetSkinNameByNum(double skin, cALGORITHM* alg);
    /// 0 also for an unknown name.
    static double GetSkinNumByName(const std::vector<KCFixedString<31>>& skins,
                                   const KCFixedString<31>& name);
    /// Of plug-ins that have a small and a large window.
    static std::vector<KCFixedString<63>> GetDefaultExpandSkinNames() { return {"Default", "Expand"}; }

private:
    Skins() = default;
    void ReadSkinXMLPrefs(XML::CXMLElement& root) const;

    static std::shared_mutex m_RWMutex; ///< guards the file
};
