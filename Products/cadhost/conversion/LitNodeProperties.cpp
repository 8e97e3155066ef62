/*
 * Sets values on nodes of the assembly tree and registers each one's property by its ID, so that
 * the document stores the value along with the node.
 */
#include "Products/cadhost/conversion/LitNodeProperties.h"

#include "engine/geometry/LitNewId.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "Fennix/property/LitPropIDServer.h"

void StoreProperty(CLitModifiable& object, QStringView name) {
    object.AddNeutralProperty(CLitPropIDServer::Instance().GetID(name));
}

void NameNode(CLitKAssyGroup& node, const QString& name) {
    node.SetName(NewIdString());
    node.SetDisplayName(name);
    StoreProperty(node, u"Actor.Name");
}

void SetTreeOrder(CLitKAssyGroup& node, std::uint32_t order) {
    node.StoreTreeOrder(order);
    StoreProperty(node, u"Assy.TreeOrder");
}

QString CutInstanceNumber(const QString& name) {
    // The last dash decides: "A-B-2" gives "A-B", and a name without a dash comes back whole.
    const qsizetype dash = name.lastIndexOf(u'-');
    return dash < 0 ? name : name.left(dash);
}
