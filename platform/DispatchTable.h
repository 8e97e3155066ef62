#pragma once

#include "platform/Automation.h"

#include <QHash>

#include <functional>
#include <type_traits>
#include <utility>

namespace platform {

/// The result of a method that has a value and can fail. One without a value returns Status.
template <class T>
struct Outcome {
    Status status = Status::Ok;
    T value = {};
};

/// The automation type of a C++ parameter or result. Enumerations travel as their underlying type.
template <class T>
constexpr ValueType valueTypeOf() {
    if constexpr (std::is_void_v<T> || std::is_same_v<T, Status>)
        return ValueType::Void;
    else if constexpr (std::is_enum_v<T>)
        return valueTypeOf<std::underlying_type_t<T>>();
    else if constexpr (std::is_same_v<T, bool>)
        return ValueType::Bool;
    else if constexpr (std::is_same_v<T, std::int16_t>)
        return ValueType::Short;
    else if constexpr (std::is_same_v<T, std::int32_t>)
        return ValueType::Long;
    else if constexpr (std::is_same_v<T, std::uint32_t>)
        return ValueType::UnsignedLong;
    else if constexpr (std::is_same_v<T, float>)
        return ValueType::Float;
    else if constexpr (std::is_same_v<T, double>)
        return ValueType::Double;
    else if constexpr (std::is_same_v<T, QString>)
        return ValueType::Text;
    else if constexpr (std::is_same_v<T, QByteArray>)
        return ValueType::Bytes;
    else
        return valueTypeOf<decltype(T::value)>();
}

/// The variant must have been converted to the type's automation type.
template <class T>
T fromVariant(const QVariant& value) {
    if constexpr (std::is_enum_v<T>)
        return T(value.value<std::underlying_type_t<T>>());
    else
        return value.value<T>();
}

template <class T>
QVariant toVariant(const T& value) {
    if constexpr (std::is_enum_v<T>)
        return QVariant::fromValue(std::underlying_type_t<T>(value));
    else
        return QVariant::fromValue(value);
}

/// The part of a DispatchTable that does not depend on the object's class.
class MemberTable {
public:
    const TypeInfo& typeInfo() const { return m_info; }
    std::optional<std::int32_t> idOfName(const QString& name) const;

    /// These amend the method or property added last.
    MemberTable& help(const QString& text);
    MemberTable& hidden();

    void event(std::int32_t id, const char* name, std::vector<ParameterInfo> parameters = {});
    void enumeration(const char* name, TypeInfo::Enumeration constants);

protected:
    /// Receives arguments of the declared number and types.
    using Handler = std::function<InvokeResult(void* object, const QVariantList& arguments)>;

    /// Ids and names are unique in a table. A method has no `put`.
    void add(MemberInfo member, Handler call, Handler put = {});
    void addAll(const MemberTable& other, void* (*cast)(void*));
    InvokeResult invokeOn(void* object, std::int32_t id, InvokeKind kind,
                          const QVariantList& arguments) const;

private:
    struct Handlers {
        Handler call;
        Handler put;
    };

    TypeInfo m_info;
    QHash<QString, std::int32_t> m_idsByFoldedName;
    std::map<std::int32_t, Handlers> m_handlers;
    std::int32_t m_lastId = 0;
};

/// The members of class T, one a line; types are deduced and arguments converted:
///
///     table.method(248, "GoToView", &Api::GoToView, "viewName");
///     table.property(113, "FileName", &Api::GetFileName, &Api::SetFileName);
///     table.field(117, "AutoPlay", &Api::m_bAutoPlay, &Api::OnAutoPlayChanged);
///
/// A function is a member function of T or of a base, or a lambda that takes the object first.
template <class T>
class DispatchTable : public MemberTable {
public:
    /// The table that the MemberRegistrar objects of T fill.
    static DispatchTable& registered() {
        static DispatchTable table;
        return table;
    }

    template <class Function, class... Names>
    MemberTable& method(std::int32_t id, const char* name, Function function, Names... names) {
        using Called = decltype(signatureOf(function));
        add({id, name, MemberInfo::Kind::Method, Called::type, Called::parameters(names...), {}},
            Called::handler(function));
        return *this;
    }

    template <class Getter, class Setter>
    MemberTable& property(std::int32_t id, const char* name, Getter getter, Setter setter) {
        using Get = decltype(signatureOf(getter));
        using Put = decltype(signatureOf(setter));
        static_assert(Get::arity == 0 && Put::template takes<Get::type>);
        add({id, name, MemberInfo::Kind::Property, Get::type, {}, {}}, Get::handler(getter),
            Put::handler(setter));
        return *this;
    }

    /// A property kept in a data member; `changed` runs after every write.
    template <class Value, class Owner, class Changed = void (*)(T&)>
    MemberTable& field(
        std::int32_t id, const char* name, Value Owner::*member, Changed changed = [](T&) {}) {
        return property(
            id, name, [=](T& object) { return object.*member; },
            [=](T& object, const Value& value) {
                object.*member = value;
                std::invoke(changed, object);
            });
    }

    /// Adds all that the table of a base class holds.
    template <class Base>
    void include(const DispatchTable<Base>& base) {
        addAll(base,
               [](void* object) -> void* { return static_cast<Base*>(static_cast<T*>(object)); });
    }

    InvokeResult invoke(T& object, std::int32_t id, InvokeKind kind,
                        const QVariantList& arguments) const {
        return invokeOn(&object, id, kind, arguments);
    }

private:
    static InvokeResult resultOf(Status status) { return {status}; }
    template <class V>
    static InvokeResult resultOf(const V& value) {
        return {Status::Ok, toVariant(value)};
    }
    template <class V>
    static InvokeResult resultOf(const Outcome<V>& outcome) {
        return {outcome.status, succeeded(outcome.status) ? toVariant(outcome.value) : QVariant()};
    }

    template <class Result, class... Arguments>
    struct Signature {
        static constexpr ValueType type = valueTypeOf<Result>();
        static constexpr std::size_t arity = sizeof...(Arguments);
        template <ValueType value>
        static constexpr bool takes = arity == 1 && ((valueTypeOf<Arguments>() == value) && ...);

        template <class... Names>
        static std::vector<ParameterInfo> parameters(Names... names) {
            static_assert(sizeof...(Names) == arity, "every parameter needs a name");
            return {ParameterInfo{names, valueTypeOf<Arguments>()}...};
        }

        template <class Function>
        static Handler handler(Function function) {
            return [function](void* object, const QVariantList& arguments) {
                return call(function, *static_cast<T*>(object), arguments,
                            std::index_sequence_for<Arguments...>());
            };
        }

        template <class Function, std::size_t... index>
        static InvokeResult call(const Function& function, T& object,
                                 [[maybe_unused]] const QVariantList& arguments,
                                 std::index_sequence<index...>) {
            if constexpr (std::is_void_v<Result>) {
                std::invoke(function, object, fromVariant<Arguments>(arguments[index])...);
                return {};
            } else {
                return resultOf(
                    std::invoke(function, object, fromVariant<Arguments>(arguments[index])...));
            }
        }
    };

    template <class R, class... A>
    using Plain = Signature<std::decay_t<R>, std::decay_t<A>...>;
    template <class R, class C, class... A>
    static Plain<R, A...> signatureOf(R (C::*)(A...));
    template <class R, class C, class... A>
    static Plain<R, A...> signatureOf(R (C::*)(A...) const);
    template <class R, class L, class Object, class... A>
    static Plain<R, A...> signatureOfLambda(R (L::*)(Object, A...) const);
    template <class Lambda>
    static auto signatureOf(Lambda) -> decltype(signatureOfLambda(&Lambda::operator()));
};

/// At namespace scope, lets a source file add its own lines to DispatchTable<T>::registered().
template <class T>
struct MemberRegistrar {
    explicit MemberRegistrar(void (*addLines)(DispatchTable<T>&)) {
        addLines(DispatchTable<T>::registered());
    }
};

/// Implements Dispatch, or an interface derived from it, for the class T that derives from this.
template <class T, class Interface = Dispatch>
class TableDispatch : public Interface {
public:
    std::optional<std::int32_t> idOfName(const QString& name) const override {
        return m_table.idOfName(name);
    }
    InvokeResult invoke(std::int32_t id, InvokeKind kind, const QVariantList& arguments) override {
        return m_table.invoke(static_cast<T&>(*this), id, kind, arguments);
    }
    const TypeInfo& typeInfo() const override { return m_table.typeInfo(); }

protected:
    /// The table outlives the object.
    explicit TableDispatch(const DispatchTable<T>& table = DispatchTable<T>::registered())
        : m_table(table) {}

private:
    const DispatchTable<T>& m_table;
};

/// The data members of T that are kept in a PropertyBag, one a line, in the order of exchange.
template <class T>
class PersistenceTable {
public:
    /// A bag older than `firstVersion` does not carry the entry. A member may have several entries:
    /// the last that a bag carries wins.
    template <class Value, class Owner>
    PersistenceTable& entry(const char* name, Value Owner::*member,
                            std::type_identity_t<Value> initial, std::uint32_t firstVersion = 0) {
        m_entries.push_back({name, valueTypeOf<Value>(), toVariant(initial), firstVersion,
                             [=](const T& object) { return toVariant(object.*member); },
                             [=](T& object, const QVariant& value) {
                                 object.*member = fromVariant<Value>(value);
                             }});
        return *this;
    }

    /// The name that the entry added last had in its first version.
    void firstNamed(const char* name) { m_entries.back().firstName = name; }

    /// A member whose entry is missing or unreadable takes its default.
    void load(T& object, const PropertyBag& bag) const {
        for (const Entry& entry : m_entries)
            entry.set(object, entry.initial);
        for (const Entry& entry : m_entries) {
            if (bag.version && *bag.version < entry.firstVersion) continue;
            const bool renamed = bag.version == entry.firstVersion && !entry.firstName.isEmpty();
            if (const auto value = bag.read(renamed ? entry.firstName : entry.name, entry.type))
                entry.set(object, *value);
        }
    }

    void save(const T& object, PropertyBag& bag) const {
        for (const Entry& entry : m_entries)
            bag.write(entry.name, entry.get(object));
    }

private:
    struct Entry {
        QString name;
        ValueType type;
        QVariant initial;
        std::uint32_t firstVersion;
        std::function<QVariant(const T&)> get;
        std::function<void(T&, const QVariant&)> set;
        QString firstName = {};
    };

    std::vector<Entry> m_entries;
};

} // namespace platform
