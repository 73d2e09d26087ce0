#pragma once

#include "GUI/Frame/StandardGUI.h"
#include "GUI/Frame/SubView.h"

#include <map>

/// A GUI whose description may repeat groups of controls. Their instances exist from the beginning; the GUI
/// shows those of the sub-views that were added.
///
/// A path leads to a sub-view by numbers, from the outermost one; an empty one means all. An index counts the
/// GUI's own controls first, and then those of all sub-views in the order of their creation.
class KELVO_API X_CStandardGUI_SubViews : public CStandardGUI_X, public GUIXML::KISubViewCallbacks {
public:
    X_CStandardGUI_SubViews(KTResContainerType*& container, const char* name);
    ~X_CStandardGUI_SubViews() override;

    int FinishCreate() override;
    void ForgetControl(KCGUIControl* control) override;

    // Finding
    KCGUIControl* GetControlPtrByName(const char* name) override;
    KCGUIControl* GetControlPtrByName(const KCFixedStringBase& name) {
        return GetControlPtrByName(name.c_str());
    }
    bool HasControl(const KCFixedStringBase& name) { return GetControlPtrByName(name) != nullptr; }
    void HideControl(const KCFixedStringBase& name);
    void ShowControl(const KCFixedStringBase& name);
    virtual KCGUIControl* GetControlPtrControlIndex(int index);
    virtual KCGUIControl* GetSubViewsControlPtrByName(const char* name);
    /// How many controls the current list has; behind them the numbers of sub-views begin.
    virtual size_t GetSubViewsFirstIndex();
    size_t GetNumGUIControllers() override;
    using CStandardGUI_X::SetControlHighlightInfo;
    int SetControlHighlightInfo(unsigned index, bool highlight, bool automated) override;
    KCGUIControl* GetSubViewControlPtr(size_t instance, size_t index,
                                       const std::vector<size_t>& path) override;
    /// -1: there is no such control; eOutOfRangeNumber: it has no parameter.
    int GetSubViewLeadParamID(size_t instance, size_t index, const std::vector<size_t>& path,
                              size_t& id) override;

    int AddNewControl(KCGUIControl* control, bool rebuild) override;
    int DeleteControl(KCGUIControl* control, bool rebuild) override;

    // Showing and hiding sub-views
    int AddSubViewControls(const std::vector<size_t>& path) override;
    int RemoveSubViewControls(const std::vector<size_t>& path) override;
    int ReplaceSubView(const std::vector<size_t>& oldPath, const std::vector<size_t>& newPath) override;
    int AddSubViewControlsBatches(KCSubView* subView) override;
    int RemoveSubViewControlsBatches(KCSubView* subView) override;

    /// Sub-views that are shown stay so.
    int SetSkin() override;

    // From the description to the controls
    void InitializeSubViews(GUIXML::KCReader& reader) override;
    void PrepareControlsBatches() override;
    void CreateSubViewsControls(GUIXML::KCReader& reader) override;
    void RemoveSubViews() override;
    void RemoveControlsBatches() override;

    void OnFixWindowPos(const GUIXML::KSSubView& record, void* user) override;
    KCBaseControl* OnCreateControl(const GUIXML::KSSubView& record, const char* suffix, size_t instance,
                                   size_t index, KCBaseControl* templateControl, void* user) override;
    int MoveControl(const GUIXML::KSSubView& record, size_t instance, size_t index,
                    KCBaseControl* control) override;

protected:
    std::vector<KCGUIControl*> GetAllControls() override;
    /// The column and row of the instance at a point, all bits set outside.
    int GetBatchIndex(const std::vector<size_t>& path, double x, double y, unsigned& column,
                      unsigned& row) const;
    /// Enters their names with 0. -1: one was there already.
    int CreateMapTemplateControlNameToData(const std::vector<KCGUIControl*>& templates);

    std::map<KCFixedString<63>, int> m_TemplateNames; ///< for the plug-in's own class

private:
    /// Runs `change` on the current list, and asks for a redraw if that became longer or shorter.
    template <class Change> int ChangeControls(Change change);

    std::vector<std::unique_ptr<KCSubView>> m_SubViews;
    std::vector<std::unique_ptr<KCControlsBatch>> m_Batches;
    size_t m_FirstIndex = size_t(-1); ///< of sub-views
};
