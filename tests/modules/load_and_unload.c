/* Loads the library whose path is given and unloads it; 0 when nothing of it stays in the process. In C, so
   that the library brings its own run-time libraries. */
#include <dlfcn.h>
#include <stdio.h>
#include <string.h>

int main(int count, char** arguments) {
    void* library = count > 1 ? dlopen(arguments[1], RTLD_NOW | RTLD_LOCAL) : NULL;
    if (!library || !dlsym(library, "XML_ParserCreate")) return 1;
    if (dlclose(library) != 0) return 2;
    char line[4096];
    FILE* maps = fopen("/proc/self/maps", "r");
    int stays = 0;
    while (fgets(line, sizeof line, maps))
        if (strstr(line, "libKelvoLib")) stays = 3;
    fclose(maps);
    return stays;
}
