#pragma once

#include "Fennix/object/LitRef.h"
#include "Fennix/property/LitProperty.h"

#include <set>
#include <vector>

class CLitKObjGlobalServer;
class CLitPropertySet;
class CLitVornic;
namespace platform {
class XmlElement;
}

/// A property of every kind that the objects of documents have: for filters that offer them, and
/// for values of objects that aren't there.
class CLitPropertyCatalogue {
public:
    static CLitPropertyCatalogue& GetInstance();

    /// From one object of each class that the server has factories for. Only the first call counts.
    void Fill(const CLitKObjGlobalServer& server);

    /// Null for a name that no object has a property of.
    LitRef<CLitProperty> CreateProperty(QStringView name) const;
    /// Adds all that the set lacks, with `clone` as copies under new names.
    void CopyTo(CLitPropertySet* set, bool clone) const;

private:
    // In the order of their ids.
    std::vector<LitRef<CLitProperty>> m_properties;
};

/// For values of objects that aren't there, anywhere below the element: the files that a document
/// takes along for them, and their names in the document that is being written.
/// @{
void LitCollectFilesAlong(const platform::XmlElement& element, std::set<QString>& files);
void LitNameFilesAlong(const platform::XmlElement& element);
/// @}

/// Adds the properties of meshes, points, curves and paths, as far as the document knows these.
void FillActorPropertyCatalogue(CLitPropertySet* set, CLitVornic* core);
