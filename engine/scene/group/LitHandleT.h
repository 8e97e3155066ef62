#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include <set>
#include <vector>

class CLitModifiable;

/// Stands for an object that may not exist yet, or not any more: its name is the identifier of the
/// object. Selections, views and anchors hold handles of objects that aren't loaded; the object
/// server binds them when the object comes.
///
/// A handle that doesn't count its target is told when the target goes.
template <class T>
class CLitHandleT : public virtual CLitObject {
public:
    CLitHandleT() = default;
    explicit CLitHandleT(T* target, bool counted = false) { SetTarget(target, counted); }
    CLitHandleT(const CLitHandleT&) = delete;
    CLitHandleT& operator=(const CLitHandleT&) = delete;
    ~CLitHandleT() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitHandleT); }

    /// Null while the object isn't there.
    T* GetTarget() const { return m_pTarget; }
    void SetTarget(T* target, bool counted);

    /// Empties the uncounted handles of an object that goes.
    static void ReleaseHandlesOf(T& target);

private:
    void Leave();

    T* m_pTarget = nullptr;
    LitRef<T> m_counted;
    // Links of the target's list of uncounted handles.
    CLitHandleT* m_pNext = nullptr;
    CLitHandleT** m_ppPrevious = nullptr;
};

extern template class CLitHandleT<CLitModifiable>;

using CLitHandle = CLitHandleT<CLitModifiable>;
using CLitHandleSet = std::set<LitRef<CLitHandle>>;

/// The handle's object; all bodies of a part that had a single one when it was called so.
std::vector<CLitModifiable*> LitListTargets(const CLitHandle& handle);

/// Puts the objects of the handles that have one among the objects; `removeResolved` drops those
/// handles.
void ResolveHandles(CLitHandleSet& handles, std::set<LitRef<CLitModifiable>>& objects,
                    bool removeResolved);
