#pragma once

#include "Export.h"

#include "Core/Geometry.h"
#include "Resources/ResUser.h"
#include "XML/XMLable.h"

#include <vector>

namespace kvKelvoV13_1_0_186::kvGS {
class KCGraphicStreamBinaryWriter;
}

/// Whatever is drawn into the graphics stream. It may hang under parents, and is hidden with them when all of
/// them are hidden. Parents aren't owned; a drawable that goes away leaves its parents and children.
class KELVO_API CDrawable : public CXMLable, public RM::KCResContainerUser {
public:
    CDrawable() = default;
    explicit CDrawable(KTResContainerType*& container) : KCResContainerUser(container) {}
    /// The copy hangs under nobody.
    CDrawable(const CDrawable& other);
    CDrawable& operator=(const CDrawable& other);
    ~CDrawable() override;

    /// Writes the commands that show this object; returns an error code.
    virtual int GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter& writer);
    virtual void SetDrawableRect(const KURect<short>& rect);
    /// The rectangle to draw now.
    virtual KURect<short> GetDynamicDrawableRect();
    virtual void Hide();
    virtual void Show();
    virtual bool IsDrawable();

    const KURect<short>& GetDrawableRect() const { return m_DrawableRect; }
    /// Remembers the rectangle as the description has it.
    void SetOriginalRect(const KURect<short>& rect) { m_XMLRect = rect; }
    /// Hidden itself, or `withParents` and there is no visible parent among some.
    virtual bool IsHidden(bool withParents) const;
    bool ToDraw() const { return !IsHidden(true); }
    /// The same container use, rectangle and hidden flag.
    bool operator==(const CDrawable& other) const;

    /// Ignores a parent that is this object or hangs under it at any depth.
    void addParent(CDrawable* parent);
    void RemoveParent(CDrawable* parent);

protected:
    /// A drawable that hangs under this one is being deleted: only its address counts.
    virtual void ForgetChild(const CDrawable*) {}

    KURect<short> m_DrawableRect;
    KURect<short> m_XMLRect;

private:
    bool HangsUnder(const CDrawable* ancestor) const;

    std::vector<CDrawable*> m_Parents;
    std::vector<CDrawable*> m_Children;
    bool m_Hidden = false;
};
