#pragma once

/// Marks a class or function that plug-ins and hosts may use. Mark whole classes, not single members.
#define KELVO_API __attribute__((visibility("default")))

/// Carries the version into every symbol; its names are used without it, from everywhere.
inline namespace kvKelvoV13_1_0_186 {}
