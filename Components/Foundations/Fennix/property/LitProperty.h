#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"
#include "Fennix/property/LitPropertyContext.h"
#include "Fennix/property/LitPropTraits.h"

#include <QString>

#include <cstdint>

namespace platform {
class RegistryKey;
class XmlElement;
class XmlName;
} // namespace platform

class CLitInterpolator;

enum LitPropertyFlag : std::uint16_t {
    /// Set by every assignment of a value.
    LIT_PROP_CHANGED = 0x01,
    LIT_PROP_ANIMATABLE = 0x02,
    /// Offered when several objects are selected.
    LIT_PROP_MERGEABLE = 0x04,
    LIT_PROP_VISIBLE = 0x08,
    /// Written to files and to the registry.
    LIT_PROP_SAVE = 0x10,
    /// Items of a list read themselves from the list's element, not from their own.
    LIT_PROP_ITEMS_FROM_LIST = 0x20,
    /// Strings read the given element itself, nested sets the child named after the property.
    LIT_PROP_OWN_ELEMENT = 0x40,
    LIT_PROP_ENCRYPTED = 0x100,
    /// Saved only together with an object's neutral values.
    LIT_PROP_SAVE_WITH_NEUTRAL = 0x200,
    LIT_PROP_DEFAULT = 0x3E
};

enum LitPropertyMark : std::uint8_t {
    /// The user sees the value, greyed. Copies of another object's have the mark until a file
    /// brings them.
    LIT_PROP_DISABLED = 0x01,
    LIT_PROP_READ_ONLY = 0x02,
    /// The user may take the value away.
    LIT_PROP_OPTIONAL = 0x04
};

/// One named value of an object or a setting, identified by the id of its dotted name. This base
/// holds what every kind of value has; CLitProp<T> adds the value. A document holds millions:
/// whatever many of them say alike is shared (LitPropTraits, CLitPropIDServer).
class CLitProperty : public CLitObject {
public:
    explicit CLitProperty(QStringView name);
    explicit CLitProperty(std::int32_t id) : m_nID(id) {}
    CLitProperty(const CLitProperty&) = default;
    CLitProperty& operator=(const CLitProperty&) = delete;
    ~CLitProperty() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitProperty); }
    CLitProperty* Clone() const override = 0;

    std::int32_t GetID() const { return m_nID; }
    /// The dotted name.
    virtual const QString& GetName() const;
    /// Id of the dotted name, under which sets keep the property.
    virtual std::int32_t GetNameID() const;
    const platform::XmlName& GetXmlName() const;

    /// Id, label, flags, marks, order and group of another property.
    CLitProperty& CopyBase(const CLitProperty& other);
    /// Same id, label, flags and marks; place in the grid and limits don't count.
    bool IsSameBase(const CLitProperty& other) const;
    bool IsDifferentBase(const CLitProperty& other) const { return !IsSameBase(other); }
    /// Also the same kind of property with the same value; false for null.
    virtual bool IsEqual(const CLitProperty* other) const;
    virtual bool IsEqual(const CLitProperty* other, double tolerance) const;

    /// Text number of the label.
    virtual void SetLabelId(std::int32_t id);
    std::int32_t GetLabelId() const { return GetTraits().m_nLabelId; }
    /// Labels every property of this id.
    virtual void SetLabel(const QString& text);
    virtual QString GetLabel() const;
    /// "Colour (Actor.Color)"
    QString GetLabelAndName() const;

    std::uint32_t GetFlags() const { return m_nFlags; }
    void SetFlag(LitPropertyFlag flag, bool on) {
        m_nFlags = std::uint16_t(on ? m_nFlags | flag : m_nFlags & ~flag);
    }

    virtual void SetChanged(bool on) { SetFlag(LIT_PROP_CHANGED, on); }
    void ResetChanged() { SetChanged(false); }
    virtual bool IsChanged() const { return m_nFlags & LIT_PROP_CHANGED; }
    virtual void SetAnimatable(bool on) { SetFlag(LIT_PROP_ANIMATABLE, on); }
    virtual bool IsAnimatable() const { return m_nFlags & LIT_PROP_ANIMATABLE; }
    virtual void SetMergeable(bool on) { SetFlag(LIT_PROP_MERGEABLE, on); }
    virtual bool IsMergeable() const { return m_nFlags & LIT_PROP_MERGEABLE; }
    virtual void SetVisible(bool on) { SetFlag(LIT_PROP_VISIBLE, on); }
    virtual bool IsVisible() const { return m_nFlags & LIT_PROP_VISIBLE; }
    /// A property that isn't saved isn't animated either.
    virtual void SetSave(bool on);
    virtual bool ShouldSave() const;

    virtual void SetOrder(std::uint16_t order);
    virtual std::uint16_t GetOrder() const { return GetTraits().m_nOrder; }
    virtual void SetGroup(std::int32_t group);
    virtual std::int32_t GetGroup() const { return GetTraits().m_nGroup; }
    virtual void SetMarks(std::uint8_t marks) { m_nMarks = marks; }
    virtual std::uint8_t GetMarks() const { return m_nMarks; }

    /// What their numbers are in, by the kind of quantity and as plain ones.
    /// @{
    bool HasUnitOf(const CLitProperty& other) const;
    /// For a number that stands for several, in different units.
    void DropUnit();
    /// @}

    /// Only string properties can hold several lines.
    bool IsMultiLine() const { return HasTextKind(TEXT_MULTI_LINE); }

    /// A new interpolator that nobody holds yet, to be wrapped at once in a LitRef; null when the
    /// value can't be interpolated.
    virtual CLitInterpolator* CreateInterpolator(int type) const;

    /// The key's values are named after the property.
    virtual void SaveToRegistry(const platform::RegistryKey& key) const = 0;
    /// False leaves the value as it was.
    virtual bool LoadFromRegistry(const platform::RegistryKey& key) = 0;
    /// True when there was a value to delete.
    virtual bool DeleteRegistryValue(const platform::RegistryKey& key) const;

    /// Appends an element named after the property, unless the property isn't saved.
    virtual void WriteXml(const platform::XmlElement& parent) const = 0;
    /// Reads the child of the parent that is named after the property; false when it isn't there.
    virtual bool ReadXml(const platform::XmlElement& parent,
                         const CLitPropertyContext& context = {}) = 0;

    /// While one lives, `ShouldSave` says yes for every property, or for those that are saved with
    /// neutral values.
    class SaveSwitch {
    public:
        enum Kind { ALL, WITH_NEUTRAL };
        explicit SaveSwitch(Kind kind, bool on = true);
        ~SaveSwitch();
        SaveSwitch(const SaveSwitch&) = delete;
        SaveSwitch& operator=(const SaveSwitch&) = delete;

    private:
        bool& m_switch;
        bool m_bPrevious;
    };

protected:
    enum TextKind : std::uint8_t { TEXT_MULTI_LINE = 0x01, TEXT_LINKED = 0x02 };
    bool HasTextKind(TextKind kind) const { return m_nTextKind & kind; }
    void SetTextKind(TextKind kind, bool on) {
        m_nTextKind = std::uint8_t(on ? m_nTextKind | kind : m_nTextKind & ~kind);
    }

    const LitPropTraits& GetTraits() const { return LitPropTraits::Get(m_nTraits); }
    void SetTraits(const LitPropTraits& traits) {
        m_nTraits = LitPropTraits::Share(traits, m_nTraits);
    }

    /// After a value came from a file, it is written back when the file is saved.
    void MarkRead();

private:
    // In this order the value of a CLitProp<T> begins right behind.
    std::int32_t m_nID;
    std::uint32_t m_nTraits = LitPropTraits::s_nDefault;
    std::uint16_t m_nFlags = LIT_PROP_DEFAULT;
    std::uint8_t m_nMarks = 0;
    std::uint8_t m_nTextKind = 0;
};
