#pragma once

#include "engine/annotations/lines/LitActorRows.h"
#include "engine/paper/vectorimage/LitDrawVectorImageBase.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropString.h"

#include <algorithm>
#include <cmath>

/// Rows that the property tables of vector images on the sheet and in the scene have in common.
///
/// Values are applied in the order of the rows. A shape switches the aspect lock on, the lock
/// decides whether a height counts, and a new file resets the zoom and the line scale: so tables
/// list the shape, then the lock, then the file and the size, then the scales.
template <class Image>
struct LitVectorImageRows {
    using Table = LitPropertyTable<Image>;
    using Base = CLitDrawVectorImageBase;

    enum Label : std::int32_t {
        LABEL_COLOR = 10711,
        LABEL_FILE = 11561,
        LABEL_RECTANGLE = 11570,
        LABEL_SHAPE = 11572,
        LABEL_SCALE = 11573,
        LABEL_CIRCUMSCRIBED = 11580,
        LABEL_INSCRIBED = 11581,
        LABEL_LINE_WIDTH = 11582
    };

    /// Null without a drawable.
    static Base* GetBase(Image& image) { return image.GetDrawable(); }

    /// For a shape that has the drawing's proportions. Where somebody edits, it has to be changed
    /// as a property: the document then keeps the lock, and the size that follows from it.
    static LitRef<CLitProperty> MakeLock() {
        const auto lock = LitMake<CLitProp<bool>>(u"VectorImage.KeepAspectRatio");
        lock->SetValue(true);
        return lock;
    }

    static void AddShape(Table& table) {
        table
            .Add(
                MakeChoicePrototype(u"VectorImage.Shape",
                                    {.m_nLabel = LABEL_SHAPE, .m_nOff = LIT_PROP_ANIMATABLE},
                                    {LABEL_RECTANGLE, LABEL_CIRCUMSCRIBED, LABEL_INSCRIBED}),
                [](Image& image) {
                    return GetBase(image) ? GetBase(image)->m_nShape : LIT_VECTOR_RECTANGLE;
                },
                [](Image& image, std::uint32_t shape) {
                    if (GetBase(image) && shape <= LIT_VECTOR_INSCRIBED &&
                        LitVectorShape(shape) != GetBase(image)->m_nShape)
                        image.OnShapeChanged(LitVectorShape(shape));
                })
            .When([](Image& image) {
                const auto* const drawable = image.GetDrawable();
                return drawable && (drawable->m_bBackground || drawable->m_border->m_bBorder);
            });
    }

    static typename Table::Rows AddFile(Table& table) {
        return table.Add(MakePropertyPrototype<CLitPropPath>(u"VectorImage.Filepath", {LABEL_FILE}),
                         &Image::GetFilePath, &Image::OnFilePathChanged);
    }

    /// The zoom and the line scale.
    static void AddScales(Table& table) {
        static constexpr std::uint8_t LEAST = 10, MOST = 100;
        table.Add(
            MakePropertyPrototype<CLitPropUChar, LitPlainUnit::Percent>(u"VectorImage.Scale",
                                                                        {LABEL_SCALE}, LEAST, MOST),
            [](Image& image) -> std::optional<std::uint8_t> {
                if (!GetBase(image)) return {};
                return std::uint8_t(GetBase(image)->m_fZoom);
            },
            [](Image& image, std::uint8_t percent) {
                if (GetBase(image)) GetBase(image)->m_fZoom = std::clamp(percent, LEAST, MOST);
            });
        table.Add(
            MakePropertyPrototype<CLitPropNumerical<float>, LitPlainUnit::Share>(
                u"VectorImage.Scale.Line", {LABEL_LINE_WIDTH}),
            [](Image& image) { return GetBase(image) ? GetBase(image)->m_fLineScale : 1; },
            [](Image& image, float scale) {
                if (GetBase(image) && std::isfinite(scale)) image.OnLineScaleChanged(scale);
            });
    }

    /// After the file has been read again, with the scale for the drawing that was there before.
    /// Where a correction has changed its size, the lines grow or shrink with all else, also at
    /// rest.
    static void RestoreLineScale(Image& image, float scale, const QSizeF& former) {
        const QSizeF& size = GetBase(image)->GetDrawingSize();
        // The other side of the image follows, or is as it was.
        const double growth = former.isEmpty() || size.isEmpty() ? 1
                              : image.KeepsAspectRatio()         ? former.width() / size.width()
                                                                 : former.height() / size.height();
        const bool isResized = std::abs(growth - 1) > 1e-4;
        image.OnLineScaleChanged(isResized ? float(scale * growth) : scale);
        if (isResized) image.AddNeutralProperty(GetLineScaleId());
    }

    /// Once the image has the values of its element. The file may have been corrected since the
    /// document was saved.
    static void ReadDrawingSize(Image& image, const platform::XmlElement& element) {
        Base* const drawable = GetBase(image);
        const QSizeF former = Base::ReadDrawingSize(element);
        if (!drawable || former.isEmpty()) return;
        if (!drawable->GetGroup())
            drawable->SetDrawingSize(former);
        else if (image.HasNeutralProperty(GetLineScaleId()))
            RestoreLineScale(image, drawable->m_fLineScale, former);
    }

    static std::int32_t GetLineScaleId() {
        static const std::int32_t s_nId =
            CLitPropIDServer::Instance().GetID(u"VectorImage.Scale.Line");
        return s_nId;
    }

    static void AddBackground(Table& table) {
        constexpr std::int32_t GROUP = 6;
        table.AddField(MakePropertyPrototype<CLitProp<bool>>(u"VectorImage.BackGround.Enable",
                                                             {LIT_LABEL_SHOW, GROUP, 0}),
                       GetBase, &Base::m_bBackground);
        const std::size_t details = table.GetSize();
        table.AddField(MakePropertyPrototype<CLitPropUChar>(u"VectorImage.BackGround.Opacity",
                                                            {LIT_LABEL_OPACITY, GROUP}),
                       GetBase, &Base::m_nBackgroundOpacity);
        table.AddField(MakePropertyPrototype<CLitPropColor>(u"VectorImage.BackGround.Color",
                                                            {LABEL_COLOR, GROUP}),
                       GetBase, &Base::m_backgroundColor);
        table.Since(details).When(
            [](Image& image) { return GetBase(image) && GetBase(image)->m_bBackground; });
    }
};
