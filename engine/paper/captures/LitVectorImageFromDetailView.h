#pragma once

#include "engine/paper/captures/LitUpdatableCapture.h"
#include "engine/paper/vectorimage/LitVectorImage.h"

/// A vector image of what a saved view shows in the document's detail area. Refreshing it exports
/// that view, and shows the file that is named after the widget. The export writes no file: unless
/// the document brought one, the widget keeps its drawing.
class CLitVectorImageFromDetailView : public CLitVectorImage, public CLitUpdatableCapture {
public:
    explicit CLitVectorImageFromDetailView(CLitVornic* core);

    std::size_t GetObjectSize() const override { return sizeof(CLitVectorImageFromDetailView); }
    CLitVectorImageFromDetailView* Clone() const override {
        return CloneAs<CLitVectorImageFromDetailView>();
    }
    void CopyFrom(const CLitModifiable& source) override;
    void GetModifiers(CLitModifierList& list, bool all) override;

protected:
    bool Capture(CLitViewport& viewport) override;
    QString GetFilePrefix() const override { return QStringLiteral("DetailView_"); }
    QString GetFileExtension() const override { return QStringLiteral(".svg"); }
};
