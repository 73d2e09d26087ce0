#pragma once

// Images that a description tells apart by their "Type", such as "Released" and "Pushed". Their index in a
// list is that of the type.

#include "Drawing/ImageList.h"

#include <span>

using KTImageTypes = std::span<const char* const>;

/// Puts the image in its place; a later one replaces it. False: the element is no "Image" of these types.
bool ReadTypedImage(const XML::CXMLElement& element, KTImageTypes types, KCBaseImageVector& images);
/// Adds an "Image" for each that has a resource.
void WriteTypedImages(XML::CXMLElement& parent, KTImageTypes types, const KCBaseImageVector& images);
