#pragma once

#include <QString>

/// Japanese input methods type digits and letters as wide as their other signs, and old parts lists
/// have narrow Katakana. Returns the usual ones, and letters together with their accents.
inline QString WithUsualSigns(QString text) {
    for (QChar& sign : text)
        if (const QChar::Decomposition kind = sign.decompositionTag();
            kind == QChar::Wide || kind == QChar::Narrow)
            sign = sign.decomposition().front();
    return text.normalized(QString::NormalizationForm_C);
}
