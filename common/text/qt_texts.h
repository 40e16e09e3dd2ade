#pragma once

/// Makes Qt's own buttons and menus speak Russian, as the rest of the windows do. Without Qt's translation files they
/// stay English.
void UseRussianQtTexts();
