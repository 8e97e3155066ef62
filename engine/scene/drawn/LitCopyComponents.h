#pragma once

class CLitActor;

/// Gives the target a geode with clones of the source's drawable components, and copies of the
/// source's anchors.
void CopyComponentsAndAnchors(CLitActor& target, const CLitActor& source);
