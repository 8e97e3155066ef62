/*
 * Expands the placeholders in a text, one piece after the other, and finds the objects whose
 * properties they name. Expand cuts the text into ordinary stretches and placeholders;
 * ExpandTextStep handles one of them and shortens the rest. A reference to another object goes
 * through ExpandReference, which prefers the document's unit if a unit name follows, and a plain
 * key goes to FormatPropertyValue. MakeQuotedUnit writes that unit name and FindQuotedUnit
 * recognises it, so the two must agree on gap and abbreviation.
 */
#include "engine/annotations/text/LitPlaceholders.h"

#include "engine/bom/LitBOMManager.h"
#include "engine/bom/LitNumberedParts.h"
#include "engine/document/core/LitPropertyText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/tree/LitAssyRoot.h"
#include "engine/scene/tree/LitTextReference.h"
#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/property/LitProp.h"
#include "Fennix/property/LitPropEnumString.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitVisitNumber.h"
#include "Fennix/values/LitWrittenNumber.h"

#include <QtMath>

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace {

constexpr QStringView PLACEHOLDER_START = LitTextReference::START;
constexpr QLatin1String QUOTED_UNIT_GAP("  ");
/// A longer text is cut.
constexpr int MOST_PIECES = 65000;

// Null for a null property and for one of another type. The pointer leads into the property and is
// good as long as that lives.
template <class T>
const T* FindValue(const CLitProperty* property) {
    const auto* const typed = dynamic_cast<const CLitProp<T>*>(property);
    return typed ? &typed->GetValue() : nullptr;
}

/// Tool tips name values, too; what they say of tool tips stays as it is, since these may name each
/// other.
enum class Source { TEXT, TOOL_TIP };

QString Expand(const CLitVornic& core, const CLitModifiable* object, const QString& text,
               Source from);

// The unit of type none is there for its separator and its way of formatting; no unit name is
// asked for.
QString FormatReal(QStringView key, double value, const CLitVornic& core) {
    const CLitUnit plain = core.GetUnitManager()->GetUnit(CLitUnit::LIT_UNIT_NONE);
    return IsMetaPropertyName(key) ? FormatWrittenNumber(value, 6, plain.m_cSeparator)
                                   : plain.FormatValue(value, false);
}

/// The CLitUnit::Type of a number; none for other properties.
std::int32_t GetUnitType(const CLitProperty* property) {
    std::int32_t type = CLitUnit::LIT_UNIT_NONE;
    if (property)
        LitVisitNumber<CLitPropNumerical>(
            *property, [&type](const auto& number, auto) { type = number.GetUnitType(); });
    return type;
}

/// Who has the value that people read at the object.
const CLitModifiable& FindQuoted(const CLitModifiable& object, QStringView key) {
    if (key != LIT_BOM_ID) return object;
    // The cast takes const away because FindNumbered wants a group that can be changed.
    auto* const group = dynamic_cast<CLitKAssyGroup*>(const_cast<CLitModifiable*>(&object));
    return group ? LitNumberedParts::FindNumbered(*group) : object;
}

/// Strings and numbers, without units; empty for other properties and for those that it lacks.
QString FormatPropertyValue(const CLitVornic& core, const CLitModifiable* object, QStringView key,
                            Source from) {
    if (!object || key.isEmpty()) return {};
    // The reference has to last for the whole function, as the plain pointer below doesn't keep
    // the property alive.
    const LitRef<CLitProperty> held =
        FindShownProperty(FindQuoted(*object, key), CLitPropIDServer::Instance().GetID(key));
    const CLitProperty* const property = held.get();
    // An unchanged property counts as one without a value. ExpandTextStep then leaves a plain key
    // as typed, while a reference to another object becomes empty text.
    if (property && !property->IsChanged()) return {};
    // Comes before strings and numbers, so that an enumeration shows its display text.
    if (dynamic_cast<const CLitPropEnumString*>(property))
        return GetPropertyDisplayText(property, nullptr);
    // A tool tip inside a text is expanded once, and one inside a tool tip is quoted raw, which
    // ends the recursion. If the tool tip is "A $(Actor.ToolTip)", a text "$(Actor.ToolTip)"
    // becomes "A A $(Actor.ToolTip)".
    if (const auto* const value = FindValue<QString>(property))
        return from == Source::TEXT && key == u"Actor.ToolTip"
                   ? Expand(core, object, *value, Source::TOOL_TIP)
                   : *value;
    QString text;
    if (property)
        LitVisitNumber<CLitProp>(*property, [&]<class Plain>(const auto& number, Plain) {
            // Authors write the unit behind the number; nobody writes radians.
            const bool isAngle = GetUnitType(property) == CLitUnit::LIT_UNIT_ANGLE;
            const Plain value = number.GetValue();
            // Integers become float here, so that an angle held as an integer can be turned into
            // degrees too; a double keeps its precision.
            const std::common_type_t<Plain, float> real(value);
            // Whole numbers are written without decimals, except angles, whose degrees are seldom
            // whole. A real angle of 1.5708 is written as about 90.
            text = std::is_integral_v<Plain> && !isAngle
                       ? QString::number(value)
                       : FormatReal(key, GetWrittenNumber(isAngle ? qRadiansToDegrees(real) : real),
                                    core);
        });
    return text;
}

/// Of a property that holds a length, an area, a volume or an angle; empty for others.
std::optional<CLitUnit> FindSizeUnit(const CLitProperty* property, const CLitUnitManager& units) {
    const std::int32_t type = GetUnitType(property);
    const bool isSize = type == CLitUnit::LIT_UNIT_LENGTH || type == CLitUnit::LIT_UNIT_AREA ||
                        type == CLitUnit::LIT_UNIT_VOLUME || type == CLitUnit::LIT_UNIT_ANGLE;
    return isSize ? std::optional(units.GetUnit(type)) : std::nullopt;
}

/// With a unit of the document, in place of the one that follows; empty where none does. It is
/// named also where Properties hide it: the text says one, and the number isn't in that.
std::optional<QString> ExpandSize(const CLitVornic& core, const CLitModifiable& object,
                                  QStringView key, QStringView& behind) {
    const qsizetype length = FindQuotedUnit(core, object, key, behind);
    if (length == 0) return {};
    // This is the caller's rest of the text, so the old unit name is swallowed and doesn't appear
    // behind the new one.
    behind = behind.sliced(length);
    const CLitUnitManager& units = *core.GetUnitManager();
    const LitRef<CLitProperty> size =
        FindShownProperty(object, CLitPropIDServer::Instance().GetID(key));
    const QString value = GetPropertyDisplayText(size.get(), &units);
    // There is a unit to dereference: FindQuotedUnit returned a length, which it does only for a
    // property of this kind.
    const CLitUnit unit = *FindSizeUnit(size.get(), units);
    const bool isHidden = unit.m_nShowName == CLitUnit::LIT_UNIT_NO_NAME && !value.isEmpty();
    return isHidden ? value + u' ' + unit.GetAbbreviation() : value;
}

QString ExpandReference(const CLitVornic& core, const LitTextReference& reference,
                        const CLitModifiable* object, QStringView& behind, Source from) {
    const CLitModifiable* source = reference.m_pObject;
    // Levels count from the object that has the text, not from the one that the reference may
    // name.
    if (reference.m_nLevel)
        source = FindAncestor(const_cast<CLitModifiable*>(object), *reference.m_nLevel);
    if (!source) return QStringLiteral("ERROR");
    // Tried first, because it also takes the unit off. Without a unit behind, the plain number is
    // used.
    if (const auto size = ExpandSize(core, *source, reference.m_key, behind)) return *size;
    return FormatPropertyValue(core, source, reference.m_key, from);
}

/// Returns what the beginning of the text stands for, and takes that beginning off.
QString ExpandTextStep(const CLitVornic& core, const CLitModifiable* object, QStringView& text,
                       Source from) {
    // Each step must shorten the text, or Expand would go round on the same piece. Nothing is
    // copied, as the views point into the string that Expand was given.
    const auto take = [&](qsizetype length) {
        const QStringView piece = text.first(length);
        text = text.sliced(length);
        return piece;
    };
    // Ordinary text up to the next placeholder, or to the end if there is none, passes unchanged.
    if (const qsizetype start = text.indexOf(PLACEHOLDER_START); start != 0)
        return take(start < 0 ? text.size() : start).toString();

    const auto find = [&core](const QString& target) {
        const CLitAObjGlobalServer* const server = core.GetObjGlobalServer();
        return server ? server->FindModifiable(target) : nullptr;
    };
    if (const auto reference = LitTextReference::Read(text, find)) {
        take(reference->m_nLength);
        return ExpandReference(core, *reference, object, text, from);
    }
    // For "$(Key) x" the end is 5, the key is what lies between 2 and 5, and 6 characters are
    // taken, which leaves " x".
    const qsizetype end = LitTextReference::FindEnd(text);
    const QString value =
        end < 0 ? QString()
                : FormatPropertyValue(core, object,
                                      text.first(end).sliced(PLACEHOLDER_START.size()), from);
    // Takes just the opening mark. The key follows as ordinary text in the next step, so it stays
    // as typed, and a placeholder within it still gets its turn.
    if (value.isEmpty()) return take(PLACEHOLDER_START.size()).toString();
    take(end + 1);
    return value;
}

QString Expand(const CLitVornic& core, const CLitModifiable* object, const QString& text,
               Source from) {
    if (!text.contains(PLACEHOLDER_START)) return text;
    QString result;
    QStringView rest = text;
    // Stretches of ordinary text count as pieces, too: "a$(Key)b" makes three.
    for (int piece = 0; piece < MOST_PIECES && !rest.isEmpty(); ++piece)
        result += ExpandTextStep(core, object, rest, from);
    return result;
}

} // namespace

QString MakeQuotedUnit(const CLitProperty& property, const CLitUnitManager& units) {
    // A copy, so the range set below changes the name that is written here and not the unit of the
    // document.
    std::optional<CLitUnit> unit = FindSizeUnit(&property, units);
    if (!unit) return {};
    // The plain number of an angle is in degrees, whatever the engine holds.
    unit->m_nRange = unit->m_nType == CLitUnit::LIT_UNIT_ANGLE ? 0 : unit->GetRangeLitToSI();
    return QUOTED_UNIT_GAP + unit->GetAbbreviation();
}

qsizetype FindQuotedUnit(const CLitVornic& core, const CLitModifiable& object, QStringView key,
                         QStringView behind) {
    if (!behind.startsWith(QUOTED_UNIT_GAP)) return 0;
    const LitRef<CLitProperty> size =
        FindShownProperty(object, CLitPropIDServer::Instance().GetID(key));
    std::optional<CLitUnit> unit = FindSizeUnit(size.get(), *core.GetUnitManager());
    if (!unit) return 0;
    // The model's unit may have been corrected since that was written.
    for (unit->m_nRange = 0; unit->GetFactorFromSI() > 0; ++unit->m_nRange) {
        const QString name = QUOTED_UNIT_GAP + unit->GetAbbreviation();
        // A short name mustn't match the start of a longer one. Behind a placeholder with "  mm"
        // the name "m" fails, as another letter follows, and the loop goes on to "mm". The
        // comparison of sizes comes first and keeps the index within the text.
        const bool isWord = behind.size() <= name.size() || !behind[name.size()].isLetterOrNumber();
        if (isWord && behind.startsWith(name)) return name.size();
    }
    return 0;
}

QString ExpandPlaceholders(const CLitVornic* core, const CLitModifiable* object,
                           const QString& text) {
    return core ? Expand(*core, object, text, Source::TEXT) : text;
}

CLitModifiable* FindAncestor(CLitModifiable* object, int levels) {
    // Objects outside the assembly give null at once. A negative count acts like 0.
    auto* node = dynamic_cast<CLitAssyNode*>(object);
    for (; node && levels > 0; --levels)
        node = node->GetParent();
    return node;
}

CLitModifiable* FindLinkedAncestor(CLitAssyNode* part, int levels) {
    // Five levels up from a part that lies two below the root finds nothing, so the label gets the
    // root.
    if (CLitModifiable* const ancestor = FindAncestor(part, levels)) return ancestor;
    return part ? part->GetAssyRoot() : nullptr;
}

CLitModifiable* FindLinked(CLitAssyNode* part, int levels, const QString& property) {
    CLitModifiable* const linked = FindLinkedAncestor(part, levels);
    auto* const group = dynamic_cast<CLitKAssyGroup*>(linked);
    // The search for the numbered group is for the part itself. From one level up the label shows
    // the ancestor as it is.
    return levels > 0 || property != LIT_BOM_ID || !group ? linked
                                                          : &LitNumberedParts::FindNumbered(*group);
}

int ReadLeadingInteger(QStringView text) {
    using Limits = std::numeric_limits<int>;
    // "12 mm" gives 12 and "mm" gives 0. What is too large for the type stops at its limit, both
    // in strtol and in the clamp below, instead of wrapping round.
    const long number = std::strtol(text.toLatin1().constData(), nullptr, 10);
    return int(std::clamp<long>(number, Limits::min(), Limits::max()));
}
