/*
 * Describes the current selection in extra read-only rows of a property set. AddInformationRows()
 * picks one of three cases: the source file when nothing or a single viewport is selected, the
 * details of a single object, or the count of several. The rows are made by AddInformation(),
 * which gives them their common group, label and order. Rows with a choice of names are filled
 * afterwards from texts with a name on each line, so the order of those lines has to match the
 * numeric values.
 */
#include "gui/panels/properties/LitInformationRows.h"

#include "engine/document/core/LitVornic.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitIOManager.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Texts.h"

#include <iterator>

namespace {

// AddInformation() sets this on each row, which keeps them together in a group of their own.
constexpr std::int32_t INFORMATION_CATEGORY = 99;

// The values are text ids, counted up from the first: INFO_KIND is 77917 and INFO_NODE_TYPE_NAMES
// is 77924. An entry put in the middle shifts the ids of those after it.
enum InformationText {
    INFO_CAD_SOURCE = 77910,
    INFO_SELECTION_COUNT,
    INFO_CLASS_NAME,
    INFO_GUID,
    INFO_NET_GUID,
    INFO_INSTANCE_OF,
    INFO_ABSOLUTE_INSTANCE_OF,
    INFO_KIND,
    INFO_NODE_TYPE,
    INFO_LOADED,
    INFO_GEOMETRY_ID,
    INFO_ISSUED_FROM,
    INFO_GEOMETRY_FILE,
    /// Lists: an item a line.
    INFO_KIND_NAMES,
    INFO_NODE_TYPE_NAMES
};

// Property can't be deduced from the value, so it is a string unless the caller names another
// type, and the value is converted to that type at the call.
template <class Property = CLitPropString>
Property& AddInformation(CLitPropertySet& target, QStringView key, InformationText label,
                         std::uint16_t order, const typename Property::ValueType& value) {
    const auto property = LitMake<Property>(key);
    property->SetValue(value);
    property->SetLabelId(label);
    property->SetGroup(INFORMATION_CATEGORY);
    property->SetOrder(order);
    property->SetMarks(LIT_PROP_READ_ONLY);
    target.SetProperty(property);
    // The local reference ends here, so callers that go on to add items or set multi-line rely on
    // the target holding the property.
    return *property;
}

void AddInformationItems(CLitPropEnum& property, InformationText names) {
    // Lines are numbered from 0, so "A\nB\nC" gives A the value 0 and C the value 2. An empty line
    // still takes a number.
    std::uint32_t value = 0;
    for (const QString& name : platform::text(names).split(u'\n'))
        property.AddItem(value++, name);
}

/// The first kind that the group is of, from 1; 0 for none.
std::uint32_t GetCollaborationKind(const CLitKAssyGroup& group) {
    // All tests run first, then the position of the first true one counts. A group that is both an
    // annotation and a callout gets 2, not 12. The 14 tests give results from 0 to 14, so
    // INFO_KIND_NAMES needs 15 lines, the first of them for no kind. A new test in the middle
    // would shift the names of the later ones.
    const bool kinds[] = {group.IsPolylineKind() || group.IsRedlineArrow() ||
                              group.IsRedlineCircle(),
                          group.IsAnnotationKind(),
                          group.IsCuttingPlane(),
                          group.IsCuttingLine(),
                          group.IsPanelKind(),
                          group.Is2dOverlay(),
                          group.Is2dArea(),
                          group.IsMeasurement(),
                          group.IsPath(),
                          group.IsCompositeIntersect(),
                          group.IsCoordinateSystem(),
                          group.IsCallout(),
                          group.IsPmi(),
                          group.IsLight()};
    for (std::uint32_t index = 0; index < std::size(kinds); ++index)
        if (kinds[index]) return index + 1;
    return 0;
}

void AddObjectInformation(const CLitModifiable& object, CLitPropertySet& target) {
    // These three rows exist for any object; those below depend on its class. The tests don't
    // exclude each other, so an object that passes several gets the rows of each. The place of a
    // row is given by its order number and not by the sequence of the calls: the geometry's ID is
    // added late but has order 6, before the two paths with 7 and 8.
    AddInformation(target, u"Modifiable.ClassName", INFO_CLASS_NAME, 1, object.GetClassName());
    AddInformation(target, u"Modifiable.Guid", INFO_GUID, 4, object.GetName());
    AddInformation(target, u"Modifiable.NetGuid", INFO_NET_GUID, 5, object.GetIdent());
    if (const auto* const group = dynamic_cast<const CLitAssyGroup*>(&object)) {
        AddInformation(target, u"AssyGroup.Path.InstanceOf", INFO_INSTANCE_OF, 7,
                       group->GetInstanceOfPath());
        AddInformation(target, u"AssyGroup.Path.AbsoluteInstanceOf", INFO_ABSOLUTE_INSTANCE_OF, 8,
                       group->GetAbsoluteInstanceOfPath());
    }
    if (const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&object)) {
        // The value is the position from GetCollaborationKind(), where 0 means none, and the items
        // are named to match.
        AddInformationItems(AddInformation<CLitPropEnum>(target, u"KAssyGroup.RTTI", INFO_KIND, 2,
                                                         GetCollaborationKind(*group)),
                            INFO_KIND_NAMES);
        // Here the number is the node type itself, so the lines of the text have to follow the
        // values of that enumeration from 0.
        AddInformationItems(AddInformation<CLitPropEnum>(target, u"KAssyGroup.NodeType",
                                                         INFO_NODE_TYPE, 2,
                                                         std::uint32_t(group->GetNodeType())),
                            INFO_NODE_TYPE_NAMES);
        // A plain yes or no, hence a bool property instead of the default string.
        AddInformation<CLitProp<bool>>(target, u"KAssyGroup.Loaded", INFO_LOADED, 11,
                                       group->IsInstanceLoaded());
    }
    // Rows about geometry exist for actors only.
    if (const auto* const actor = dynamic_cast<const CLitActor*>(&object)) {
        AddInformation(target, u"Actor.Geometry.ID", INFO_GEOMETRY_ID, 6, actor->GetGeometryId());
        AddInformation(target, u"Actor.Path.IssuedFrom", INFO_ISSUED_FROM, 9,
                       actor->GetIssuedFrom());
        AddInformation(target, u"Actor.Path.RefExtGeom", INFO_GEOMETRY_FILE, 10,
                       actor->GetSourceFile());
    }
}

} // namespace

void AddInformationRows(CLitVornic& core, CLitPropertySet& target) {
    const CLitSelection& selection = *core.GetSelectionManager()->GetSelection();
    // The empty selection has to be ruled out before an object is taken from the set below. A
    // single viewport counts as no object, so it shows the source file of the document too.
    if (selection.IsEmpty() || selection.GetSingleViewport())
        AddInformation(target, u"GeomFile.AssociatedFile", INFO_CAD_SOURCE, 0,
                       core.GetIOManager()->GetCADSourceFile())
            .SetMultiLine(true);
    else if (selection.GetCount() == 1)
        AddObjectInformation(**selection.GetObjects().begin(), target);
    else
        AddInformation<CLitPropNumerical<std::int32_t>>(target, u"Selection.Count",
                                                        INFO_SELECTION_COUNT, 1,
                                                        std::int32_t(selection.GetCount()));
}
