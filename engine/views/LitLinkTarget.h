#pragma once

#include <QStringView>

class CLitLink;
class CLitVornic;

/// In place of a marker, for links that play on from where the animation stands. The links' own
/// word, the same in every language.
inline constexpr QStringView LIT_CURRENT_POSITION = u"[Current position]";

/// There is a view, a marker, a file or an address for the document's link to lead to.
bool LitHasTarget(const CLitVornic& core, const CLitLink& link);
