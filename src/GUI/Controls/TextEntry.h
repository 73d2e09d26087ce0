#pragma once

#include "GUI/Controls/Toggle.h"

/// "TextEntry": a toggle whose parameter is a text, such as a name. What the user types becomes that text.
class KELVO_API CTextEntry_X : public CToggle_X {
public:
    explicit CTextEntry_X(CStandardGUI_X* gui);
    KCBaseControl* Clone() const override;

    /// The plug-in may refuse it.
    KTBuffers* EnterTextSelf(const KCFixedStringBase& text, ETranslateTextRetType& result) override;
};
