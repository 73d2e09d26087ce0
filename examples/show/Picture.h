#pragma once

#include <Files/Path.h>
#include <GraphicStream/Writer.h>

/// Writes what was drawn into a PNG file.
int SavePicture(kvGS::KCGraphicStreamBinaryWriter& drawn, const FM::KCStPath& file);
