#pragma once

#include <Files/Path.h>
#include <GraphicStream/Writer.h>
#include <Resources/ResourceManager.h>

/// Writes what was drawn into an SVG file, together with the images: any browser shows it.
int SavePicture(kvGS::KCGraphicStreamBinaryWriter& drawn, KTResContainerType* images,
                const FM::KCStPath& file);
