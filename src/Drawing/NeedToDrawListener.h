#pragma once

#include "Export.h"

/// Is told when something that it shows has changed and must be drawn again.
class KELVO_API KCNeedToDrawListener {
public:
    virtual ~KCNeedToDrawListener() = default;
    virtual void SetNeedToRedrawControl() = 0;
};
