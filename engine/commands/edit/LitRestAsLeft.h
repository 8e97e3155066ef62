#pragma once

#include <vector>

class CLitActor;
class CLitCmdKeepValues;
class CLitKAssyGroup;
class CLitProperty;
class CLitView;

/// Annotations rest as their user has left them: that is how they come back wherever a view has
/// hidden them.
/// @{
/// Other views than `shown`, which may be null, go on showing the annotation as it has rested so
/// far, but for pictures that lead on from view to view: people find them where they were. What
/// rests in a linked document is that document's, and stays.
void LitRestAsLeft(CLitCmdKeepValues& values, CLitKAssyGroup& annotation, CLitProperty& value,
                   const CLitView* shown);
/// For what has just been read, before any view is shown: in older documents annotations rest as
/// they were first made. Others stay as they are.
void LitRestAsLeft(const std::vector<CLitActor*>& actors);
/// @}
