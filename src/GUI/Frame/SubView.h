#pragma once

// A sub-view of a living GUI: a rectangle that shows instances of a batch of controls.

#include "GUI/Frame/SubViewXML.h"
#include "XML/XMLable.h"

#include <memory>

/// Which controls an instance has, and where. Copies are independent of the description.
class KELVO_API KCControlsBatch : public CXMLable {
public:
    /// Signs up in the record.
    explicit KCControlsBatch(GUIXML::KSControlsBatch& record);

    /// Where an instance stands, measured from its own place in the sub-view.
    const KURect<short>& GetRect() const { return m_Rect; }
    size_t GetControlsNum() const { return m_Entries.size(); }
    // Null, 0 and false behind the last one.
    KCGUIControl* GetTemplateControlPtr(size_t index) const;
    int GetControlHorMove(size_t index) const;
    int GetControlVerMove(size_t index) const;
    bool IsControlPlaceholder(size_t index) const;
    bool IsBatchPlaceholder() const { return m_IsPlaceholder; }

    /// The described size; where the controls need more, the rectangle around them. Always 0.
    int UpdateGuiControlRect(const std::vector<KCGUIControl*>& templates);
    void ForgetControl(const KCGUIControl* control);

private:
    KURect<short> m_Rect;
    KCFixedString<63> m_Name;
    std::vector<GUIXML::KSBatchEntry> m_Entries;
    short m_Width, m_Height;
    bool m_IsPlaceholder;
};

/// Owns the controls of its instances. A GUI shows those that are in its current list.
///
/// A path leads from a sub-view to one below it by their numbers, from the one at `depth` on.
class KELVO_API KCSubView : public GUIXML::KISubViewCallbacks {
public:
    using KTControls = std::vector<KCGUIControl*>;
    using KTPath = std::vector<size_t>;

    KCSubView() = default;
    /// With those below it. Signs up in the records.
    explicit KCSubView(GUIXML::KSSubView& record);
    ~KCSubView() override;
    KCSubView(const KCSubView&) = delete;
    KCSubView& operator=(const KCSubView&) = delete;

    const KCFixedString<63>& GetName() const { return m_Name; }
    /// A list for each instance. Null: a placeholder, or deleted.
    const std::vector<KTControls>& GetBatchesControls() const { return m_Instances; }
    void FinishCreate();
    void ForgetControl(const KCGUIControl* control);

    // Finding, here and below. Null: there is none.
    KCGUIControl* GetControl(size_t instance, size_t index, const KTPath& path, size_t depth) const;
    /// By its number in the order of creation, in which placeholders count.
    KCGUIControl* GetControlPtrControlIndex(int index) const;
    KCGUIControl* GetSubViewControlPtrByName(const char* name) const;
    size_t GetNumGUIControllers() const;
    void AppendControls(KTControls& list) const;
    /// The column and row of the instance at a point, all bits set outside. eOutOfRangeNumber: no such path.
    int GetBatchIndex(const KTPath& path, size_t depth, double x, double y, unsigned& column,
                      unsigned& row) const;

    // Showing and hiding: the list is the one that a GUI shows. eOutOfRangeNumber: no such path.
    int AddSubViewControls(const KTPath& path, size_t depth, KTControls& list) const;
    int RemoveSubViewControls(const KTPath& path, size_t depth, KTControls& list) const;
    int AddSubViewControlsBatches(KTControls& list) const;
    int RemoveSubViewControlsBatches(KTControls& list) const;
    bool IsVisibleCurrentSubView(const KTControls& list) const;
    /// eUninitalized without instances, eMemNullPointer when they have no controls.
    int GetFirstControl(KCGUIControl*& control) const;
    int GetLastControl(KCGUIControl*& control) const;
    /// Their places. -1: only one of them is in the list.
    int GetFirstAndLastControls(const KTControls& list, KTControls::const_iterator& first,
                                KTControls::const_iterator& last) const;

    void OnFixWindowPos(const GUIXML::KSSubView& record, void* user) override;
    KCBaseControl* OnCreateControl(const GUIXML::KSSubView& record, const char* suffix, size_t instance,
                                   size_t index, KCBaseControl* templateControl, void* user) override;
    int MoveControl(const GUIXML::KSSubView& record, size_t instance, size_t index,
                    KCBaseControl* control) override;

protected:
    /// The way from one instance to the next, and where the first one stands. -1: nothing was calculated.
    static int CalculateDiff(KEAllignmentType alignment, int count, int size, int start, int end, int spacing,
                             double& step, short& first);

private:
    const KCSubView* Find(const KTPath& path, size_t depth) const;

    KURect<short> m_Rect; ///< from the first instance on
    KEAllignmentType m_VerticalAlignment = eAllignSpread, m_HorizontalAlignment = eAllignSpread;
    KCFixedString<63> m_Name;
    double m_HorizontalStep = 0, m_VerticalStep = 0;
    int16_t m_VerticalSpacing = 0, m_HorizontalSpacing = 0;
    int32_t m_Count = 0;
    std::vector<KTControls> m_Instances;
    std::vector<std::unique_ptr<KCSubView>> m_Children;
};
