#pragma once

/// Runs the program's tests, each inside a temporary installation folder of its own.
int RunTests(int& argc, char** argv);
