#pragma once

#include "engine/selection/LitSelection.h"

class CLitActor;
class CLitAssyGroup;
class CLitAssyNode;
class CLitKAssyGroup;

// Between selections and the branches of the assembly tree. Null nodes are ignored.

/// Appends the actors of a branch in the order of the tree. Without `intoActors` none that lie
/// below another actor.
void CollectBranchActors(CLitAssyNode* node, std::vector<CLitActor*>& actors, bool intoActors);
/// The same, without those that the list holds already.
void AppendBranchActorsUnique(CLitAssyNode* node, std::vector<CLitActor*>& actors, bool intoActors);
void CollectBranchSelection(CLitAssyNode* node, CLitSelection& selection, bool intoActors);

/// Adds the node if it is a group of the document, and on demand all such groups below it.
void CollectGroups(CLitAssyNode* node, CLitSelection& selection, bool recursive);
/// The same for groups of any kind.
void AddBranchToSelection(CLitAssyNode* node, CLitSelection& selection, bool recursive);
/// Adds the groups below the node.
void AddDescendants(CLitAssyNode* node, CLitSelection& selection);

/// The actors among the members and below them, and assemblies whose parts haven't come yet.
LitRef<CLitSelection> ExpandToActors(const CLitSelection& selection);
/// The assemblies among the members and those that hold the actors among them, none of which lies
/// in another.
LitRef<CLitSelection> ToAssemblyLevel(const CLitSelection& selection);
/// What a user gets who selects these objects: assemblies in assembly mode, else their parts.
/// Annotations stay as they are.
LitRef<CLitSelection> ToSelectionMode(const CLitSelection& selection, bool assemblies);

/// The objects of the tree, but for those that lie in others, and for several that are all the
/// parts of a group: the group stands for them.
CLitSelection::ObjectSet JoinWholeGroups(const CLitSelection::ObjectSet& objects);

/// The groups in the tree whose content hasn't come yet, and with it members of the selection.
std::vector<CLitKAssyGroup*> ListAwaited(const CLitSelection& selection, const CLitAssyGroup& tree);

/// The groups that lie below no other one of them, in their order.
std::vector<CLitKAssyGroup*> KeepTopLevel(const std::vector<CLitKAssyGroup*>& groups);
/// Removes from `actors` those that `kept` doesn't hold.
void KeepEntriesIn(std::vector<CLitActor*>& actors, const std::vector<CLitActor*>& kept);
/// For a branch that is hidden: its lights also shine on what stays, and go on to do so. They are
/// removed unless there is nothing else.
void SpareLights(std::vector<CLitActor*>& actors);
/// A part of the model, unlike lamps, axes, cameras, labels and the like, which may lie among parts
/// and below them without making them larger.
bool IsOfProduct(const CLitActor& actor);
/// Selected with its assembly: parts, and the lamps and axes that lie among them.
bool IsOfAssembly(const CLitActor& actor);
/// Neither hidden nor fully transparent.
bool IsSeen(const CLitActor& actor);
/// An assembly is as long as one of its actors is, and without any.
bool IsBranchSeen(CLitKAssyGroup& group);
/// Of a selected object. Those of a panel are, however faint it is.
bool AreHandlesSeen(CLitKAssyGroup& group);
/// Remove those that aren't seen, unless none is: then the user means them.
/// @{
void KeepSeen(std::vector<CLitActor*>& actors);
void KeepSeen(std::vector<CLitKAssyGroup*>& groups);
/// @}
/// Removes what isn't of the product, unless nothing is.
void KeepProduct(std::vector<CLitActor*>& actors);
/// Beside parts, removes what may have been selected only because their assembly was.
void RemoveAccompanying(CLitSelection::ObjectSet& objects);
