/*
 * Keeps the members that a class offers to automation, and calls them by id. Descriptions are in
 * m_info and handlers in m_handlers under the same ids, while m_idsByFoldedName leads from names
 * to ids. A table is filled first through add or addAll; invokeOn then checks a call against the
 * description, converts its arguments and runs the handler.
 */
#include "platform/DispatchTable.h"

#include <cassert>
#include <new>

namespace platform {

std::optional<std::int32_t> MemberTable::idOfName(const QString& name) const {
    const auto found = m_idsByFoldedName.find(name.toCaseFolded());
    return found == m_idsByFoldedName.end() ? std::nullopt : std::optional(*found);
}

// Applies to the member added last, as hidden does, so it has to follow that member's add
// directly.
MemberTable& MemberTable::help(const QString& text) {
    m_info.members.at(m_lastId).help = text;
    return *this;
}

MemberTable& MemberTable::hidden() {
    m_info.members.at(m_lastId).hidden = true;
    return *this;
}

void MemberTable::event(std::int32_t id, const char* name, std::vector<ParameterInfo> parameters) {
    assert(!m_info.events.contains(id));
    m_info.events[id] = {id, name, MemberInfo::Kind::Event, ValueType::Void, std::move(parameters),
                         {}};
}

void MemberTable::enumeration(const char* name, TypeInfo::Enumeration constants) {
    m_info.enumerations[name] = std::move(constants);
}

void MemberTable::add(MemberInfo member, Handler call, Handler put) {
    // Names that differ only in case count as duplicates, because lookup folds case.
    assert(!m_handlers.contains(member.id) && !idOfName(member.name));
    if (member.help.isEmpty()) member.help = (put ? "property " : "method ") + member.name;
    m_lastId = member.id;
    m_idsByFoldedName.insert(member.name.toCaseFolded(), m_lastId);
    m_handlers[m_lastId] = {std::move(call), std::move(put)};
    m_info.members[m_lastId] = std::move(member);
}

// Takes over a base class's table. `cast` turns a pointer to the derived object into one to the
// base, which the copied handlers expect. Events and enumerations already present here are kept.
void MemberTable::addAll(const MemberTable& other, void* (*cast)(void*)) {
    const auto onBase = [cast](const Handler& handler) -> Handler {
        // An absent handler must stay empty: once wrapped, it would pass for a present one.
        if (!handler) return {};
        return [=](void* object, const QVariantList& arguments) {
            return handler(cast(object), arguments);
        };
    };
    for (const auto& [id, handlers] : other.m_handlers)
        add(other.m_info.members.at(id), onBase(handlers.call), onBase(handlers.put));
    m_info.events.insert(other.m_info.events.begin(), other.m_info.events.end());
    m_info.enumerations.insert(other.m_info.enumerations.begin(), other.m_info.enumerations.end());
}

InvokeResult MemberTable::invokeOn(void* object, std::int32_t id, InvokeKind kind,
                                   const QVariantList& arguments) const {
    const auto found = m_handlers.find(id);
    if (found == m_handlers.end()) return {Status::MemberNotFound};
    const MemberInfo& member = m_info.members.at(id);
    if (member.kind == MemberInfo::Kind::Method && kind != InvokeKind::Call)
        return {Status::MemberNotFound};

    const bool put = kind == InvokeKind::Put;
    // A put takes exactly the new value, so two arguments give BadParameterCount. Otherwise the
    // count must equal that of the declared parameters.
    if (arguments.size() != (put ? 1 : std::ssize(member.parameters)))
        return {Status::BadParameterCount};
    try {
        QVariantList converted;
        converted.reserve(arguments.size());
        for (int i = 0; i < arguments.size(); ++i) {
            auto value = convertValue(arguments[i], put ? member.type : member.parameters[i].type);
            // The index tells the caller which argument didn't fit. The handler hasn't run yet, as
            // all arguments are converted first.
            if (!value) return {Status::TypeMismatch, {}, i};
            converted << std::move(*value);
        }
        return (put ? found->second.put : found->second.call)(object, converted);
    } catch (const std::bad_alloc&) {
        return {Status::OutOfMemory};
    } catch (...) {
        return {Status::Failed};
    }
}

} // namespace platform
