/*
 * Exits with 1 when errors are logged, otherwise with 0.
 */
#include "Core/Logger.h"

int main() { return kvKelvoV13_1_0_186::IsLogEnabled(eLogError) ? 1 : 0; }
