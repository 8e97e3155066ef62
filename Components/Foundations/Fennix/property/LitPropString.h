#pragma once

#include "Fennix/property/LitProp.h"

/// A text. The two flags choose its editor in the property grid.
class CLitPropString : public CLitProp<QString> {
public:
    using CLitProp::CLitProp;
    ~CLitPropString() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitPropString); }
    CLitPropString* Clone() const override { return new CLitPropString(*this); }

    /// The text may hold line breaks.
    void SetMultiLine(bool on) { SetTextKind(TEXT_MULTI_LINE, on); }
    /// The text may refer to properties of objects.
    void SetLinkedText(bool on) { SetTextKind(TEXT_LINKED, on); }
    bool IsLinkedText() const { return HasTextKind(TEXT_LINKED); }

    /// Like CopyFrom and IsSameValue, with both flags.
    void CopyString(const CLitPropString& source);
    bool IsSameString(const CLitPropString& other) const;
};

/// The path of a file.
class CLitPropPath : public CLitPropString {
public:
    using CLitPropString::CLitPropString;
    ~CLitPropPath() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitPropPath); }
    CLitPropPath* Clone() const override { return new CLitPropPath(*this); }
};

/// A folder in which files of a kind are looked for, with a description.
class CLitPropDataPath : public CLitPropPath {
public:
    using CLitPropPath::CLitPropPath;
    ~CLitPropDataPath() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitPropDataPath); }
    std::size_t GetMemoryUsage() const override;
    CLitPropDataPath* Clone() const override { return new CLitPropDataPath(*this); }

    const QString& GetDescription() const { return m_description; }
    void SetDescription(const QString& text) { m_description = text; }

    void CopyDataPath(const CLitPropDataPath& source);
    /// The description isn't compared.
    bool IsSameDataPath(const CLitPropDataPath& other) const { return IsSameString(other); }

    void WriteXml(const platform::XmlElement& parent) const override;
    /// Reads nothing into a path that isn't saved.
    bool ReadXml(const platform::XmlElement& parent,
                 const CLitPropertyContext& context = {}) override;

private:
    QString m_description;
};
