#pragma once

#include "engine/measurements/base/LitDrawQuotation.h"
#include "engine/measurements/base/LitQuotation.h"
#include "engine/measurements/values/LitQuantity.h"

/// A label that holds a measured number.
class CLitDrawValue : public CLitDrawText {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitDrawValue); }
    CLitDrawValue* Clone() const override { return CloneLabel(*this); }
    void CopyFrom(const CLitModifiable& source) override;
    /// It always shows the measurement.
    void SetLinkedObject(CLitModifiable*) override {}

    /// -1 until it is known.
    float m_fValue = -1;
};

/// Base of the labels that show a quantity of the part that anchor 0 lies on. Whoever makes one
/// gives it the number, unless the part can tell.
class CLitQuotationProperty : public CLitQuotation {
public:
    using Drawable = CLitDrawValue;
    using CLitQuotation::CLitQuotation;

    virtual const LitQuantity& GetQuantity() const = 0;
    /// In the engine's unit.
    void SetValue(float value);

    /// The end of the leader, as texts have it.
    LitRef<CLitIModifier> MakeExtremityEndModifier() override;
    bool MoveStoredValue(CLitProperty& value, const sglMatrixf& place) const override {
        return GetQuantity().MoveLength(value, place) ||
               CLitQuotation::MoveStoredValue(value, place);
    }
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;

protected:
    const Table& GetMeasureProperties() const override;
    void FollowAnchors() override;
    void OnTargetsChanged() override { GetQuantity().ReplaceNumber(*this); }
    std::optional<QString> FormatValue(const CLitUnitManager& units) const override;
    CLitUnit::Type GetValueUnit() const override { return GetQuantity().m_nUnit; }
};

class CLitQuotationVolume : public CLitQuotationProperty {
public:
    using CLitQuotationProperty::CLitQuotationProperty;

    CLitQuotationVolume* Clone() const override { return CloneMeasurement(*this); }
    const LitQuantity& GetQuantity() const override { return LIT_VOLUME; }
};

class CLitQuotationArea : public CLitQuotationProperty {
public:
    using CLitQuotationProperty::CLitQuotationProperty;

    CLitQuotationArea* Clone() const override { return CloneMeasurement(*this); }
    const LitQuantity& GetQuantity() const override { return LIT_AREA; }
};

class CLitQuotationPipeLength : public CLitQuotationProperty {
public:
    using CLitQuotationProperty::CLitQuotationProperty;

    CLitQuotationPipeLength* Clone() const override { return CloneMeasurement(*this); }
    const LitQuantity& GetQuantity() const override { return LIT_PIPE_LENGTH; }
};
