#pragma once

#include "engine/scene/tree/LitModifiable.h"
#include "engine/scene/tree/LitPropertyPrototype.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropIDServer.h"

#include <cassert>
#include <deque>
#include <functional>
#include <optional>
#include <unordered_map>

/// The properties of a class as a table: one row a key, in the order in which they are listed. It
/// replaces a maker and a setter per key, and finds one property without making the others.
///
/// A table is built once, as a function-local static: its modifiers refer to its rows.
///
///     table.AddField(MakePropertyPrototype<CLitProp<bool>>(u"ActorCurve.Fill", look), &GetFill);
///     table.Add(colorPrototype, getColor, setColor).When(isFilled);
template <class Owner>
class LitPropertyTable {
    struct Row;

public:
    using Condition = std::function<bool(Owner&)>;

    /// The rows that one call has added, to be refined.
    class Rows {
    public:
        /// Listed only while the condition holds, unless all properties are asked for.
        Rows& When(const Condition& condition) {
            return ForEach([&](Row& row) { row.m_conditions.push_back(condition); });
        }
        /// Called after a value was set.
        Rows& Then(const std::function<void(Owner&)>& action) {
            return ForEach([&](Row& row) { row.m_afterSet = action; });
        }
        /// Completes each new property with what depends on the object: limits, visibility.
        Rows& Adjust(const std::function<void(Owner&, CLitProperty&)>& adjust) {
            return ForEach([&](Row& row) { row.m_adjust = adjust; });
        }

    private:
        friend class LitPropertyTable;
        Rows(std::deque<Row>& rows, std::size_t first) : m_rows(rows), m_nFirst(first) {}

        template <class Change>
        Rows& ForEach(Change change) {
            for (std::size_t i = m_nFirst; i < m_rows.size(); ++i)
                change(m_rows[i]);
            return *this;
        }

        std::deque<Row>& m_rows;
        std::size_t m_nFirst;
    };

    /// `get(owner)` returns the value, or an optional that is empty when the object has none at the
    /// moment; `set(owner, value)` stores it.
    template <class Property, class Get, class Set>
    Rows Add(const LitRef<Property>& prototype, Get get, Set set) {
        Row& row = NewRow(prototype->GetID());
        row.m_prototype = prototype;
        row.m_read = [get](Owner& owner, CLitProperty& property) {
            const std::optional<typename Property::ValueType> value = std::invoke(get, owner);
            if (value) static_cast<Property&>(property).SetValue(*value);
        };
        row.m_write = [set](Owner& owner, CLitProperty& property) {
            const auto* const typed = dynamic_cast<Property*>(&property);
            if (typed) std::invoke(set, owner, typed->GetValue());
        };
        return Since(m_rows.size() - 1);
    }

    /// A property that is a plain member of an object: `part(owner)` points to that object, or is
    /// null when there is none at the moment.
    template <class Property, class GetPart, class Part, class Field>
    Rows AddField(const LitRef<Property>& prototype, GetPart part, Field Part::*field) {
        using Value = typename Property::ValueType;
        return Add(
            prototype,
            [=](Owner& owner) -> std::optional<Value> {
                const Part* const object = std::invoke(part, owner);
                if (!object) return std::nullopt;
                return Value(object->*field);
            },
            [=](Owner& owner, const Value& value) {
                if (Part* const object = std::invoke(part, owner)) object->*field = Field(value);
            });
    }

    /// A property that has a maker of its own, which may return null.
    Rows AddMaker(QStringView key, std::function<LitRef<CLitIModifier>(Owner&)> make) {
        NewRow(CLitPropIDServer::Instance().GetID(key)).m_make = std::move(make);
        return Since(m_rows.size() - 1);
    }

    /// Properties whose keys differ from object to object: anchors, meta-properties.
    Rows AddList(std::function<void(Owner&, CLitModifierList&)> append) {
        m_rows.emplace_back().m_append = std::move(append);
        return Since(m_rows.size() - 1);
    }

    /// For refining several calls at once: the rows added since the table had that size.
    Rows Since(std::size_t size) { return {m_rows, size}; }
    std::size_t GetSize() const { return m_rows.size(); }

    /// For CLitModifiable::GetModifiers.
    void Append(Owner& owner, CLitModifierList& list, bool all) const {
        for (const Row& row : m_rows) {
            if (!all && !row.AppliesTo(owner)) continue;
            if (row.m_append)
                row.m_append(owner, list);
            else if (LitRef<CLitIModifier> modifier = row.Make(owner))
                list.push_back(std::move(modifier));
        }
    }

    /// For CLitModifiable::FindModifier.
    LitRef<CLitIModifier> Find(Owner& owner, std::int32_t id, bool all) const {
        if (const auto known = m_rowsById.find(id); known != m_rowsById.end()) {
            const Row& row = m_rows[known->second];
            return all || row.AppliesTo(owner) ? row.Make(owner) : nullptr;
        }
        CLitModifierList list;
        for (const Row& row : m_rows)
            if (row.m_append && (all || row.AppliesTo(owner))) row.m_append(owner, list);
        for (const LitRef<CLitIModifier>& modifier : list)
            if (modifier && modifier->GetPropertyID() == id) return modifier;
        return nullptr;
    }
    /// Whatever the row's conditions.
    LitRef<CLitIModifier> Make(Owner& owner, QStringView key) const {
        return Find(owner, CLitPropIDServer::Instance().GetID(key), true);
    }

private:
    class Modifier;

    struct Row {
        bool AppliesTo(Owner& owner) const {
            for (const Condition& condition : m_conditions)
                if (!condition(owner)) return false;
            return true;
        }

        LitRef<CLitIModifier> Make(Owner& owner) const {
            if (m_make) return m_make(owner);
            const LitRef<CLitProperty> property = LitClone(*m_prototype);
            m_read(owner, *property);
            property->SetChanged(true);
            if (m_adjust) m_adjust(owner, *property);
            return LitMake<Modifier>(owner, *this, property);
        }

        LitRef<CLitProperty> m_prototype;
        std::function<void(Owner&, CLitProperty&)> m_read, m_write, m_adjust;
        std::function<void(Owner&)> m_afterSet;
        std::function<LitRef<CLitIModifier>(Owner&)> m_make;
        std::function<void(Owner&, CLitModifierList&)> m_append;
        std::vector<Condition> m_conditions;
    };

    class Modifier final : public CLitIModifier {
    public:
        Modifier(Owner& owner, const Row& row, const LitRef<CLitProperty>& property)
            : m_pOwner(&owner), m_row(row), m_property(property) {
            m_nID = property->GetID();
        }

        std::size_t GetObjectSize() const override { return sizeof(Modifier); }

        void Apply(CLitProperty* property) override {
            if (!m_pOwner || !property || property->GetID() != m_nID ||
                m_pOwner->AreModifiersSuspended())
                return;
            m_row.m_write(*m_pOwner, *property);
            if (m_row.m_afterSet) m_row.m_afterSet(*m_pOwner);
        }
        CLitProperty* GetProperty() const override { return m_property.get(); }
        void SetOwner(CLitModifiable* object) override {
            if (object) m_pOwner = dynamic_cast<Owner*>(object);
        }
        CLitModifiable* GetOwner() const override { return m_pOwner; }
        void DetachOwner() override {
            m_pOwner = nullptr;
            DetachProperty();
        }
        void DetachProperty() override { m_property.reset(); }

    private:
        Owner* m_pOwner;
        const Row& m_row;
        LitRef<CLitProperty> m_property;
    };

    Row& NewRow(std::int32_t id) {
        [[maybe_unused]] const bool isNew = m_rowsById.emplace(id, m_rows.size()).second;
        assert(isNew && "a key is listed once");
        return m_rows.emplace_back();
    }

    std::deque<Row> m_rows;
    std::unordered_map<std::int32_t, std::size_t> m_rowsById;
};
