#pragma once

#include <QString>

/// Writes a PDF file of two pages, on each of which that document of the player can be opened.
bool WriteManual(const QString& document, const QString& manual);
