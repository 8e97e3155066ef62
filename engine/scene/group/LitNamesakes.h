#pragma once

#include <QString>

#include <map>
#include <optional>
#include <unordered_map>
#include <vector>

class CLitAssyNode;
class CLitModifiable;

/// Older documents have siblings of one identifier. All but the first get a number while the tree
/// is read, but what follows in the document names them all like the first one.
class LitNamesakes {
public:
    /// Which object a list means that names this one: each time that it does so, the next of those
    /// that had the same identifier. The object itself when there are no more.
    CLitModifiable* GetNext(CLitModifiable* named);
    /// The object, and those behind it that had its identifier.
    std::vector<CLitModifiable*> List(CLitModifiable& first);

private:
    void FindNumbered(CLitAssyNode& node);

    std::map<const CLitModifiable*, std::size_t> m_named;
    // By the identifiers that they had; read when the first one is asked for.
    std::optional<std::unordered_map<QString, std::vector<CLitModifiable*>>> m_numbered;
};

/// How the number stands behind the name of a node.
QString LitAppendNumber(const QString& name, int number);
