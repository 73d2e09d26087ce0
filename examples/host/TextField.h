#pragma once

#include <GraphicStream/Writer.h>
#include <Platform/windows.h>

/// Draws the text field that is open in a view, if there is one, in pixels of the view. False: there is none.
bool DrawTextField(kvGS::KCGraphicStreamBinaryWriter& writer, platform::window* view);
