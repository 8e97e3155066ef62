#pragma once

#include <QString>

#include <cstdint>

class CLitPropEnum;

/// From the caption "Colour (Actor.Color)" the key; a caption without one is returned as it is.
QString GetCaptionKey(const QString& caption);
bool IsCaptionOf(const QString& caption, const QString& key);
/// The last item whose label is a caption of the property; 0 when there is none.
std::uint32_t FindCaptionItem(const CLitPropEnum& choices, const QString& key);
