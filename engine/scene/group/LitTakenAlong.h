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
class CLitModifiable;

/// What a file says of the annotations in linked documents that it moves, for when these come in
/// another version. An annotation that has only gone along stands where the new version has it,
/// and a new one comes along. All others stay as they were, as does what older files hold.
class LitTakenAlong {
public:
    /// Of the element that says where an annotation is: the places that only follow from the
    /// linked document's.
    static constexpr char PLACES[] = "TakenAlong";

    /// The list of elements also names the annotations that have stayed behind.
    static void WriteLeftBehind(const platform::XmlElement& list, const std::set<QString>& idents,
                                CLitAssyGroup& root);

    /// `find` lists the objects that an identifier in the file means.
    void ReadLeftBehind(const platform::XmlElement& list,
                        const std::function<std::vector<CLitModifiable*>(const QString&)>& find);
    void ReadPlaces(const platform::XmlElement& element, const CLitModifiable& annotation);
    /// The annotation gets this place from the linked document. It may have one from the file.
    bool Follows(const CLitModifiable& annotation, std::int32_t id, bool hasPlace) const;

private:
    std::map<const CLitModifiable*, std::set<std::int32_t>> m_places;
    /// None: nobody knows what is new.
    std::optional<std::set<const CLitModifiable*>> m_leftBehind;
};
