#include "engine/annotations/text/LitPlaceholders.h"

#include "engine/document/core/LitPropertyText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/tree/LitAssyGroup.h"
#include "Fennix/property/LitProp.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace {

constexpr QStringView PLACEHOLDER_START = u"$(";
/// A longer text is cut.
constexpr int MOST_PIECES = 65000;

template <class T>
const T* FindValue(const CLitProperty* property) {
    const auto* const typed = dynamic_cast<const CLitProp<T>*>(property);
    return typed ? &typed->GetValue() : nullptr;
}

QString ExpandTarget(const CLitVornic& core, const CLitModifiable* object, QStringView target,
                     QStringView key) {
    const CLitAObjGlobalServer* const server = core.GetObjGlobalServer();
    const CLitModifiable* source = server ? server->FindModifiable(target.toString()) : nullptr;
    if (!source)
        source = FindAncestor(const_cast<CLitModifiable*>(object), ReadLeadingInteger(target));
    return source ? FormatPropertyValue(source, key) : QStringLiteral("ERROR");
}

/// Returns what the beginning of the text stands for, and takes that beginning off.
QString ExpandTextStep(const CLitVornic& core, const CLitModifiable* object, QStringView& text) {
    const auto take = [&](qsizetype length) {
        const QStringView piece = text.first(length);
        text = text.sliced(length);
        return piece;
    };
    if (const qsizetype start = text.indexOf(PLACEHOLDER_START); start != 0)
        return take(start < 0 ? text.size() : start).toString();

    take(PLACEHOLDER_START.size());
    const qsizetype end = text.indexOf(u')');
    if (end < 0) return PLACEHOLDER_START.toString();
    const QStringView content = text.first(end);
    const qsizetype mark = content.indexOf(u'#');
    if (mark >= 0 && !content.first(mark).contains(PLACEHOLDER_START)) {
        take(end + 1);
        return ExpandTarget(core, object, content.first(mark), content.sliced(mark + 1));
    }
    const QString value = FormatPropertyValue(object, content);
    if (value.isEmpty()) return PLACEHOLDER_START.toString();
    take(end + 1);
    return value;
}

} // namespace

QString ExpandPlaceholders(const CLitVornic* core, const CLitModifiable* object,
                           const QString& text) {
    if (!core || !text.contains(PLACEHOLDER_START)) return text;
    QString result;
    QStringView rest = text;
    for (int piece = 0; piece < MOST_PIECES && !rest.isEmpty(); ++piece)
        result += ExpandTextStep(*core, object, rest);
    return result;
}

QString FormatPropertyValue(const CLitModifiable* object, QStringView key) {
    if (!object || key.isEmpty()) return {};
    const LitRef<CLitProperty> held =
        FindShownProperty(*object, CLitPropIDServer::Instance().GetID(key));
    const CLitProperty* const property = held.get();
    if (property && !property->IsChanged()) return {};
    if (const auto* const value = FindValue<QString>(property)) return *value;
    if (const auto* const value = FindValue<std::int32_t>(property)) return QString::number(*value);
    if (const auto* const value = FindValue<std::uint8_t>(property)) return QString::number(*value);
    if (const auto* const value = FindValue<float>(property))
        return QString::number(*value, 'f', 6);
    if (const auto* const value = FindValue<double>(property))
        return QString::number(*value, 'f', 6);
    if (const auto* const value = FindValue<std::uint32_t>(property))
        return QString::number(std::int32_t(*value));
    return {};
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
