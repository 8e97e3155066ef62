#pragma once

#include "engine/selection/LitSelection.h"

#include <optional>

class CLitActor;

enum LitFamilyKind : std::int32_t {
    LIT_FAMILY_ANNOTATIONS = 0,
    LIT_FAMILY_CALLOUTS = 1,
    LIT_FAMILY_CAMERAS = 2,
    LIT_FAMILY_COORDINATE_SYSTEMS = 3,
    LIT_FAMILY_CUTTING_PLANES = 4,
    LIT_FAMILY_ENVIRONMENT = 5,
    LIT_FAMILY_INTERSECTION_LINES = 6,
    LIT_FAMILY_LIGHTS = 7,
    LIT_FAMILY_MAGNETIC_LINES = 8,
    LIT_FAMILY_MARKUPS = 9,
    LIT_FAMILY_MEASUREMENTS = 10,
    LIT_FAMILY_PANELS = 11,
    LIT_FAMILY_PATHS = 12,
    LIT_FAMILY_PMI = 13,
    LIT_FAMILY_COUNT
};

/// Empty for an actor that belongs to no family, such as a part.
std::optional<LitFamilyKind> GetFamilyKind(const CLitActor& actor);

/// All objects of one kind in a document. It is named after its kind and never written.
class CLitFamily : public CLitSelection {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitFamily); }
    CLitFamily* Clone() const override;

    using CLitSelection::Assign;
    /// Takes over the kind too.
    virtual CLitFamily& Assign(const CLitFamily& other);

    std::int32_t GetKind() const { return m_nKind; }
    /// Names the family too.
    void SetKind(std::int32_t kind);
    bool HasKnownKind() const { return m_nKind >= 0 && m_nKind < LIT_FAMILY_COUNT; }
    static QString GetKindLabel(std::int32_t kind);

    bool IsFamily() const override { return true; }
    void SaveXml(const platform::XmlElement& /*parent*/,
                 CLitSaveContext* /*context*/) const override {}

private:
    std::int32_t m_nKind = LIT_FAMILY_ANNOTATIONS;
};

/// One line of the bill of materials: the actors with one value of "Actor.BomId". Copies are plain
/// selections.
class CLitBOMItem : public CLitSelection {
public:
    CLitBOMItem() : CLitSelection(true) {}

    QString GetName() const override { return QString(); }
};
