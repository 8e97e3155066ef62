#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "engine/document/scenemanager/LitIObsSceneManager.h"
#include "engine/paper/LitIObsPaperOutputManager.h"
#include "engine/settings/document/LitPaperProperties.h"
#include "engine/viewport/LitIPaper.h"
#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitManager.h"
#include "sgl/sglVec.h"

#include <optional>

/// The sheet of a document: holds its format, fits it into each viewport, and converts between its
/// millimetres and a viewport's pixels. Both count from the upper left corner, y downwards. The
/// conversions hold whether or not the sheet is shown.
class CLitPaperOutputManager : public CLitDispatcher<CLitIObsPaperOutputManager>,
                               public CLitManager,
                               public CLitPaperProperties,
                               public CLitVornicHandler,
                               public CLitIObsSceneManager,
                               public CLitIPaper {
public:
    /// With the paper of new documents.
    CLitPaperOutputManager();

    std::size_t GetObjectSize() const override { return sizeof(CLitPaperOutputManager); }

    /// Millimetres to pixels. These and their inverses return their input without a viewport, for
    /// one that has no size yet, and when `apply` is false
    /// @{
    static sglVec2f PaperToScreen(const CLitViewport* viewport, const sglVec2f& point,
                                  bool apply = true);
    /// Keeps z.
    static sglVec3f PaperToScreen3(const CLitViewport* viewport, const sglVec3f& point,
                                   bool apply = true);
    /// An integer is truncated.
    template <class Number>
    static Number PaperToScreenLength(const CLitViewport* viewport, Number length,
                                      bool apply = true) {
        return Number(double(length) * GetScale(apply ? viewport : nullptr));
    }
    /// @}

    /// Pixels to millimetres
    /// @{
    static sglVec2f ScreenToPaper(const CLitViewport* viewport, const sglVec2f& point,
                                  bool apply = true);
    static sglVec3f ScreenToPaper3(const CLitViewport* viewport, const sglVec3f& point,
                                   bool apply = true);
    template <std::floating_point Number>
    static Number ScreenToPaperLength(const CLitViewport* viewport, Number length,
                                      bool apply = true) {
        return Number(double(length) / GetScale(apply ? viewport : nullptr));
    }
    /// @}

    /// The paper in force
    /// @{
    /// In millimetres, as it is turned.
    QSizeF GetPaperSize() const override;
    double GetPaperAspect() const;
    /// An id of CLitPaperServer.
    std::int32_t GetPaperFormatId() const;
    QRectF GetPaperExtent(const CLitViewport& viewport) const override;
    /// The nearest place of a rectangle, in pixels, on the sheet. Every window shows all of that,
    /// but the room beside it only while its own shape leaves some.
    QRectF MoveOntoPaper(const QRectF& rect, const CLitViewport& viewport) const;
    /// In whole pixels.
    /// @{
    QSize GetPaperScreenSize(const CLitViewport& viewport) const;
    int GetPaperScreenHeight(const CLitViewport& viewport) const;
    /// @}
    /// @}

    void PublishPaperSize() const override;

    /// Fits the paper into the viewport by its zoom and pan, and notifies observers of a new size.
    void UpdateViewport(CLitViewport* viewport);
    /// Every actor that is a CLitIPaperText.
    void RefreshTexts();
    /// After the paper's properties have changed: all viewports, all texts, and a redraw.
    void RefreshAll();
    /// While a capture is retaken, the paper that it was made on replaces the document's.
    void SetCapture(const std::optional<QSizeF>& paperSize);
    void NotifyPaperChanged(const SPaperChangeInfo& info);

    /// "PaperOutput.size": the format of documents that have no paper keys.
    /// @{
    std::int32_t GetLegacyPaperSize() const;
    void SetLegacyPaperSize(std::int32_t size);
    /// @}
    void ReadXml(const platform::XmlElement& element) override;

    /// Between the first and the last step of a zoom with the wheel.
    bool IsInteractiveZoom() const { return m_bInteractiveZoom; }

    bool UpdatePaperFormat() override;
    void UpdateForViewport(CLitViewport& viewport) override { UpdateViewport(&viewport); }
    void BeginZoom(CLitViewport& viewport) override;
    void EndZoom(CLitViewport& viewport) override;
    void UpdateWidgets() override { RefreshTexts(); }
    float PaperLengthToScreen(float length, const CLitViewport& viewport) const override;
    bool IsPaperPublished() const override { return false; }

    /// These have come or gone: the sheet may need more room, or less.
    void FollowPanels(const std::vector<CLitActor*>& actors);

    void OnActorsAdded(CLitObject* sender, const std::vector<CLitActor*>& actors) override;
    void OnActorsRemoved(CLitObject* sender, const std::vector<CLitActor*>& actors,
                         const std::set<CLitKAssyGroup*>& groups) override;

private:
    /// Pixels in a millimetre; 1 where there is nothing to convert for.
    static double GetScale(const CLitViewport* viewport);
    QSizeF GetOrientedSize() const;
    void SetLegacyFormat();
    void UpdateViewports();
    void MeasureTakenAspect();

    std::optional<QSizeF> m_capturePaper;
    /// The size that observers know.
    std::optional<QSizeF> m_notifiedSize;
    /// A sheet that follows the window gets no narrower than what stands on it.
    double m_dTakenAspect = 0;
    bool m_bInteractiveZoom = false;
};
