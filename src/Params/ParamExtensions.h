#pragma once

// The extensions of a parameter that are no meters: the pictures of its states, a popup menu, a matrix and
// movable markers. What a menu and markers keep changes with the setup, so each setup has data of its own;
// without such data their operations do nothing and answer empty. Used on the user-interface thread.

#include "Drawing/GraphData.h"
#include "Drawing/ImageList.h"
#include "Params/ParamExtension.h"

class cALGORITHM;
struct KSMenu;

namespace kvKelvoV13_1_0_186 {

class KCParamRegistrationData;
namespace PluginViewManager {
class KCEventData;
class KCMenuItemInfo;
} // namespace PluginViewManager

/// The pictures that controls show for the parameter's states.
class KELVO_API KCParamExtensionImage : public KCParamExtension {
public:
    explicit KCParamExtensionImage(KTResContainerType*& container)
        : KCParamExtension(container), imageList(container, 0) {}

    using KCParamExtension::ReadFromXML;
    using KCParamExtension::WriteToXML;
    /// Adds what can be shown; animations start.
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;
    KCParamExtension* CreateCopy() const override { return new KCParamExtensionImage(*this); }

    /// Null for index -1 and behind the end.
    KCBaseImage* GetImagePtr(int index, int frame) const;
    size_t GetImageDataSize() const { return imageList.GetImagesVectorSize(); }
    uint32_t GetImageArraySkip() const { return imageArraySkip; }
    void SetImageArraySkip(uint32_t skip) { imageArraySkip = skip; }

protected:
    KCBaseImageVector imageList;
    uint32_t imageArraySkip = 0; ///< for the plug-in's own use
};

enum eMenuItemEnabledState : int32_t { eMenuItemEnabled = 0, eMenuItemDisabled = 1 };

/// A popup menu that a plug-in builds for the parameter: it derives from this class.
class KELVO_API KCParamExtensionMenu : public KCParamExtension {
public:
    /// Copies take the state only: a menu belongs to the setup that it was made for.
    class KELVO_API Data : public KCParamExtension::Data {
    public:
        Data() = default;
        Data(const Data& other) : KCParamExtension::Data(other), currentState(other.currentState) {}
        Data& operator=(const Data& other) {
            currentState = other.currentState;
            return *this;
        }
        KCParamExtension::Data* CreateCopy() const override { return new Data(*this); }
        void CopyContent(KCParamExtension::Data* target) const override;

        KSMenu* menuRef = nullptr; ///< `DestroyMenu` alone disposes it
        int16_t currentState = -1; ///< the chosen item
    };

    using KCParamExtension::KCParamExtension;

    KCParamExtension* CreateCopy() const override { return new KCParamExtensionMenu(*this); }
    KCParamExtension::Data* CreateData() const override { return new Data; }

    // A mouse press calls these around the menu: the first one fills it.
    virtual void PrepareMenu(PluginViewManager::KCEventData* event);
    virtual void PreActivate(PluginViewManager::KCMenuItemInfo& item, bool& proceed);
    virtual void MenuSelect();

    bool GetDestroyMenuAfterActivate() const { return destroyMenuAfterActivate; }
    void SetDestroyMenuAfterActivate(bool destroy) { destroyMenuAfterActivate = destroy; }
    /// By position; items behind the list's end are enabled.
    void SetMenuItemEnabledStates(const std::vector<eMenuItemEnabledState>& states) {
        menuItemEnabledStates = states;
    }
    std::vector<eMenuItemEnabledState>* GetMenuItemEnabledStates() { return &menuItemEnabledStates; }

    /// The current setup's menu, for the plug-in to make.
    KSMenu*& GetKCMenuRef();
    int16_t GetCurrentState() const;
    void SetCurrentState(int16_t state);
    void DestroyMenu();

protected:
    bool destroyMenuAfterActivate = true;
    std::vector<eMenuItemEnabledState> menuItemEnabledStates;

private:
    Data* GetData() const { return dynamic_cast<Data*>(GetDataPtr()); }
};

/// A matrix that the plug-in fills.
class KELVO_API KCParamExtensionMatrix : public KCParamExtension {
public:
    using KCParamExtension::KCParamExtension;

    using KCParamExtension::WriteToXML;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;
    KCParamExtension* CreateCopy() const override { return new KCParamExtensionMatrix(*this); }

    /// x is the number of columns.
    KCPoint2D<short> size() const { return {static_cast<short>(numColumns), static_cast<short>(numRows)}; }

    uint64_t numRows = 0, numColumns = 0;
    std::vector<double> values;
};

/// Markers that the user moves in a graph, such as the points of an envelope. They lie between 0 and 1000 on
/// both axes and are numbered by their x. The instance's lock guards them: others copy the setup meanwhile.
class KELVO_API KCParamExtensionDynamicMarkers : public KCParamExtension {
public:
    class KELVO_API Data : public KCParamExtension::Data {
    public:
        KCParamExtension::Data* CreateCopy() const override { return new Data(*this); }
        void CopyContent(KCParamExtension::Data* target) const override;

        int64_t masterVertex = -1; ///< -1: none
        std::vector<KCDynamicVertexData> vertices;
        std::vector<KCPoint2D<double>> envelope; ///< the points of all vertices
        bool isMoved = false;                    ///< see `TakeMoved`
    };

    using KCParamExtension::KCParamExtension;

    using KCParamExtension::ReadFromXML;
    using KCParamExtension::WriteToXML;
    void ReadFromXML(const XML::CXMLElement* element) override;
    XML::CXMLElement* WriteToXML(XML::CXMLElement* element) const override;
    KCParamExtension* CreateCopy() const override { return new KCParamExtensionDynamicMarkers(*this); }
    KCParamExtension::Data* CreateData() const override { return new Data; }

    /// The parameter whose graph shows the markers: each change marks it for update.
    void SetRefcon(cALGORITHM* algorithm, size_t paramID);
    void SetRefcon(const KCParamRegistrationData* registration);
    /// Of the control that a marker looks like.
    const KCFixedString<127>& GetTemplateControlName() const { return templateControlName; }

    void CreateVertex(KCPoint2D<double> point);
    /// Vertices that aren't deletable stay.
    void DisposeVertex(size_t index);
    /// The vertex stays between its neighbours, and its locked coordinates as they are.
    void UpdateVertex(size_t index, KCPoint2D<double> point);
    /// Whether a vertex was moved since the last call, or since the list was made anew. The graph asks at the
    /// end of a drag; after anybody else has, the drag changes no parameter and can't be undone.
    bool TakeMoved();
    void LockVertex(unsigned int index, bool lockX, bool lockY);
    void SetDeletable(unsigned int index, bool deletable);
    void SetMasterVertex(int64_t index);
    int64_t GetMasterVertex() const;
    void clear();

    /// The first vertex exactly there; the number of vertices when there is none.
    unsigned int find(KCPoint2D<double> point) const;
    size_t size() const;
    /// Only for who holds the instance's lock.
    const std::vector<KCPoint2D<double>>& GetEnvelopeVec() const;
    KCPoint2D<double> GetEnvelopePoint(size_t index) const;

protected:
    KCFixedString<127> templateControlName;

private:
    Data* GetData() const { return dynamic_cast<Data*>(GetDataPtr()); }
    /// Null when there is none.
    KCDynamicVertexData* GetVertex(size_t index) const;
    void MarkForUpdate() const;
    void SortVertices(Data& data) const;

    cALGORITHM* m_Algorithm = nullptr;
    size_t m_ParamID = 0;
};

} // namespace kvKelvoV13_1_0_186
