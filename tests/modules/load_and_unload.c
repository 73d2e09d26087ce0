/* Loads and unloads the module whose path is given, again and again, as a host does that runs for days. When
   it is a plug-in, it lives in between. 0 when nothing of the library stays in the process and nothing grows.
   In C, so that the library brings its own run-time libraries. */
#include <dirent.h>
#include <dlfcn.h>
#include <malloc.h>
#include <stdio.h>
#include <string.h>

static int CountEntries(const char* folder) {
    int count = 0;
    DIR* entries = opendir(folder);
    while (readdir(entries)) ++count;
    closedir(entries);
    return count;
}

/* -1 when the library is among them. */
static int CountMappedFiles(void) {
    char line[4096];
    int count = 0;
    FILE* maps = fopen("/proc/self/maps", "r");
    while (count >= 0 && fgets(line, sizeof line, maps))
        count = strstr(line, "libKelvoLib") ? -1 : count + (strchr(line, '/') != NULL);
    fclose(maps);
    return count;
}

int main(int count, char** arguments) {
    enum { settled = 20, rounds = 80 };
    int mapped = 0, files = 0, threads = 0;
    size_t memory = 0;
    for (int round = 1; count > 1 && round <= rounds; ++round) {
        void* module = dlopen(arguments[1], RTLD_NOW | RTLD_LOCAL);
        if (!module || !dlsym(module, "XML_ParserCreate")) return 1;
        int (*live)(void) = (int (*)(void))dlsym(module, "Live");
        if (live && live() != 0) return 2;
        if (dlclose(module) != 0) return 3;
        if (CountMappedFiles() < 0) return 4;
        if (round != settled) continue;
        mapped = CountMappedFiles();
        files = CountEntries("/proc/self/fd");
        threads = CountEntries("/proc/self/task");
        memory = mallinfo2().uordblks;
    }
    if (!mapped || CountMappedFiles() > mapped) return 5;
    if (CountEntries("/proc/self/fd") > files) return 6;
    if (CountEntries("/proc/self/task") > threads) return 7;
    /* What the allocator keeps at hand counts as used: it grows for a while, by less than this. */
    return mallinfo2().uordblks > memory + 20000 ? 8 : 0;
}
