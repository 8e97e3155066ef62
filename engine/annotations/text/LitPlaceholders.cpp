#include "engine/annotations/text/LitPlaceholders.h"

#include "engine/document/core/LitPropertyText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/tree/LitAssyGroup.h"
#include "engine/scene/tree/LitTextReference.h"
#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/property/LitProp.h"
#include "Fennix/property/LitPropEnumString.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitVisitNumber.h"
#include "Fennix/values/LitUnit.h"
#include "Fennix/values/LitWrittenNumber.h"

#include <QtMath>

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace {

constexpr QStringView PLACEHOLDER_START = LitTextReference::START;
/// A longer text is cut.
constexpr int MOST_PIECES = 65000;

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

QString FormatReal(QStringView key, double value) {
    return IsMetaPropertyName(key) ? FormatWrittenNumber(value) : QString::number(value, 'f', 6);
}

QString FormatPropertyValue(const CLitVornic& core, const CLitModifiable* object, QStringView key,
                            Source from) {
    const QString value = ::FormatPropertyValue(object, key);
    return from == Source::TEXT && key == u"Actor.ToolTip"
               ? Expand(core, object, value, Source::TOOL_TIP)
               : value;
}

QString ExpandReference(const CLitVornic& core, const LitTextReference& reference,
                        const CLitModifiable* object, Source from) {
    const CLitModifiable* source = reference.m_pObject;
    if (reference.m_nLevel)
        source = FindAncestor(const_cast<CLitModifiable*>(object), *reference.m_nLevel);
    return source ? FormatPropertyValue(core, source, reference.m_key, from)
                  : QStringLiteral("ERROR");
}

/// Returns what the beginning of the text stands for, and takes that beginning off.
QString ExpandTextStep(const CLitVornic& core, const CLitModifiable* object, QStringView& text,
                       Source from) {
    const auto take = [&](qsizetype length) {
        const QStringView piece = text.first(length);
        text = text.sliced(length);
        return piece;
    };
    if (const qsizetype start = text.indexOf(PLACEHOLDER_START); start != 0)
        return take(start < 0 ? text.size() : start).toString();

    const auto find = [&core](const QString& target) {
        const CLitAObjGlobalServer* const server = core.GetObjGlobalServer();
        return server ? server->FindModifiable(target) : nullptr;
    };
    if (const auto reference = LitTextReference::Read(text, find)) {
        take(reference->m_nLength);
        return ExpandReference(core, *reference, object, from);
    }
    const qsizetype end = LitTextReference::FindEnd(text);
    const QString value =
        end < 0 ? QString()
                : FormatPropertyValue(core, object,
                                      text.first(end).sliced(PLACEHOLDER_START.size()), from);
    if (value.isEmpty()) return take(PLACEHOLDER_START.size()).toString();
    take(end + 1);
    return value;
}

QString Expand(const CLitVornic& core, const CLitModifiable* object, const QString& text,
               Source from) {
    if (!text.contains(PLACEHOLDER_START)) return text;
    QString result;
    QStringView rest = text;
    for (int piece = 0; piece < MOST_PIECES && !rest.isEmpty(); ++piece)
        result += ExpandTextStep(core, object, rest, from);
    return result;
}

} // namespace

QString ExpandPlaceholders(const CLitVornic* core, const CLitModifiable* object,
                           const QString& text) {
    return core ? Expand(*core, object, text, Source::TEXT) : text;
}

QString FormatPropertyValue(const CLitModifiable* object, QStringView key) {
    if (!object || key.isEmpty()) return {};
    const LitRef<CLitProperty> held =
        FindShownProperty(*object, CLitPropIDServer::Instance().GetID(key));
    const CLitProperty* const property = held.get();
    if (property && !property->IsChanged()) return {};
    if (dynamic_cast<const CLitPropEnumString*>(property))
        return GetPropertyDisplayText(property, nullptr);
    if (const auto* const value = FindValue<QString>(property)) return *value;
    if (const auto* const value = FindValue<float>(property)) {
        // Authors write the unit behind the number; nobody writes radians.
        const auto* const number = dynamic_cast<const CLitPropNumerical<float>*>(property);
        const bool isAngle = number && number->GetUnitType() == CLitUnit::LIT_UNIT_ANGLE;
        return FormatReal(key, GetWrittenNumber(isAngle ? qRadiansToDegrees(*value) : *value));
    }
    if (const auto* const value = FindValue<double>(property)) return FormatReal(key, *value);
    QString whole;
    if (property)
        LitVisitNumber<CLitProp>(*property, [&whole]<class Plain>(const auto& number, Plain) {
            whole = QString::number(Plain(number.GetValue()));
        });
    return whole;
}

CLitModifiable* FindAncestor(CLitModifiable* object, int levels) {
    auto* node = dynamic_cast<CLitAssyNode*>(object);
    for (; node && levels > 0; --levels)
        node = node->GetParent();
    return node;
}

int ReadLeadingInteger(QStringView text) {
    using Limits = std::numeric_limits<int>;
    const long number = std::strtol(text.toLatin1().constData(), nullptr, 10);
    return int(std::clamp<long>(number, Limits::min(), Limits::max()));
}
