#pragma once

class CLitView;

/// The document is shown in this view when it is opened.
bool LitIsStartView(const CLitView& view);
