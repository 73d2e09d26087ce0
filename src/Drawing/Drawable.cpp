#include "Drawing/Drawable.h"

#include <algorithm>

CDrawable::CDrawable(const CDrawable& other)
    : CXMLable(other), KCResContainerUser(other), m_DrawableRect(other.m_DrawableRect),
      m_Hidden(other.m_Hidden) {}

CDrawable& CDrawable::operator=(const CDrawable& other) {
    KCResContainerUser::operator=(other);
    m_DrawableRect = other.m_DrawableRect;
    m_Hidden = other.m_Hidden;
    return *this;
}

CDrawable::~CDrawable() {
    for (CDrawable* parent : m_Parents) {
        std::erase(parent->m_Children, this);
        parent->ForgetChild(this);
    }
    for (CDrawable* child : m_Children) std::erase(child->m_Parents, this);
}

int CDrawable::GetDrawInstructions(kvGS::KCGraphicStreamBinaryWriter&) { return 0; }
void CDrawable::SetDrawableRect(const KURect<short>& rect) { m_DrawableRect = rect; }
KURect<short> CDrawable::GetDynamicDrawableRect() { return m_DrawableRect; }
void CDrawable::Hide() { m_Hidden = true; }
void CDrawable::Show() { m_Hidden = false; }
bool CDrawable::IsDrawable() { return true; }

bool CDrawable::IsHidden(bool withParents) const {
    if (m_Hidden) return true;
    if (!withParents || m_Parents.empty()) return false;
    return std::all_of(m_Parents.begin(), m_Parents.end(),
                       [](const CDrawable* parent) { return parent->IsHidden(true); });
}

bool CDrawable::operator==(const CDrawable& other) const {
    return KCResContainerUser::operator==(other) && m_DrawableRect == other.m_DrawableRect &&
           m_Hidden == other.m_Hidden;
}

bool CDrawable::HangsUnder(const CDrawable* ancestor) const {
    return std::any_of(m_Parents.begin(), m_Parents.end(), [ancestor](const CDrawable* parent) {
        return parent == ancestor || parent->HangsUnder(ancestor);
    });
}

void CDrawable::addParent(CDrawable* parent) {
    if (!parent || parent == this || parent->HangsUnder(this)) return;
    m_Parents.push_back(parent);
    parent->m_Children.push_back(this);
}

void CDrawable::RemoveParent(CDrawable* parent) {
    if (std::erase(m_Parents, parent) != 0) std::erase(parent->m_Children, this);
}
