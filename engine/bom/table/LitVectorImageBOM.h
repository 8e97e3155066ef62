#pragma once

#include "engine/paper/vectorimage/LitVectorImage.h"
#include "engine/vectorize/write/LitBomWriter.h"

#include <map>
#include <optional>
#include <vector>

class CLitBOMPropSet;
template <class Owner>
class LitPropertyTable;

/// "Widget.BOM.Position": the side of the sheet that the table is docked to.
enum LitBomPosition : std::int32_t {
    LIT_BOM_FREE = 0,
    LIT_BOM_BOTTOM = 1,
    LIT_BOM_TOP = 2,
    LIT_BOM_LEFT = 3,
    LIT_BOM_RIGHT = 4
};

/// The bill of materials as a table on the sheet. Every document has one, which its BOM manager
/// holds; it stands in no assembly tree. The table is written to an SVG file in the work folder and
/// read back as the widget's drawing, when it is drawn and out of date.
class CLitVectorImageBOM : public CLitVectorImage {
public:
    /// Millimetres between a docked table and the edges of the sheet.
    static constexpr float MARGIN = 7;

    /// With its drawable and the settings of the document defaults.
    explicit CLitVectorImageBOM(CLitVornic* core);
    ~CLitVectorImageBOM() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitVectorImageBOM); }
    /// There is only one.
    CLitVectorImageBOM* Clone() const override { return nullptr; }
    bool IsCopyable() const override { return false; }
    bool IsServerObject() const override { return true; }
    bool CanRemove() const override { return false; }
    std::uint32_t GetKinds() const override {
        return CLitVectorImage::GetKinds() | LIT_KIND_BOM_VECTOR_IMAGE;
    }

    /// The table
    /// @{
    /// Brings the drawing up to date; it stays as it is when the file can't be written. Changes of
    /// the BOM, of what is visible and of the widget's size are noticed without Invalidate.
    void Rebuild();
    void Invalidate() { m_builtFor.reset(); }
    bool IsFilteredOnCallouts() const { return m_bFilterOnVisibleCallouts; }
    /// @}

    /// Place on the sheet, in millimetres
    /// @{
    bool IsDocked() const { return m_nPosition != LIT_BOM_FREE; }
    /// Empty while the widget is free.
    std::optional<QRectF> GetDockedRect() const;
    /// What a visible, docked table leaves of the sheet, which is given in any unit.
    QRectF GetRemainingSheet(const QRectF& sheet) const;
    /// Above all other widgets.
    void MoveToFront();
    /// @}

    /// Rows, as last built; in millimetres on the sheet
    /// @{
    /// From top to bottom, block after block.
    std::vector<CLitBomWriter::LineRect> GetRows() const;
    /// By BOM id; false when there are none.
    bool GetRowRects(std::map<QString, QRectF>& rects) const;
    std::optional<CLitBomWriter::LineRect> HitTestRow(const QPointF& point) const;
    /// Highlights the row at the point, if model highlighting is on; without a point, none. True
    /// when the highlighted row has changed.
    bool UpdateRowHighlight(const std::optional<QPointF>& point);
    const std::optional<CLitBomWriter::LineRect>& GetHighlightedRow() const { return m_row; }
    /// The parts and assemblies of the highlighted row, and their visible callouts.
    std::vector<CLitKAssyGroup*> CollectRowObjects() const;
    bool IsAssemblyRow() const { return m_bAssemblyRow; }
    /// @}

    /// A docked table can be neither moved nor resized; an empty one can't be picked
    /// @{
    double GetScreenPickDepth(int x, int y) override;
    bool IntersectsScreenBox(const QRectF& box) const override;
    bool IsMouseDraggable() const override { return !IsDocked(); }
    void AppendDragModifiers(CLitModifierList& list) override;
    bool OnMouseDown(CLitViewport* viewport, const QPoint& point) override;
    bool OnAnchorDragStart(CLitAnchor* anchor) override;
    bool CanSnap() const override { return false; }
    /// @}

    /// Properties
    /// @{
    void GetModifiers(CLitModifierList& list, bool all) override;
    /// Place, size and callout filter as the document's settings have them
    /// @{
    void CopySettingsTo(CLitBOMPropSet& settings) const;
    /// Appends the properties that differ from the settings.
    void AppendChanges(const CLitBOMPropSet& settings, CLitPropertyMap& changes);
    /// @}
    /// Among the objects of the object server only.
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    /// A document that doesn't say whether the table is shown leaves that to the user's defaults.
    void ReadVisibility(const platform::XmlElement& element);
    /// The table's file is no part of the document.
    void CollectFileReferences(std::set<QString>&) const override {}
    /// @}

protected:
    bool CanHaveLeader() const override { return false; }
    bool IsResizable() const override { return !IsDocked(); }

private:
    /// What the table follows from, besides the widget's properties.
    struct Inputs {
        bool operator==(const Inputs&) const = default;

        QSizeF m_room;
        std::uint32_t m_nTableRevision = 0;
        std::uint32_t m_nVisibilityVersion = 0;
    };

    static const LitPropertyTable<CLitVectorImageBOM>& GetPlacementProperties();
    static const LitPropertyTable<CLitVectorImageBOM>& GetTableProperties();
    void ApplySettings(const CLitBOMPropSet& settings);
    void OnPositionChanged(std::uint32_t position);
    void OnPercentageChanged(std::int32_t percentage);
    void OnTextHeightChanged(std::uint32_t points);
    /// Writes the table that was laid out last, in that size, to a new file, and shows that.
    bool WriteAndLoad(const QSizeF& size);
    void DeleteImageFile();

    /// Lays out; `m_shownTable` is its state when the drawing was written.
    CLitBomWriter m_writer;
    std::optional<CLitBomWriter> m_shownTable;
    std::optional<Inputs> m_builtFor;
    std::optional<CLitBomWriter::LineRect> m_row;
    bool m_bAssemblyRow = false;

    CLitLogFont m_font;
    LitBomTableColors m_colors;
    LitBomPosition m_nPosition = LIT_BOM_FREE;
    /// Of the sheet's height or width, while docked.
    std::int32_t m_nPercentage = 25;
    bool m_bFilterOnVisibleCallouts = true;
    bool m_bModelHighlighting = true;
    /// The user's default, of which the document says nothing; empty once it says its own.
    std::optional<LitVisibility> m_defaultVisibility;
};

/// The table of the document; null without a core or a BOM manager.
CLitVectorImageBOM* FindBomTable(const CLitVornic* core);
