/*
 * Leads repeated mentions of one identifier to the nodes that were given numbers behind it. The
 * first request for a node in a tree collects all nodes below its root and sorts the numbered ones
 * by the identifier without numbers. Later requests use that map, so nodes that are added or
 * renamed afterwards aren't found. A count for each object says which of its list comes next.
 */
#include "engine/scene/group/LitNamesakes.h"

#include "engine/scene/tree/LitAssyRoot.h"

#include <algorithm>
#include <unordered_set>

namespace {

constexpr QChar NUMBER_MARK = u'~';

/// Without the numbers; empty when there are none.
QString GetFormerIdent(const QString& identifier) {
    // Each part between dots is looked at by itself: "a~2.b~3" becomes "a.b", while "~2", "a~" and
    // "a~x" have no number to remove and stay.
    if (!identifier.contains(NUMBER_MARK)) return {};
    QStringList names = identifier.split(u'.');
    bool isNumbered = false;
    for (QString& name : names) {
        const qsizetype mark = name.lastIndexOf(NUMBER_MARK);
        if (mark <= 0 || mark + 1 == name.size() ||
            !std::all_of(name.begin() + mark + 1, name.end(),
                         [](QChar sign) { return sign >= u'0' && sign <= u'9'; }))
            continue;
        name.truncate(mark);
        isNumbered = true;
    }
    return isNumbered ? names.join(u'.') : QString();
}

} // namespace

QString LitAppendNumber(const QString& name, int number) {
    return name + NUMBER_MARK + QString::number(number);
}

CLitModifiable* LitNamesakes::GetNext(CLitModifiable* named) {
    if (!named) return nullptr;
    // The count before this call is the index: the first mention gives the object itself, the
    // second all[1], and those past the end give the object again.
    const std::size_t before = m_named[named]++;
    if (before == 0) return named;
    const std::vector<CLitModifiable*> all = List(*named);
    return before < all.size() ? all[before] : named;
}

std::vector<CLitModifiable*> LitNamesakes::List(CLitModifiable& first) {
    std::vector<CLitModifiable*> list{&first};
    auto* const node = dynamic_cast<CLitAssyNode*>(&first);
    if (!node || !node->GetParent()) return list;
    if (!m_numbered) FindNumbered(*node);
    const auto others = m_numbered->find(first.GetIdent());
    if (others != m_numbered->end())
        list.insert(list.end(), others->second.begin(), others->second.end());
    return list;
}

void LitNamesakes::FindNumbered(CLitAssyNode& node) {
    m_numbered.emplace();
    CLitAssyRoot* const root = node.GetAssyRoot();
    if (!root) return;
    std::vector<CLitAssyNode*> nodes;
    root->CollectNodes(nodes);
    for (CLitAssyNode* const other : nodes)
        if (const QString former = GetFormerIdent(other->GetIdent()); !former.isEmpty())
            (*m_numbered)[former].push_back(other);
    // When their groups had one identifier, all of them may have got numbers.
    std::unordered_set<QString> present;
    for (const CLitAssyNode* const other : nodes)
        if (const QString ident = other->GetIdent(); m_numbered->contains(ident))
            present.insert(ident);
    // Where only "a~1" and "a~2" exist, "a~1" stands in for the first one, and its list is "a~2".
    // These lists are gathered apart, as inserting into the map during the loop could invalidate
    // its iterators.
    std::unordered_map<QString, std::vector<CLitModifiable*>> others;
    for (auto& [former, list] : *m_numbered) {
        if (present.contains(former)) continue;
        const QString first = list.front()->GetIdent();
        list.erase(list.begin());
        others[first] = std::move(list);
    }
    m_numbered->merge(others);
}
