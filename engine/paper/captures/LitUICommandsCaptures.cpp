#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/paper/widgets/Lit2dWidgetPanelPaperSpace.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitIUpdatableCapture.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitModifier.h"

#include <algorithm>

namespace {

/// Pictures that have been taken again. Views that keep which picture it was keep the new one.
class RetakenPictures : public CLitCommand {
public:
    std::size_t GetObjectSize() const override { return sizeof(RetakenPictures); }
    std::size_t GetMemoryUsage() const override { return m_pictures.capacity() * sizeof(Picture); }

    void Retake(CLit2dWidgetPanelPaperSpace& widget, CLitIUpdatableCapture& capture) {
        const LitRef<CLitProperty> before = GetPath(widget);
        if (!capture.Update()) return;
        const LitRef<CLitProperty> after = GetPath(widget);
        if (after && after->IsEqual(before.get())) return;
        m_pictures.push_back({&widget, nullptr, after, before});
        for (const LitRef<CLitView>& view : widget.GetVornic()->GetViewportManager()->GetViews())
            if (const auto record = view->GetRecord(widget, widget.GetImagePathPropertyId()))
                m_pictures.push_back({&widget, view, after, record});
    }
    bool IsEmpty() const { return m_pictures.empty(); }

    bool Apply() override {
        for (const auto& [widget, view, target, before] : m_pictures) {
            if (!target) continue;
            const std::int32_t id = widget->GetImagePathPropertyId();
            if (view) {
                LitNoteEdited(view->GetVornic(), view->GetName());
                view->SetRecord(*widget, id, target);
            } else if (const LitRef<CLitIModifier> path = widget->FindModifier(id, true)) {
                LitNoteEdited(*widget);
                path->Apply(LitClone(*target).get());
                widget->AddNeutralProperty(id);
            }
        }
        return true;
    }
    bool Swap() override {
        for (Picture& picture : m_pictures)
            std::swap(picture.m_target, picture.m_before);
        return true;
    }
    void Capture() override {}

private:
    struct Picture {
        LitRef<CLit2dWidgetPanelPaperSpace> m_widget;
        /// Null for the widget itself.
        LitRef<CLitView> m_view;
        LitRef<CLitProperty> m_target;
        LitRef<CLitProperty> m_before;
    };

    static LitRef<CLitProperty> GetPath(const CLit2dWidgetPanelPaperSpace& widget) {
        const LitRef<CLitProperty> path = widget.GetPropertyById(widget.GetImagePathPropertyId());
        return path ? LitClone(*path) : nullptr;
    }

    std::vector<Picture> m_pictures;
};

} // namespace

bool CLitUICommands::HasCaptures() const {
    return std::ranges::any_of(GetSelectedActors(), [](const CLitActor* actor) {
        return dynamic_cast<const CLitIUpdatableCapture*>(actor);
    });
}

void CLitUICommands::RefreshCaptures() {
    const auto step = LitMake<RetakenPictures>();
    for (CLitActor* const actor : GetSelectedActors()) {
        auto* const widget = dynamic_cast<CLit2dWidgetPanelPaperSpace*>(actor);
        if (auto* const capture = dynamic_cast<CLitIUpdatableCapture*>(actor); capture && widget)
            step->Retake(*widget, *capture);
    }
    if (!step->IsEmpty()) m_pCore->GetCommandManager()->PushCommand(step);
}
