#pragma once

class QAbstractSocket;

/// As with a pulled cable, nothing reaches the connection and its system confirms nothing.
void SetCutOff(const QAbstractSocket& connection, bool cutOff);
