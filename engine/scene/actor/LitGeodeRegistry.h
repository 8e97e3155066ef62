#pragma once

#include "Fennix/object/LitRef.h"
#include "sgl/base/sglRef.h"
#include "sgl/nodes/sglGeode.h"

#include <QString>

#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <unordered_map>

class CLitAssyGroup;

/// The document's geometry by identifier and source file. Several geodes may share an identifier,
/// each with its own owner; they are chained, so that each comes and goes at a constant cost.
class LitGeodeRegistry {
public:
    bool Register(sglGeode* geode, const QString& sourceFile);
    bool Unregister(const sglGeode* geode);
    std::optional<QString> FindFile(const sglGeode* geode) const;
    void Rename(sglGeode* geode, const std::string& identifier);
    bool Contains(const std::string& identifier) const;
    void Purge();

    /// Calls the function for the geodes of the identifier, in the order in which they came, until
    /// it answers true. Without a file for those of all files.
    void Visit(const std::string& identifier, const QString* sourceFile,
               const std::function<bool(sglGeode&)>& function) const;
    /// The same for the objects that hold them.
    void VisitUsers(const std::string& identifier, const QString* sourceFile,
                    const std::function<bool(const LitRef<CLitAssyGroup>&)>& function) const;
    /// The same for the identifier and file of a geode. One that isn't registered is looked up by
    /// its identifier alone.
    void VisitUsers(const sglGeode& geode,
                    const std::function<bool(const LitRef<CLitAssyGroup>&)>& function) const;

    /// Guards the registries and the owners of all geodes: the outline worker reads them.
    static inline std::mutex s_mutex;

private:
    struct Record {
        sglRef<sglGeode> m_geode;
        std::string m_identifier;
        QString m_sourceFile;
        Record* m_pPrevious = nullptr;
        Record* m_pNext = nullptr;
    };
    struct Chain {
        Record* m_pFirst = nullptr;
        Record* m_pLast = nullptr;
    };

    void Link(Record& record, const std::string& identifier);
    void Unlink(Record& record);
    template <class Function>
    void Walk(const std::string& identifier, const QString* sourceFile,
              const Function& function) const;

    std::unordered_map<const sglGeode*, Record> m_records;
    std::unordered_map<std::string, Chain> m_chains;
};
