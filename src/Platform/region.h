#pragma once
// Areas made of rectangles and polygons. Coordinates have 16 bits.

#include "Platform/geometry.h"

#include <span>

namespace platform {

struct region;

KELVO_API region* make_region(const rect&);
KELVO_API region* make_region(std::span<const point> polygon); // crossing parts alternate
KELVO_API region* copy(const region*);
KELVO_API void drop(region*);

KELVO_API bool unite(region*, const region*);
KELVO_API bool subtract(region*, const region*);
KELVO_API void offset(region*, int dx, int dy);
KELVO_API region* scaled(const region*, float x, float y); // about the origin; null: it failed

KELVO_API rect bounds(const region*); // zeros when empty
KELVO_API bool is_empty(const region*);
KELVO_API bool equal(const region*, const region*);
KELVO_API bool intersects(const region*, const rect&);

} // namespace platform
