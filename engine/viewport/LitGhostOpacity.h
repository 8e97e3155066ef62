#pragma once

class CLitViewportManager;

/// Gives all ghosts the opacity that new ones have, after a change of what it depends on.
void LitUpdateGhostOpacity(CLitViewportManager& manager);
