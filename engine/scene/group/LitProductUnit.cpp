/*
 * Keeps real sizes and speeds when documents with other units or frame rates are put into each
 * other. Groups remember a unit of length, the numbers of their product and a frame scale as
 * neutral values, and the questions are answered by walking up through the parents. Units are
 * taken from the nearest group that has one, number scales from the innermost linked product, and
 * frame scales are multiplied all the way up. The conversion class then applies the factors
 * between two documents to single properties.
 */
#include "engine/scene/group/LitProductUnit.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/group/LitLinkedDocuments.h"
#include "engine/viewport/LitViewLinkNames.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"

#include <QLocale>

#include <cmath>
#include <utility>

/// Of two factors between units, which are rounded.
static constexpr double SAME = 1e-9;

static std::int32_t GetLengthUnitId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Assy.LengthUnit");
    return s_nId;
}

static std::int32_t GetLocationId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Actor.Location");
    return s_nId;
}

/// Documents used to store them with few digits.
static bool IsSameUnit(double a, double b) { return std::abs(a / b - 1) < 0.05; }

static double GetDocumentUnit(const CLitAssyNode& top) {
    const auto* const group = dynamic_cast<const CLitKAssyGroup*>(&top);
    const CLitVornic* const core = group ? group->GetVornic() : nullptr;
    // Without a document core, lengths count as metres.
    return core ? core->GetUnitManager()->GetLengthUnit().GetFactorToSI() : 1;
}

/// What a group above remembers, or null, and the uppermost node.
static std::pair<const CLitPropNumerical<double>*, const CLitAssyNode*>
FindLengthUnit(const CLitAssyNode& parent) {
    const CLitAssyNode* top = &parent;
    // The parent itself is asked first. If a unit is found, the node that has it is returned with
    // it; otherwise top ends as the last node before null.
    for (const CLitAssyNode* node = top; node; node = node->GetParent()) {
        const auto* const unit = dynamic_cast<const CLitPropNumerical<double>*>(
            node->GetNeutralProperty(GetLengthUnitId()));
        if (unit && unit->GetValue() > 0) return {unit, node};
        top = node;
    }
    return {nullptr, top};
}

double LitGetLengthUnit(const CLitAssyNode& parent) {
    const auto [unit, node] = FindLengthUnit(parent);
    return unit ? unit->GetValue() : GetDocumentUnit(*node);
}

double LitGetUnitScale(const CLitAssyNode& parent) {
    const auto [unit, node] = FindLengthUnit(parent);
    // Where no group remembers a unit, the children are measured in the document's own, so the
    // scale is 1. A remembered 0.001 in a document of metres gives 0.001.
    const double document = unit ? GetDocumentUnit(*node) : 0;
    return document > 0 ? unit->GetValue() / document : 1;
}

static void KeepLengthUnit(CLitKAssyGroup& group, double metres) {
    const auto unit = LitMake<CLitPropNumerical<double>>(GetLengthUnitId());
    unit->SetValue(metres);
    group.SetNeutralValue(unit.get());
}

static void SetScale(CLitKAssyGroup& group, double scale) {
    sglMatrixf matrix;
    matrix[0] = matrix[5] = matrix[10] = float(scale);
    CLitFrame frame;
    frame.SetMatrix(matrix);
    CLitLocation location;
    location.SetFrame(frame, false);
    const auto place = LitMake<CLitPropLocation>(GetLocationId());
    place->SetValue(location);
    // The value at rest has to be there before the reset, which takes the group back to it.
    group.SetNeutralValue(place.get());
    group.ResetToNeutral(place->GetID());
}

void LitSetLengthUnit(CLitKAssyGroup& group, double metres) {
    // The group must already be below its parent: without one the scale is 1 and nothing is kept.
    // A product in millimetres that comes into a group measured in metres gets 0.001 / 1 = 0.001.
    const double scale =
        metres / (group.GetParent() ? LitGetLengthUnit(*group.GetParent()) : metres);
    // With the same unit nothing needs storing, as a search from below finds the one further up. A
    // parent's unit of 0 gives no finite scale and is turned away here, too.
    if (!std::isfinite(scale) || std::abs(scale - 1) < SAME) return;
    SetScale(group, scale);
    KeepLengthUnit(group, metres);
}

/// What the document knows of a linked product, as a value at rest of its group.
namespace {

struct ProductNumbers {
    /// In metres, of lengths as the document has them; 0 when nobody knows.
    double m_dUnit = 0;
    /// The diagonal of the largest part in that unit; 0, too.
    double m_dLargest = 0;
    /// Of lengths in the file.
    double m_dScale = 1;
};

std::int32_t GetNumbersId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Assy.Numbers");
    return s_nId;
}

ProductNumbers GetNumbers(const CLitAssyNode& group) {
    const auto* const noted =
        dynamic_cast<const CLitPropString*>(group.GetNeutralProperty(GetNumbersId()));
    const QStringList values = noted ? noted->GetValue().split(u' ') : QStringList();
    // Anything but three numbers between single spaces counts as unknown: unit 0, largest 0, scale
    // 1.
    if (values.size() != 3) return {};
    const ProductNumbers numbers{values[0].toDouble(), values[1].toDouble(), values[2].toDouble()};
    // Text that is no number reads as 0 and fails for the unit or the scale. One test of the
    // product finds an infinite value among the three.
    const bool isUsable = numbers.m_dUnit > 0 && numbers.m_dLargest >= 0 && numbers.m_dScale > 0 &&
                          std::isfinite(numbers.m_dUnit * numbers.m_dLargest * numbers.m_dScale);
    return isUsable ? numbers : ProductNumbers();
}

void SetNumbers(CLitKAssyGroup& group, const ProductNumbers& numbers) {
    const auto getText = [](double value) {
        // The shortest text that reads back as the same double, so that a stored scale can be
        // compared exactly later.
        return QString::number(value, 'g', QLocale::FloatingPointShortest);
    };
    const auto value = LitMake<CLitPropString>(GetNumbersId());
    value->SetValue(getText(numbers.m_dUnit) + u' ' + getText(numbers.m_dLargest) + u' ' +
                    getText(numbers.m_dScale));
    group.SetNeutralValue(value.get());
}

/// Older documents only say in which unit the product came, if that was another one than theirs.
/// Where the user has made up for the next version's unit, the numbers are that one's.
double FindFormerUnit(const CLitKAssyGroup& group, double metres) {
    const auto* const unit =
        dynamic_cast<const CLitPropNumerical<double>*>(group.GetNeutralProperty(GetLengthUnitId()));
    // How many metres one unit of the group is at rest, with all scales above it. If that already
    // fits the new unit, the place has been adapted and the remembered unit no longer counts: with
    // 0.001 remembered and 0.0254 coming, a size of 0.001 gives 0.001, but one of 0.0254 gives
    // 0.0254.
    const double size =
        double(group.GetWorldFrameAtRest().GetXAxis().length()) * GetDocumentUnit(group);
    return unit && unit->GetValue() > 0 && !IsSameUnit(size, metres) ? unit->GetValue() : metres;
}

} // namespace

void LitFollowNumbers(CLitKAssyGroup& group, double metres, double largest) {
    const ProductNumbers known = GetNumbers(group);
    const double unit = known.m_dUnit > 0 ? known.m_dUnit : FindFormerUnit(group, metres);
    // With 0.001 and a largest part of 500 known, a version in 0.0254 has the scale 25.4. If its
    // largest part is 19.685, growth * scale is about 1, so it is converted and keeps unit 0.001
    // with scale 25.4. If it is still 500, growth is 1, and the new unit is taken over with scale
    // 1.
    const double scale = metres / unit;
    // With a size missing, 1 / scale makes growth * scale equal 1, so that a different unit always
    // leads to a conversion.
    const double growth =
        largest > 0 && known.m_dLargest > 0 ? largest / known.m_dLargest : 1 / scale;
    // Logarithms weigh growing and shrinking by the same factor alike; the explanation that leaves
    // the part nearer to its former size wins.
    const bool isConverted = !IsSameUnit(metres, unit) &&
                             std::abs(std::log(growth * scale)) < std::abs(std::log(growth));
    const ProductNumbers present = isConverted ? ProductNumbers{unit, largest * scale, scale}
                                               : ProductNumbers{metres, largest, 1};
    // What another document says of its products is changed here only where it has to be.
    if (present.m_dScale != known.m_dScale || !LitIsInLinkedDocument(group))
        SetNumbers(group, present);
}

/// The innermost linked product around the node, which may stand for it itself.
static const CLitAssyNode* FindProduct(const CLitAssyNode* node) {
    const auto isProduct = [](const CLitAssyNode& above) {
        const auto* const group = dynamic_cast<const CLitAssyGroup*>(&above);
        return group && !group->GetInstanceOfPath().isEmpty();
    };
    // Starts with the node itself and gives null when no product is around it, or when it was
    // given null.
    while (node && !isProduct(*node))
        node = node->GetParent();
    return node;
}

void LitKeepOwnNumbers(CLitKAssyGroup& group, double scale) {
    if (scale == 1 || !group.GetParent() || group.HasNeutralProperty(GetLengthUnitId())) return;
    // The parent's children are in converted numbers, so its unit times the scale is that of the
    // file: 0.001 * 25.4 = 0.0254. The group is then scaled by 25.4 unless it has a place of its
    // own.
    KeepLengthUnit(group, LitGetLengthUnit(*group.GetParent()) * scale);
    if (!group.HasNeutralProperty(GetLocationId())) SetScale(group, scale);
}

double LitGetNumberScale(const CLitAssyNode& node) {
    const CLitAssyNode* const product = FindProduct(&node);
    return product ? GetNumbers(*product).m_dScale : 1;
}

sglMatrixf LitGetContentPlace(const CLitKAssyGroup& group) {
    sglMatrixf matrix;
    matrix[0] = matrix[5] = matrix[10] = float(LitGetNumberScale(group));
    // The scale stands on the right, so it is applied to the file's coordinates before the group's
    // place.
    return group.GetWorldFrameAtRest().GetMatrix() * matrix;
}

static std::int32_t GetFrameScaleId() {
    static const std::int32_t s_nId = CLitPropIDServer::Instance().GetID(u"Assy.FrameScale");
    return s_nId;
}

static double GetOwnFrameScale(const CLitAssyNode& node) {
    const auto* const own =
        dynamic_cast<const CLitPropNumerical<double>*>(node.GetNeutralProperty(GetFrameScaleId()));
    // A missing scale, or one that isn't positive, changes nothing in the products formed from it.
    return own && own->GetValue() > 0 ? own->GetValue() : 1;
}

double LitGetFrameScale(const CLitAssyNode& group) {
    double scale = 1;
    // The group's own scale is included: 2 on it and 0.5 above it give 1.
    for (const CLitAssyNode* node = &group; node; node = node->GetParent())
        scale *= GetOwnFrameScale(*node);
    return scale;
}

static void KeepFrameScale(CLitKAssyGroup& group, double scale) {
    const auto value = LitMake<CLitPropNumerical<double>>(GetFrameScaleId());
    value->SetValue(scale);
    group.SetNeutralValue(value.get());
}

void LitSetFrameScale(CLitKAssyGroup& group, double scale) {
    // A scale this close to 1 needn't be stored, since a missing one reads as 1.
    if (std::isfinite(scale) && std::abs(scale - 1) >= SAME) KeepFrameScale(group, scale);
}

static void ScaleLinkedAnimation(CLitKAssyGroup& group, double factor) {
    // Those below are measured by it.
    if (group.GetInstanceOfPath().isEmpty())
        LitScaleLinkedAnimations(group, factor);
    else
        KeepFrameScale(group, GetOwnFrameScale(group) * factor);
}

// Goes down through ordinary groups and stops at the first linked one on each way. With 2 above 3,
// a factor of 2 makes that 4 above 3: the inner total goes from 6 to 12, once and not twice.
void LitScaleLinkedAnimations(const CLitAssyGroup& top, double factor) {
    for (CLitAssyNode& child : top.GetChildren())
        if (CLitKAssyGroup* const group = child.AsKGroup()) ScaleLinkedAnimation(*group, factor);
}

void LitKeepAnimationSpeed(CLitKAssyGroup& group, double formerScale) {
    // The group must have its new parent by now. One with scale 3 that leaves a total of 2 for one
    // of 0.5 gets the factor 4, and 0.5 * 12 is 6 as before.
    const double factor = formerScale / LitGetFrameScale(*group.GetParent());
    if (std::abs(factor - 1) >= SAME) ScaleLinkedAnimation(group, factor);
}

LitQuantityConversion::LitQuantityConversion(const CLitUnitManagerPropSet& from,
                                             const CLitUnitManagerPropSet& to)
    : m_dLength(from.GetLengthUnit().GetFactorToSI() / to.GetLengthUnit().GetFactorToSI()),
      m_dArea(from.GetAreaUnit().GetFactorToSI() / to.GetAreaUnit().GetFactorToSI()),
      m_dVolume(from.GetVolumeUnit().GetFactorToSI() / to.GetVolumeUnit().GetFactorToSI()) {}

static int CountProducts(const CLitAssyNode* node) {
    int count = 0;
    while ((node = FindProduct(node))) {
        ++count;
        // Goes on above the product just counted; from the product itself the search would find it
        // again without end.
        node = node->GetParent();
    }
    return count;
}

double LitQuantityConversion::GetNumberScale(const CLitAssyNode* group) const {
    // A group in a product further inside has numbers of its own and gets 1. Null counts as depth
    // 0 and so gets the document's scale. The tree isn't walked when the scale is 1 anyway.
    return m_dNumber != 1 && CountProducts(group) > m_nDepth ? 1 : m_dNumber;
}

void LitQuantityConversion::SetProduct(const CLitAssyGroup& group) {
    m_dNumber = LitGetNumberScale(group);
    // The depth counts the products above as well, so the group must be in its place in the tree
    // before this.
    m_nDepth = CountProducts(&group);
}

void LitQuantityConversion::Convert(CLitProperty& value, double scale) const {
    if (m_dLength == 1 && m_dArea == 1 && m_dVolume == 1 && scale == 1) return;
    const auto convert = [&]<class Number>(CLitPropNumerical<Number>* number) {
        if (!number) return;
        const std::int32_t type = number->GetUnitType();
        // The scale counts once for each dimension. For stored values it comes divided by the
        // length factor, so a length is multiplied by the part's scale alone. From millimetres to
        // metres with areas in square centimetres, an area gets 0.0001 * 1000 * 1000 = 100.
        const double factor = type == CLitUnit::LIT_UNIT_LENGTH ? m_dLength * scale
                              : type == CLitUnit::LIT_UNIT_AREA ? m_dArea * scale * scale
                              : type == CLitUnit::LIT_UNIT_VOLUME
                                  ? m_dVolume * scale * scale * scale
                                  : 1;
        // A negative area or volume says that nobody knows it.
        const bool isKnown = type == CLitUnit::LIT_UNIT_LENGTH || number->GetValue() > 0;
        if (isKnown && std::abs(factor - 1) > SAME)
            number->SetValue(Number(double(number->GetValue()) * factor));
    };
    // Properties that hold neither a float nor a double stay as they are.
    convert(dynamic_cast<CLitPropNumerical<float>*>(&value));
    convert(dynamic_cast<CLitPropNumerical<double>*>(&value));
}

bool LitDocumentTerms::LeadToOwnView(CLitProperty* value) const {
    auto* const link = dynamic_cast<CLitProp<CLitLink>*>(value);
    const QString view = link ? LitGetLinkedView(link->GetValue().m_strValue) : QString();
    // Other properties and other links have a null name here and end as not found, like views
    // without an entry.
    const auto own = view.isNull() ? m_viewLinks.end() : m_viewLinks.find(view);
    if (own == m_viewLinks.end()) return false;
    // Changes the string in a copy of the link, which keeps its other members.
    CLitLink changed = link->GetValue();
    changed.m_strValue = own->second;
    link->SetValue(changed);
    return true;
}
