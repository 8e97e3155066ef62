/*
 * Turns loosely typed values into the types of an interface, hands events to sinks and keeps a
 * control's named settings. Numeric and Bool conversions first reduce the value to a finite
 * double, then fit that to the wanted type; a value that doesn't fit gives nothing. Reading a
 * setting goes through the same conversion, while writing stores the value as it comes. Event
 * delivery works on a sink map held by shared pointer, so that handlers may change or destroy the
 * source in the middle of a round.
 */
#include "platform/Automation.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace platform {
namespace {

bool sameAutomationName(const QString& one, const QString& other) {
    return one.compare(other, Qt::CaseInsensitive) == 0;
}

bool isEmptyVariant(const QVariant& value) {
    return !value.isValid() || value.typeId() == QMetaType::Nullptr;
}

std::optional<double> variantNumber(const QVariant& value) {
    if (isEmptyVariant(value)) return 0;
    if (value.typeId() == QMetaType::Bool) return value.toBool() ? -1 : 0;
    if (value.typeId() == QMetaType::QString) {
        const QString text = value.toString().trimmed();
        if (sameAutomationName(text, QStringLiteral("true"))) return -1;
        if (sameAutomationName(text, QStringLiteral("false"))) return 0;
    }
    bool isNumber = false;
    const double number = value.toDouble(&isNumber);
    return isNumber && std::isfinite(number) ? std::optional(number) : std::nullopt;
}

template <class T>
std::optional<QVariant> numberVariant(const QVariant& value) {
    auto number = variantNumber(value);
    if (!number) return {};
    // Rounds before the range check: for a Short, 32767.4 becomes 32767 and fits, but 32767.5
    // becomes 32768 and is refused.
    if constexpr (std::is_integral_v<T>) number = std::nearbyint(*number);
    // Casting a double that is out of range to an integer is undefined, so this must precede the
    // cast. True, being -1, is refused for UnsignedLong.
    if (*number < std::numeric_limits<T>::lowest() || *number > std::numeric_limits<T>::max())
        return {};
    return QVariant::fromValue(T(*number));
}

std::optional<QVariant> textVariant(const QVariant& value) {
    if (isEmptyVariant(value)) return QVariant(QString());
    if (!value.canConvert<QString>()) return {};
    return QVariant(value.toString());
}

} // namespace

std::optional<QVariant> convertValue(const QVariant& value, ValueType type) {
    switch (type) {
    case ValueType::Void:
        return QVariant();
    case ValueType::Bool:
        if (const auto number = variantNumber(value)) return QVariant(*number != 0);
        return {};
    case ValueType::Short:
        return numberVariant<std::int16_t>(value);
    case ValueType::Long:
        return numberVariant<std::int32_t>(value);
    case ValueType::UnsignedLong:
        return numberVariant<std::uint32_t>(value);
    case ValueType::Float:
        return numberVariant<float>(value);
    case ValueType::Double:
        return numberVariant<double>(value);
    case ValueType::Text:
        return textVariant(value);
    case ValueType::Bytes:
        if (isEmptyVariant(value)) return QVariant(QByteArray());
        if (value.typeId() == QMetaType::QByteArray) return value;
        return {};
    }
    return {};
}

std::uint32_t EventSource::subscribe(EventSink& sink) {
    // Cookies grow from 1, so the map's key order is the order of subscription.
    m_sinks->emplace(++m_lastCookie, &sink);
    return m_lastCookie;
}

bool EventSource::unsubscribe(std::uint32_t cookie) { return m_sinks->erase(cookie) > 0; }

QVariantList EventSource::fire(std::int32_t id, QVariantList arguments) const {
    // No member is used after the first handler, which may have destroyed this source.
    const std::shared_ptr<Sinks> sinks = m_sinks;
    // A sink that a handler adds gets a higher cookie and waits for the next event.
    const std::uint32_t last = m_lastCookie;
    for (auto next = sinks->begin(); next != sinks->end() && next->first <= last;) {
        // Copied, as the handler may erase this entry.
        const auto [cookie, sink] = *next;
        try {
            sink->onEvent(id, arguments);
        } catch (...) {
            // A container that rejects an event must not stop the engine's notification.
        }
        // Searches by cookie because the iterator may be dead: if sink 1 removes itself and 2, the
        // next is 3. A destroyed source has emptied the map, which ends the loop.
        next = sinks->upper_bound(cookie);
    }
    return arguments;
}

std::optional<QVariant> PropertyBag::read(const QString& name, ValueType type) const {
    for (const auto& [stored, value] : m_entries)
        if (sameAutomationName(stored, name)) return convertValue(value, type);
    return {};
}

void PropertyBag::write(const QString& name, const QVariant& value) {
    // Matching without case keeps one entry per name; a rewrite keeps the entry's place and first
    // spelling.
    const auto found = std::ranges::find_if(
        m_entries, [&](const Entry& entry) { return sameAutomationName(entry.first, name); });
    if (found == m_entries.end())
        m_entries.emplace_back(name, value);
    else
        found->second = value;
}

} // namespace platform
