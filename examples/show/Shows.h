#pragma once

// What the host shows, in this order. Each function has a source file of its name. What a plug-in doesn't
// have isn't shown.

#include "ProcessCode.h"

#include <Algorithm/Algorithm.h>
#include <Files/Path.h>

/// The components of the plug-ins that it finds. Which ones it wants, and where it looks, is in the resources
/// of its own bundle.
int ShowComponents(const FM::KCStPath& hostBundle);
void ShowResources(KTResContainerType* container);
void ShowParameters(cALGORITHM& plugin);
/// What reaches the process code when a parameter is turned, and what comes out of it, also as files.
int ShowSound(cALGORITHM& plugin, ProcessCode& code, const FM::KCStPath& folder);
/// The plug-in's window, before and after a user turned a knob.
int ShowWindow(cALGORITHM& plugin, const FM::KCStPath& folder);
/// The curve by itself, as a host draws it that has windows of its own.
int ShowCurve(cALGORITHM& plugin, const FM::KCStPath& folder);
int ShowPresets(cALGORITHM& plugin, const FM::KCStPath& folder);
void ShowUndo(cALGORITHM& plugin);
void ShowAutomation(cALGORITHM& plugin);
/// Nothing without a Redis server; `./demo` starts one, and sends the command.
void ShowRemote(cALGORITHM& plugin, ProcessCode& code);
/// The plug-in's window on the display, for a person, until nobody opens it again. Without a display:
/// nothing.
int ShowDesktop(cALGORITHM& plugin, ProcessCode& code);

// For several of them

void ShowBuffer(const KPAPI_PROCESS_MEMORY::BUFFER_HEADER& buffer);
void Turn(cALGORITHM& plugin, const char* param, double realWorld);
void TurnGain(cALGORITHM& plugin, double decibels);
void ShowGains(cALGORITHM& plugin, const char* when);
/// Each input gets the samples. The outputs come back one sample each in turn; empty: it has no sound.
std::vector<float> Hear(cALGORITHM& plugin, ProcessCode& code, std::vector<float>& samples);
/// How loud a sine comes out, and the sound itself.
std::vector<float> ShowLevel(cALGORITHM& plugin, ProcessCode& code);
