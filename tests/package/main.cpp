#include <Core/Library.h>

int main() { return LibraryInstance() ? 0 : 1; }
