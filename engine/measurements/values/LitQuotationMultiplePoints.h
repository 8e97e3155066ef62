#pragma once

#include "engine/annotations/labels/LitDrawTextToCofG.h"
#include "engine/annotations/text/LitTextMultiplePoints.h"
#include "engine/measurements/base/LitQuotation.h"
#include "engine/measurements/values/LitQuantity.h"

/// Base of the labels that show the total of a quantity over the parts of all their anchors.
/// Whoever makes one gives it the number, unless the parts can tell. Strings stand around it,
/// parted by blanks; there are no symbols.
class CLitQuotationMultiplePoints : public CLitTextMultiplePoints {
public:
    using Drawable = CLitDrawTextToCofG;

    std::size_t GetObjectSize() const override { return sizeof(CLitQuotationMultiplePoints); }
    CLitQuotationMultiplePoints* Clone() const override = 0;
    std::uint32_t GetKinds() const override { return LIT_KINDS_MEASUREMENT; }
    bool IsTextActor() const override { return false; }

    virtual const LitQuantity& GetQuantity() const = 0;
    /// The label. Without a drawable these keep nothing
    /// @{
    /// In the engine's unit.
    void SetValue(float value);
    /// With the name of its unit.
    const QString& GetValueText() const { return m_strValue; }
    void SetSymbolString(LitSymbolPlace place, const QString& string);
    void SetPreString(const QString& string) { SetSymbolString(LIT_SYMBOL_PRE, string); }
    /// Ignored: the label is composed.
    void SetString(const QString&) override {}
    void SetLinkedParentLevel(std::int32_t) override {}
    /// @}

    void UpdateFromAnchors() override;
    void OnLocationChanged(CLitKAssyGroup* group, CLitPropLocation* location) override;
    void UpdateForView(const LitViewProjection& projection) override;
    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;
    bool MoveStoredValue(CLitProperty& value, const sglMatrixf& place) const override {
        return GetQuantity().MoveLength(value, place) ||
               CLitTextMultiplePoints::MoveStoredValue(value, place);
    }
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;

protected:
    explicit CLitQuotationMultiplePoints(CLitVornic* core);

    void OnTargetsChanged() override { GetQuantity().ReplaceNumber(*this); }

private:
    const LitPropertyTable<CLitQuotationMultiplePoints>& GetTotalProperties() const;
    void UpdateText();
    void Measure();
    /// What has waited for the next frame.
    void MeasureNow();

    QString m_strValue;
    // Parts that move together each say so: they are measured once, before the next frame or the
    // first reader.
    bool m_bMeasureLater = false;
};

class CLitQuotationVolumeMultiplePoints : public CLitQuotationMultiplePoints {
public:
    explicit CLitQuotationVolumeMultiplePoints(CLitVornic* core)
        : CLitText(core), CLitQuotationMultiplePoints(core) {}

    CLitQuotationVolumeMultiplePoints* Clone() const override { return CloneMeasurement(*this); }
    const LitQuantity& GetQuantity() const override { return LIT_VOLUME; }
};

class CLitQuotationAreaMultiplePoints : public CLitQuotationMultiplePoints {
public:
    explicit CLitQuotationAreaMultiplePoints(CLitVornic* core)
        : CLitText(core), CLitQuotationMultiplePoints(core) {}

    CLitQuotationAreaMultiplePoints* Clone() const override { return CloneMeasurement(*this); }
    const LitQuantity& GetQuantity() const override { return LIT_AREA; }
};

class CLitQuotationPipeLengthMultiplePoints : public CLitQuotationMultiplePoints {
public:
    explicit CLitQuotationPipeLengthMultiplePoints(CLitVornic* core)
        : CLitText(core), CLitQuotationMultiplePoints(core) {}

    CLitQuotationPipeLengthMultiplePoints* Clone() const override {
        return CloneMeasurement(*this);
    }
    const LitQuantity& GetQuantity() const override { return LIT_PIPE_LENGTH; }
};
