#pragma once

class CLitView;
class CLitVornic;

/// The document is shown in this view when it is opened.
bool LitIsStartView(const CLitView& view);
/// Documents that have neither views nor an animation open as the user sees them now.
void LitKeepLastSight(const CLitVornic& core);
