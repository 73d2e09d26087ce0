#pragma once

// The line to the library in another process: one JSON object in each line of the socket 3.

#include <nlohmann/json.hpp>

using nlohmann::json;

/// Never waits, or both sides could wait for each other.
void Tell(const json& line);
/// Opens the display and handles lines until the other process ends. A line that throws is answered with its
/// "id" and null, so that nobody waits for ever.
int Run(int argc, char** argv, void (*handle)(const json& line));
