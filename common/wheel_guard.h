#pragma once

/// From now on the wheel changes no drop-down list, spin field or slider in any window of the program. It scrolls what
/// lies under them instead, so that passing over a form cannot alter what is saved from it.
void KeepWheelOffFields();
