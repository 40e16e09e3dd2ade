#pragma once

#include <QByteArray>

// The station's default sounds, as the contents of .wav files.

/// A siren that rises and falls twice, in 1.6 s.
QByteArray SirenWav();
/// Two short chimes.
QByteArray ReminderWav();
