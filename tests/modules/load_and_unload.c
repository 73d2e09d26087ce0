/* Loads and unloads the module whose path is given, again and again, as a host does that runs for days. When
   it is a plug-in, it lives in between, and once more while the process ends. 0 when nothing of the library
   stays in the process and nothing grows. In C, so that the library brings its own run-time libraries. */
#include <dirent.h>
#include <dlfcn.h>
#include <malloc.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

static int (*Live)(void);

static void* Load(const char* path) {
    void* module = dlopen(path, RTLD_NOW | RTLD_LOCAL);
    Live = module ? (int (*)(void))dlsym(module, "Live") : NULL;
    return module;
}

/* What the host keeps in its globals goes after the static objects of all modules. */
static void LiveOnceMore(void) {
    if (Live && Live() != 0) _exit(9);
}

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
    atexit(LiveOnceMore);
    for (int round = 1; count > 1 && round <= rounds; ++round) {
        void* module = Load(arguments[1]);
        if (!module || !dlsym(module, "XML_ParserCreate")) return 1;
        if (Live && Live() != 0) return 2;
        Live = NULL;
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
    if (mallinfo2().uordblks > memory + 20000) return 8;
    return Load(arguments[1]) && (!Live || Live() == 0) ? 0 : 1;
}
