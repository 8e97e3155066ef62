#pragma once

#include "Fennix/property/LitProperty.h"

#include <map>

/// True for names that begin with "Meta.", in any mix of case.
bool IsMetaPropertyName(QStringView name);

/// What a property is that users have defined for a document's objects: a part number, a supplier,
/// a cost. The values are properties of the objects themselves.
class CLitMetaPropertyDef : public CLitProperty {
public:
    /// One of the values that an "enum" may have.
    struct Entry {
        QString m_defaultLabel;
        /// By upper-case language code.
        std::map<QString, QString> m_labels;

        const QString& GetLabel(const QString& language) const;
        bool operator==(const Entry&) const = default;
    };

    explicit CLitMetaPropertyDef(QStringView name);
    ~CLitMetaPropertyDef() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitMetaPropertyDef); }
    CLitMetaPropertyDef* Clone() const override { return new CLitMetaPropertyDef(*this); }

    /// Name of the value type ("int", "color", "enum"), in any mix of case.
    const QString& GetType() const { return m_type; }
    void SetType(const QString& type) { m_type = type; }
    /// "None" or a kind of quantity ("Length").
    const QString& GetUnit() const { return m_unit; }
    void SetUnit(const QString& unit) { m_unit = unit; }

    const QString& GetDefaultLabel() const { return m_defaultLabel; }
    void SetDefaultLabel(const QString& text) { m_defaultLabel = text; }
    using CLitProperty::GetLabel;
    /// The label of the language, or the default one.
    const QString& GetLabel(const QString& language) const;
    /// False when the language has a label already.
    bool AddLocalizedLabel(const QString& language, const QString& text);
    QString GetLabelAndName() const;

    float GetMinimum() const { return m_fMinimum; }
    float GetMaximum() const { return m_fMaximum; }
    bool IsBounded() const { return m_bBounded; }
    void SetLimits(float minimum, float maximum, bool bounded);

    /// By id.
    const std::map<QString, Entry>& GetEntries() const { return m_entries; }
    void SetEntry(const QString& id, const Entry& entry) { m_entries[id] = entry; }

    void SaveToRegistry(const platform::RegistryKey&) const override {}
    bool LoadFromRegistry(const platform::RegistryKey&) override { return true; }
    /// Appends a "Meta" element.
    void WriteXml(const platform::XmlElement& parent) const override;
    /// Reads the "Meta" element itself.
    bool ReadXml(const platform::XmlElement& element,
                 const CLitPropertyContext& context = {}) override;

    /// A new property for a value of this definition, changed and labelled in the language shown;
    /// null for an unknown type.
    LitRef<CLitProperty> CreateProperty() const;
    /// Their values mean the same: type, unit and choices are equal.
    bool IsSameKind(const CLitMetaPropertyDef& other) const;

private:
    /// Whether the definition keeps a unit and limits.
    bool HasLimits() const;

    QString m_type;
    QString m_unit;
    QString m_defaultLabel;
    bool m_bBounded = false;
    float m_fMinimum = 0;
    float m_fMaximum = 100;
    /// By lower-case language code.
    std::map<QString, QString> m_labels;
    std::map<QString, Entry> m_entries;
};

/// A user property for what the element says of it: the given one, or one of another type if that
/// can't hold the value. By the same name, another product or an earlier edition may mean something
/// else. An empty text is no number; an element without a value says nothing.
LitRef<CLitProperty> LitFitToValue(const LitRef<CLitProperty>& property,
                                   const platform::XmlElement& element);
