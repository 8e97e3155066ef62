/*
 * Keeps a graph from check boxes to the controls that depend on them, and walks it recursively.
 * UpdateAllDependents starts at the boxes that depend on no other, and UpdateDependents goes on
 * with the state of each dependent box, or with DisableDependents when the controlling one is off.
 * The graph must have no cycle, as the walks don't remember where they have been.
 */
#include "gui/controls/dialogs/LitEnableDependencySupport.h"

#include "gui/controls/dialogs/LitControlIds.h"

#include <QAbstractButton>

#include <algorithm>
#include <cassert>
#include <ranges>

namespace {

/// A box that the dialog lacks holds nothing back.
bool IsBoxChecked(const QWidget& dialog, int id) {
    const auto* const box = FindControl<QAbstractButton>(dialog, id);
    return !box || box->isChecked();
}

} // namespace

void CLitEnableDependencySupport::AddDependency(int controlling, int dependent, bool inverted) {
    assert(controlling != dependent);
    m_dependents.emplace(controlling, dependent);
    // Inversion belongs to the dependent control, not to the pair, so it holds under each box that
    // controls it.
    if (inverted) m_invertedDependents.insert(dependent);
}

void CLitEnableDependencySupport::UpdateDependents(const QWidget& dialog, int controlling,
                                                   bool enable) const {
    for (auto [place, end] = m_dependents.equal_range(controlling); place != end; ++place) {
        const int id = place->second;
        if (QWidget* const control = FindControl(dialog, id))
            control->setEnabled(enable != m_invertedDependents.contains(id));
        if (enable)
            UpdateDependents(dialog, id, IsBoxChecked(dialog, id));
        else
            DisableDependents(dialog, id);
    }
}

void CLitEnableDependencySupport::DisableDependents(const QWidget& dialog, int controlling) const {
    for (auto [place, end] = m_dependents.equal_range(controlling); place != end; ++place) {
        if (QWidget* const control = FindControl(dialog, place->second)) control->setEnabled(false);
        DisableDependents(dialog, place->second);
    }
}

void CLitEnableDependencySupport::UpdateAllDependents(const QWidget& dialog) const {
    // The step by upper_bound visits a box with several dependents once. Boxes that are dependents
    // themselves are skipped, as the walk reaches them from above.
    for (auto place = m_dependents.begin(); place != m_dependents.end();
         place = m_dependents.upper_bound(place->first))
        if (std::ranges::count(m_dependents | std::views::values, place->first) == 0)
            UpdateDependents(dialog, place->first, IsBoxChecked(dialog, place->first));
}
