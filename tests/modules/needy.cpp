// Needs ExtraAnswer from another module; with its 7, NeedyAnswer gives 8.
extern "C" int ExtraAnswer();
extern "C" __attribute__((visibility("default"))) int NeedyAnswer() { return ExtraAnswer() + 1; }
