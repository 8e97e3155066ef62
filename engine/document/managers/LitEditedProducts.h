#pragma once

#include "engine/scene/tree/LitAssyGroup.h"

#include <QMap>
#include <QSet>
#include <QStringList>

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <vector>

class CLitIOManager;
class CLitKAssyGroup;
class CLitLoadContext;
namespace platform {
class XmlDocument;
class XmlElement;
} // namespace platform

/// Groups that stand for other documents are stored by reference. What objects in them have at rest
/// otherwise than those documents is stored beside the reference, and holds for whatever the other
/// document has become meanwhile. Objects are known by the names on the way from the group to them.
class LitEditedProducts {
public:
    LitEditedProducts();
    ~LitEditedProducts();

    /// Before the object changes: how it rests now is what the documents say in which it lies,
    /// unless that is known already. What it will get as a value at rest for these ids is what it
    /// has there now.
    void KeepFormer(CLitAssyNode& object, const std::vector<std::int32_t>& ids = {});
    /// Something in the group rests otherwise than its document says.
    bool HasChanges(const CLitAssyGroup& group) const;
    /// The group came with another document, which says whether it is hidden.
    bool HasVisibilityOfProduct(CLitAssyGroup& group) const;
    /// Those that the changed values name.
    void CollectFileReferences(std::set<QString>& files) const;
    /// The copy differs from the document as the source does.
    void Copy(const CLitAssyGroup& source, CLitAssyGroup& copy);

    /// In the element of a group that stands for another document, this one has a "CLitModifiable"
    /// element an object, with an element a property.
    static constexpr char LIST[] = "ListChanged";
    void WriteXml(const CLitAssyGroup& group, const platform::XmlElement& element) const;
    /// Changes nothing before the group's document has been read.
    void ReadXml(CLitAssyGroup& group, const platform::XmlElement& element,
                 const CLitLoadContext& context);
    /// That has happened. What it doesn't hold may be in its next version.
    void ApplyTo(CLitAssyGroup& loaded);

    /// Beside them: what tells the nodes of a file apart that has no identifiers, such as one of
    /// geometry.
    static constexpr char NODES[] = "ListNodes";
    /// The content, which comes from such a file and isn't in the group yet, gets the identifiers
    /// that it had in the version before.
    void NameContent(CLitAssyGroup& group, CLitKAssyGroup& content);

    /// Packages hold products whole, and loose files those that can't be found. For each of these
    /// they say in this section where it lay, seen from the document, and what is otherwise there,
    /// so that loose files can refer to it again.
    /// @{
    void WriteCopies(const platform::XmlElement& section, CLitAssyGroup& root, bool embeds) const;
    void ReadCopies(const platform::XmlElement& section);
    /// The group's product can't be found, so that the files which are written now hold a copy.
    /// Null ends that.
    void SetLost(CLitAssyGroup& group, const CLitIOManager* io);
    /// By which a product is known when it is there again.
    void SetFileIdent(const QString& file, const QString& ident) { m_fileIdents[file] = ident; }
    /// Once the document of that section has been read; from a package, if one is named.
    void FindCopies(CLitAssyGroup& root, const QString& package);
    /// Whether its content isn't that of the product any more. Then it counts as no copy.
    void SetCopyChanged(CLitAssyGroup& group, bool on);
    /// Where the product of such a group lies, seen from a document at that place; empty for all
    /// other groups.
    QString GetProductOfChangedCopy(const CLitAssyGroup& group, const QString& document) const;
    /// The group stands for another document, or has a copy that may be linked to it again.
    bool IsProduct(const CLitAssyGroup& group) const {
        return !group.GetInstanceOfPath().isEmpty() || IsCopy(group);
    }
    /// Views and the like of that name came with copies.
    bool IsNameOfCopy(const QString& name) const { return m_namesOfCopies.contains(name); }
    /// Or with this group.
    bool HasBrought(const CLitAssyGroup& group, const QString& name) const;
    /// The copies whose products are there, with their paths, for a document at that place.
    std::map<CLitAssyGroup*, QString> FindProducts(const QString& document,
                                                   const CLitIOManager& io) const;
    /// The groups stand for these products from now on.
    void LinkCopies(const QString& document, const CLitIOManager& io);
    /// @}

    /// The user hasn't been told of this group yet, and is now.
    bool IsNews(CLitAssyGroup& group);

private:
    struct Resting;
    struct CopiedProduct;
    struct Product;

    /// Which the group has in the document that it comes with; empty if that isn't known.
    QString GetFormerName(const CLitAssyGroup& group) const;
    Product* Find(const CLitAssyGroup& group) const;
    bool IsCopy(const CLitAssyGroup& group) const;
    /// With the present content of the group.
    CopiedProduct MakeCopy(CLitAssyGroup& group, const CLitIOManager& io) const;
    Product& Need(CLitAssyGroup& group);
    /// For the groups from the object up to the last one.
    void KeepFormer(CLitAssyNode& object, const std::vector<std::int32_t>& ids,
                    const CLitAssyGroup* last);
    void Change(CLitAssyNode& object, const platform::XmlElement& element, CLitAssyGroup& group,
                CLitLoadContext& context);
    /// What differs from these properties, which all instances of a component had in common, came
    /// with the next version of the loaded document.
    void CompleteNewParts(const std::map<const CLitAssyNode*, QStringList>& common,
                          const CLitAssyGroup& loaded, CLitAssyGroup& group);

    /// What the section says, until the groups are there.
    std::unique_ptr<platform::XmlDocument> m_readCopies;
    QSet<QString> m_namesOfCopies;
    /// Of the products that were read.
    QMap<QString, QString> m_fileIdents;
    /// By plain pointers: nobody may count a group that is still being made.
    std::map<const CLitAssyGroup*, std::unique_ptr<Product>> m_products;
};
