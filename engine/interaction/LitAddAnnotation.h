#pragma once

class CLitActor;

/// Puts a new actor into its document as one step of the history. In the animation it fades in at
/// the current frame; its present values become those of rest.
void AddAnnotationWithFade(CLitActor& actor);
