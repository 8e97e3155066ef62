#pragma once

#include "engine/selection/LitSelection.h"

#include <vector>

class CLitActor;
class CLitCommand;
class CLitVornic;
namespace platform {
class XmlElement;
}

/// The only solid of a part from CAD, which has the same name: a script that names one names both,
/// and means one thing. Null for all else.
CLitActor* FindSolidOf(CLitModifiable* object);

/// The object of an entry of a property map; null when there is none.
CLitModifiable* FindEntryObject(const CLitVornic& core, const platform::XmlElement& entry);

/// The members that are of that class, in the order in which the script named them.
template <class T>
std::vector<T*> MembersOf(const CLitSelection& selection) {
    std::vector<T*> members;
    for (CLitModifiable* const object : selection.GetList())
        if (auto* const member = dynamic_cast<T*>(object)) members.push_back(member);
    return members;
}

/// Null when there is none.
template <class T>
T* FirstMemberOf(const CLitSelection& selection) {
    const std::vector<T*> members = MembersOf<T>(selection);
    return members.empty() ? nullptr : members.front();
}

/// The first object, or else its solid, if that is of the class.
template <class T>
T* GetFirst(const CLitSelection::ObjectList& objects) {
    if (objects.empty()) return nullptr;
    T* const first = dynamic_cast<T*>(objects.front());
    return first ? first : dynamic_cast<T*>(FindSolidOf(objects.front()));
}

template <class T>
LitRef<CLitSelection> MakeSelection(const std::vector<T*>& objects) {
    const auto selection = LitMake<CLitSelection>(true);
    *selection += CLitSelection::ObjectList(objects.begin(), objects.end());
    return selection;
}

/// Places in the world follow what a script has moved. Otherwise they would do so at the next frame
/// only, and the script's next step would go by the old ones.
void PublishMoves(const CLitVornic& core);

/// One step to undo. The picture follows by itself once the script rests.
void PushChange(CLitVornic& core, const LitRef<CLitCommand>& command);

/// Objects have got or lost properties without such a step: lists of properties and texts that show
/// one follow.
void RefreshPropertyViews(CLitVornic& core);
