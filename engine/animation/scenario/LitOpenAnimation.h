#pragma once

class CLitVornic;
class QString;

/// Puts the animation of a file in the place of the document's own, for good. Colours, opacity and
/// places that people have given to what doesn't move belong to none, and stay. False, and nothing
/// changes, for a file that can't be read.
bool LitOpenAnimation(CLitVornic& core, const QString& path);
