#pragma once

#include "platform/Xml.h"

#include <QString>

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <vector>

class CLitAssyGroup;
class CLitAssyNode;
class CLitModifiable;

/// What a file says of the annotations in linked documents that it moves, for when these come in
/// another version. An annotation that has only gone along stands where the new version has it,
/// and a new one comes along. All others stay as they were, as does what older files hold.
class LitTakenAlong {
public:
    /// Of the element that says where an annotation is: the places that only follow from the
    /// linked document's.
    static constexpr char PLACES[] = "TakenAlong";

    /// The annotations that have stayed behind, by identifier, and documents of which nobody knows.
    /// None in older files.
    using LeftBehind = std::optional<std::set<QString>>;
    /// The list of elements also has these.
    /// @{
    static LeftBehind GetLeftBehind(const platform::XmlElement& list);
    static void SetLeftBehind(const platform::XmlElement& list, const LeftBehind& idents);
    /// @}
    /// Adds what the former file said of the documents below `root` that are missing now.
    static void AddMissing(std::set<QString>& idents, const LeftBehind& former,
                           CLitAssyGroup& root);

    /// `find` lists the objects that an identifier in the file means.
    void ReadLeftBehind(const platform::XmlElement& list,
                        const std::function<std::vector<CLitModifiable*>(const QString&)>& find);
    void ReadPlaces(const platform::XmlElement& element, const CLitModifiable& annotation);
    /// The annotation gets this place from the linked document. It may have one from the file.
    bool Follows(const CLitAssyNode& annotation, std::int32_t id, bool hasPlace) const;

private:
    bool IsLeftBehind(const CLitAssyNode& annotation) const;

    std::map<const CLitModifiable*, std::set<std::int32_t>> m_places;
    /// With such documents. None: nobody knows what is new.
    std::optional<std::set<const CLitModifiable*>> m_leftBehind;
};
