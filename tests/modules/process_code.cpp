// The native process code of a plug-in, as far as the library calls it.

#define EXPORTED extern "C" __attribute__((visibility("default")))

EXPORTED void Compress() {}
EXPORTED void Compress_Alloc(char* count, char*, void*) { ++*count; }

static int s_LiveSetups = 0;
EXPORTED int NumLiveSetups() { return s_LiveSetups; }

EXPORTED void* GetVecLibSetupPtr(int n) {
    ++s_LiveSetups;
    return new int(n);
}
EXPORTED void DisposeVecLibSetupPtr(void** setup) {
    --s_LiveSetups;
    delete static_cast<int*>(*setup);
}
