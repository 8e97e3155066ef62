#pragma once

#include <map>
#include <set>

class QWidget;

/// Of a dialog or page whose check boxes enable other controls, also further check boxes.
class CLitEnableDependencySupport {
public:
    /// An inverted control is enabled while its check box is off.
    void AddDependency(int controlling, int dependent, bool inverted = false);
    /// With the state of the controlling check box: after it changed, and after loading.
    void UpdateDependents(const QWidget& dialog, int controlling, bool enable) const;
    /// From all check boxes that depend on no other.
    void UpdateAllDependents(const QWidget& dialog) const;
    /// Whatever their inversion.
    void DisableDependents(const QWidget& dialog, int controlling) const;

private:
    std::multimap<int, int> m_dependents;
    std::set<int> m_invertedDependents;
};
