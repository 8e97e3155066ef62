#pragma once

#include <QHash>
#include <QString>

#include <cstdint>
#include <functional>
#include <map>
#include <vector>

class CLitKAssyGroup;

/// Whether the dotted identifier holds these names in a row, each of them whole. It always holds
/// the empty text.
bool LitHoldsNames(QStringView identifier, QStringView names);

/// A stack of ever narrower sets of assembly groups; the top one is what the scenario file being
/// read can apply to. Groups are found by the ends of their identifiers, in the order given.
class LitNameScopes {
public:
    using Names = std::map<QString, QString, std::less<>>;

    /// The bottom scope. Of uppermost nodes that scenario files know by other names, these are
    /// given.
    explicit LitNameScopes(std::vector<CLitKAssyGroup*> groups, Names namesInFiles = {})
        : m_groups(std::move(groups)), m_namesInFiles(std::move(namesInFiles)) {}

    /// Narrows the scope to the groups whose identifiers hold the path; if there are none, the path
    /// without its leading names; if there are still none, it stays as wide. It is empty instead
    /// when the groups are awaited: others like them aren't meant.
    void PushScope(const QString& path, bool isAwaited);
    void PopScope();

    /// Whether the group is one of those given.
    bool Holds(const CLitKAssyGroup& group) const;
    /// The groups of the top scope whose identifiers end with these names. `force` drops leading
    /// names until there are some.
    std::vector<CLitKAssyGroup*> Match(QStringView names, bool force);
    /// The group of the top scope with this identifier; null when there is none.
    CLitKAssyGroup* Find(QStringView identifier);

private:
    /// Places in m_groups, ascending.
    using Places = std::vector<std::int32_t>;

    void BuildIndex();
    /// Those of the top scope that pass the test, which only groups with all these names in their
    /// identifiers do.
    template <class Test>
    Places Select(QStringView names, Test test) const;

    const std::vector<CLitKAssyGroup*> m_groups;
    const Names m_namesInFiles;
    // The rest is built on first use: a scenario without children needs none of it.
    std::vector<QString> m_identifiers;
    // The groups that have a name anywhere in their identifier; the keys point into m_identifiers.
    QHash<QStringView, Places> m_byName;
    std::vector<Places> m_stack;
};
