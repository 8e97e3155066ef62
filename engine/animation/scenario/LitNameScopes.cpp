/*
 * Finds groups by dotted names within nested scopes, each an ascending list of places in one
 * shared index. The first search or PushScope builds that index, with a bottom scope of all
 * groups. Select tests only the groups that have the rarest name asked for, and keeps those in the
 * top scope. PushScope stacks such a result, and Find and Match search within it until PopScope.
 */
#include "engine/animation/scenario/LitNameScopes.h"

#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/storage/readers/LitLoadContext.h"

#include <algorithm>
#include <cassert>
#include <numeric>

namespace {

bool EndsWithNames(QStringView identifier, QStringView names) {
    const qsizetype before = identifier.size() - names.size();
    // If the names are longer than the identifier, endsWith fails before the negative index is
    // used. "a.bc" doesn't end with the name "c", as no point comes before it.
    return identifier.endsWith(names) && (before == 0 || identifier[before - 1] == u'.');
}

/// Empty after the last name.
QStringView WithoutFirstName(QStringView names) {
    const qsizetype point = names.indexOf(u'.');
    return point < 0 ? QStringView() : names.mid(point + 1);
}

} // namespace

bool LitHoldsNames(QStringView identifier, QStringView names) {
    // Leading names are cut off until the rest is no longer than the names. "a.b.c" holds "b" once
    // "a" is gone, while "a.bc" doesn't.
    for (; identifier.size() > names.size(); identifier = WithoutFirstName(identifier))
        if (identifier[names.size()] == u'.' && identifier.startsWith(names)) return true;
    return names.isEmpty() || identifier == names;
}

void LitNameScopes::BuildIndex() {
    // The bottom scope is there even without groups, so a stack that isn't empty means that the
    // index is built.
    if (!m_stack.empty()) return;
    Places& all = m_stack.emplace_back(m_groups.size());
    std::iota(all.begin(), all.end(), 0);
    m_identifiers.reserve(m_groups.size());
    for (const std::int32_t place : all) {
        const QString& identifier = m_identifiers.emplace_back(
            LitRenameTopNode(m_groups[place]->GetIdent(), m_namesInFiles));
        // Places come in ascending order, so a look at the last one is enough to enter "a.b.a"
        // once under "a".
        for (const QStringView name : QStringView(identifier).tokenize(u'.'))
            if (Places& places = m_byName[name]; places.empty() || places.back() != place)
                places.push_back(place);
    }
}

template <class Test>
LitNameScopes::Places LitNameScopes::Select(QStringView names, Test test) const {
    const Places& scope = m_stack.back();
    const Places* fewest = &scope;
    for (const QStringView name : names.tokenize(u'.')) {
        const auto known = m_byName.constFind(name);
        if (known == m_byName.cend()) return {};
        if (known->size() < fewest->size()) fewest = &*known;
    }
    Places selected;
    // The binary search needs an ascending scope. The result is ascending too, so it can become
    // the next scope.
    for (const std::int32_t place : *fewest)
        if (test(m_identifiers[place], names) && std::ranges::binary_search(scope, place))
            selected.push_back(place);
    return selected;
}

void LitNameScopes::PushScope(const QString& path, bool isAwaited) {
    BuildIndex();
    Places scope;
    // "a.b.c" is tried whole, then as "b.c" and "c"; an awaited path is tried only whole.
    for (QStringView names = path; scope.empty() && !names.isEmpty();
         names = isAwaited ? QStringView() : WithoutFirstName(names))
        scope = Select(names, &LitHoldsNames);
    if (scope.empty() && !isAwaited) scope = m_stack.back();
    // A scope is pushed also when it is empty or no narrower, so that each call can be matched by
    // one PopScope.
    m_stack.push_back(std::move(scope));
}

void LitNameScopes::PopScope() {
    assert(m_stack.size() > 1 && "the bottom scope stays");
    m_stack.pop_back();
}

bool LitNameScopes::Holds(const CLitKAssyGroup& group) const {
    return std::ranges::find(m_groups, &group) != m_groups.end();
}

CLitKAssyGroup* LitNameScopes::Find(QStringView identifier) {
    BuildIndex();
    const Places found = Select(identifier, std::equal_to<QStringView>());
    // Of several groups with the same identifier, the first one given is taken.
    return found.empty() ? nullptr : m_groups[found.front()];
}

std::vector<CLitKAssyGroup*> LitNameScopes::Match(QStringView names, bool force) {
    BuildIndex();
    std::vector<CLitKAssyGroup*> groups;
    for (; groups.empty() && !names.isEmpty();
         names = force ? WithoutFirstName(names) : QStringView())
        for (const std::int32_t place : Select(names, &EndsWithNames))
            groups.push_back(m_groups[place]);
    return groups;
}
