// Exports 7 under an unmangled name, for needy.cpp to call.
extern "C" __attribute__((visibility("default"))) int ExtraAnswer() { return 7; }
