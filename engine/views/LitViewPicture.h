#pragma once

#include "engine/render/images/LitBufferColor.h"

class CLitModifiable;
class CLitProperty;
class CLitView;

/// Files with the pictures that lists show of views. They lie beside the document or in its
/// package, and tell which state of the view they show: what lies there may be of another version
/// of the document.
/// @{
/// Null where none shows the present state.
LitRef<CLitBufferColor> LitReadViewPicture(const CLitView& view, const QString& path);
/// What was read from a file is written as it was there, byte for byte.
bool LitWriteViewPicture(const CLitView& view, const CLitBufferColor& picture, const QString& path);
/// @}

/// The view shows something else now: no file has a picture of that. A new one is made when the
/// user rests.
void LitDropViewPicture(CLitView& view);
/// Names and numbers of parts are too small to be read there, also in labels.
bool LitShowsInPicture(const CLitModifiable& object, const CLitProperty& value);
