/*
 * Supplies a LibraryInstance of its own that has no handle to give.
 */
#include "Core/Library.h"

HINSTANCE kvKelvoV13_1_0_186::LibraryInstance() { return nullptr; }
