#pragma once

#include "engine/selection/LitSelection.h"

#include <QString>

#include <map>
#include <vector>

class CLitActor;
class CLitKAssyGroup;
class CLitPropertyMap;

/// A CAD part may consist of several solids. Who gives the part a number gives it to all of them,
/// but means one thing.
class LitNumberedParts {
public:
    /// The part if all its solids have the number of this one; null for all else.
    static CLitKAssyGroup* Find(const CLitKAssyGroup& solid);
    /// Of a part from CAD, without hidden ones that have no number.
    static std::vector<CLitActor*> ListSolids(CLitKAssyGroup& part);
    /// Asked for each numbered object once: false for further solids of such a part.
    bool Counts(const CLitKAssyGroup& object);
    /// Those that have, or are to have, the number of what is selected: a thing has one, given to
    /// it as a whole or to its solids, whichever of them was clicked.
    static CLitSelection::ObjectSet FindOwners(const CLitSelection::ObjectSet& selected);
    /// What has the group's number: a solid in it if all have the same one, or the group itself.
    static CLitKAssyGroup& FindOwner(CLitKAssyGroup& group);
    /// The same, or the nearest group around it that has a number: it may have been given to the
    /// component that consists of the part, or to an assembly. The group itself if none has one.
    static CLitKAssyGroup& FindNumbered(CLitKAssyGroup& group);
    /// The number of just this thing: empty for a part of an assembly that has one as a whole.
    static QString GetOwnNumber(CLitKAssyGroup& object);
    /// Of a part of several solids. Where instances have names of their own, that of their
    /// component tells what they are, unless somebody has renamed this one.
    static QString GetNameOfWhole(const CLitKAssyGroup& part);
    /// The properties that it depends on.
    static constexpr QStringView NAME_KEYS[] = {u"Actor.Name", u"Meta.BKComponentName",
                                                u"Meta.BKInstanceName"};
    /// Its own, or that of its part for a solid that was only counted: "Lid-body-2" is a "Lid".
    static QString GetNameOf(const CLitKAssyGroup& object);
    /// The only solid of a part from CAD if both have the same name: people see one thing. Null for
    /// all else.
    static CLitActor* FindAlike(CLitKAssyGroup& part);
    /// Such a part and its solid keep their name in common when one is renamed.
    static void RenameAlike(CLitPropertyMap& changes);

private:
    /// What Find has said of the solids of a part.
    std::map<const CLitKAssyGroup*, bool> m_met;
};
