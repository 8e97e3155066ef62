/*
 * Refreshes a vector image widget by exporting the detail area through the document's vectorizer.
 * Copying and listing modifiers pass through both bases, the image first and the capture state
 * second. Capture borrows the shared vectorizer for one export, hands it back without panel or
 * results, and only then looks for a file to load.
 */
#include "engine/paper/captures/LitVectorImageFromDetailView.h"

#include "engine/paper/widgets/Lit2dWidgetArea.h"
#include "engine/paper/widgets/LitWidgetFactory.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/vectorize/export/LitVectorizeManager.h"
#include "engine/vectorize/LitVectorImageManager.h"

#include <QFile>

namespace {

const LitWidgetRegistrar<CLitVectorImageFromDetailView, CLitDrawVectorImage> s_detailViews{
    "CLitVectorImageFromDetailView"};

} // namespace

CLitVectorImageFromDetailView::CLitVectorImageFromDetailView(CLitVornic* core)
    : CLitVectorImage(core) {
    m_bPathEditable = false;
}

void CLitVectorImageFromDetailView::CopyFrom(const CLitModifiable& source) {
    CLitVectorImage::CopyFrom(source);
    CopyCaptureFrom(source);
}

void CLitVectorImageFromDetailView::GetModifiers(CLitModifierList& list, bool all) {
    CLitVectorImage::GetModifiers(list, all);
    AppendCaptureModifiers(list, all);
}

bool CLitVectorImageFromDetailView::Capture(CLitViewport&) {
    CLitVectorizeManager* const vectorizer = m_pVornic->GetVectorizeManager();
    if (!vectorizer) return false;
    const CLitVectorizeProperties& settings = vectorizer->GetSettings();
    // Taken over from the settings at each capture, so that the test below judges the present
    // ones.
    vectorizer->m_region = settings.GetRegionSettings();
    vectorizer->m_hlr = settings.GetHLRSettings();
    // With all three off it gives up before the vectorizer gets a panel, and the widget keeps its
    // picture.
    if (!vectorizer->m_hlr.m_bEnable && !vectorizer->m_region.m_bEnable &&
        !settings.GetVectorizeShadowsEnable())
        return false;

    const QString path = BuildFilePath();
    // Without an area, all of the view is drawn.
    vectorizer->SetPanel(FindOrCreateWidgetArea(*m_pVornic, LIT_AREA_DETAIL_VIEW, false));
    const bool exported = vectorizer->Export(path);
    // Reset before the result is looked at, so that a failed export leaves no panel behind either.
    vectorizer->SetPanel(nullptr);
    vectorizer->ReleaseResults();
    // An export that succeeds but leaves no file still counts as a success; the picture stays as
    // it is.
    if (!exported || !QFile::exists(path)) return exported;

    m_pVornic->GetIOManager()->SetResource(path, path);
    // The path can be the same as last time, so the image kept under it has to go before LoadImage
    // asks for it.
    if (CLitVectorImageManager* const images = m_pVornic->GetManager<CLitVectorImageManager>())
        images->RemoveImage(path);
    LoadImage(path);
    KeepImagePath();
    return true;
}
