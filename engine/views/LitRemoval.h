#pragma once

#include <vector>

class CLitAssyNode;
class CLitCmdComposite;
class CLitVornic;

/// Takes the objects out of the document as a part of that step, with the callouts that point at
/// nothing else. Viewports that look through a camera among them get their own back. Views that
/// came with a linked product among them go, too, and those that only showed an assembly or fed a
/// picture among them; so do the animation's markers, when an assembly takes the last move along.
/// Adds nothing when nothing can be removed.
void LitAddRemoval(CLitCmdComposite& step, CLitVornic& core,
                   const std::vector<CLitAssyNode*>& objects);
