#pragma once

#include "engine/scene/tree/LitModifiable.h"
#include "engine/views/LitIUpdatableCapture.h"

#include <QSizeF>

class CLitActor;
class CLitView;
class CLitViewport;
class LitViewTour;
namespace platform {
class XmlElement;
}

/// Mix-in for a widget whose picture is taken from a saved view. It shows that view for the time
/// of the capture and names the picture's file; the widget takes the picture.
///
/// The widget calls CopyCaptureFrom in its CopyFrom and AppendCaptureModifiers in its GetModifiers.
class CLitUpdatableCapture : public CLitIUpdatableCapture {
public:
    /// In the document's list in use; null when it is gone.
    CLitView* FindView() const;
    /// Which people have made in its place, when it is gone: the only one that has its name. Null
    /// for none.
    CLitView* FindSuccessor() const;
    /// True for an ordinary view of the document, which outlives the capture.
    bool IsLinkedToView() const { return m_bLinkedToView; }
    /// The picture is framed on the document's present paper from now on.
    void SetView(const CLitView& view, bool linked);

    bool Update() override;
    bool LeadsOn() const override;
    void ReleaseView(CLitCmdComposite& step, const std::vector<CLitAssyNode*>& gone) override;
    /// The picture's file, in the document's first data folder or else in its work folder.
    QString BuildFilePath() const;

protected:
    ~CLitUpdatableCapture() = default;

    /// Writes what the viewport shows to the picture's file, and makes that file the widget's
    /// picture and its neutral one. The view is applied and the widget hidden meanwhile.
    virtual bool Capture(CLitViewport& viewport) = 0;
    virtual QString GetFilePrefix() const = 0;
    /// With its dot.
    virtual QString GetFileExtension() const = 0;

    void CopyCaptureFrom(const CLitModifiable& source);
    /// "ViewGuid", "UpdatableCapture.PaperSize" and "UpdatableCapture.LinkedToView".
    void AppendCaptureModifiers(CLitModifierList& list, bool all);
    /// The name of the view, as an attribute of the widget's element.
    /// @{
    void WriteViewName(const platform::XmlElement& element) const;
    void ReadViewName(const platform::XmlElement& element);
    /// @}

private:
    CLitActor& GetCaptureActor();
    const CLitActor& GetCaptureActor() const;
    void ApplyView(const LitViewTour& tour, CLitView& view);

    QString m_viewGuid;
    /// As people knew the view when the picture was taken or saved.
    QString m_viewName;
    /// In millimetres.
    QSizeF m_paperSize{100, 100};
    bool m_bLinkedToView = false;
};
