/*
 * Retakes the selected pictures and makes that undoable. RefreshCaptures first leads pictures
 * whose view is gone to a view of the same name, then takes each again, and finally reports those
 * that it has left out. RetakenPictures does its work before it is pushed: Retake takes the
 * picture at once and notes the paths before and after, while Apply and Swap only move those paths
 * between the widgets, the views and the command.
 */
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/edit/LitNoteEdited.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/paper/captures/LitUpdatableCapture.h"
#include "engine/paper/captures/LitVectorImageFromDetailView.h"
#include "engine/paper/widgets/Lit2dWidgetPanelPaperSpace.h"
#include "engine/storage/io/LitFList.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitUICommands.h"
#include "engine/views/LitView.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropString.h"
#include "platform/Prompts.h"
#include "platform/TellLater.h"
#include "platform/Texts.h"

#include <algorithm>

namespace {

constexpr int TEXT_VIEWS_GONE = 70012, TEXT_DRAWINGS_KEPT = 70024;

/// Pictures that have been taken again. Views that keep which picture it was keep the new one.
class RetakenPictures : public CLitCommand {
public:
    std::size_t GetObjectSize() const override { return sizeof(RetakenPictures); }
    std::size_t GetMemoryUsage() const override { return m_pictures.capacity() * sizeof(Picture); }

    void Retake(CLit2dWidgetPanelPaperSpace& widget, CLitIUpdatableCapture& capture) {
        // GetPath returns a clone, so this stays the former path while Update changes the widget.
        const LitRef<CLitProperty> before = GetPath(widget);
        // After a failure or with an unchanged path nothing is noted, and the command may stay
        // empty.
        if (!capture.Update()) return;
        const LitRef<CLitProperty> after = GetPath(widget);
        if (after && after->IsEqual(before.get())) return;
        // The widget's own entry comes first, then one for each view that has a record of the
        // path. With three views of which one has such a record, there are two entries.
        m_pictures.push_back({&widget, nullptr, after, before});
        for (const LitRef<CLitView>& view : widget.GetVornic()->GetViewportManager()->GetViews())
            if (const auto record = view->GetRecord(widget, widget.GetImagePathPropertyId()))
                m_pictures.push_back({&widget, view, after, record});
    }
    bool IsEmpty() const { return m_pictures.empty(); }

    // Sets the targets, whichever way they point. After a retake from a.jpg to a_2.jpg the target
    // is a_2.jpg; after Swap it is a.jpg.
    bool Apply() override {
        for (const auto& [widget, view, target, before] : m_pictures) {
            // A widget that had no path before has a null target after Swap, and keeps the path
            // that it has.
            if (!target) continue;
            const std::int32_t id = widget->GetImagePathPropertyId();
            if (view) {
                LitNoteEdited(view->GetVornic(), view->GetName());
                view->SetRecord(*widget, id, target);
            } else if (const LitRef<CLitIModifier> path = widget->FindModifier(id, true)) {
                LitNoteEditedContent(*widget);
                // The modifier gets a clone, so the noted target stays apart from what the widget
                // does with it.
                path->Apply(LitClone(*target).get());
                widget->KeepImagePath();
            }
        }
        return true;
    }
    bool Swap() override {
        for (Picture& picture : m_pictures)
            std::swap(picture.m_target, picture.m_before);
        return true;
    }
    // Nothing to do, as Retake has already noted both states.
    void Capture() override {}

private:
    // The references keep widget and view alive for as long as the command may need them.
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

/// The picture is of that view from now on, and leads there if it has led to its former one.
void LeadTo(const CLitView& view, CLit2dWidgetPanelPaperSpace& picture, CLitPropertyMap& values) {
    const QString scheme = QStringLiteral("view://");
    const auto ident = LitMake<CLitPropString>(u"ViewGuid");
    // The values only go into the map, so the picture still has its former view here, against
    // which its link is compared below.
    const LitRef<CLitProperty> former = picture.GetPropertyById(ident->GetNameID());
    ident->SetValue(view.GetName());
    values.SetProperty(&picture, ident);
    const auto* const text = dynamic_cast<const CLitPropString*>(former.get());
    if (!text || picture.GetLink().m_strValue != scheme + text->GetValue()) return;
    // A copy of the whole link, so that only its address changes.
    CLitLink target = picture.GetLink();
    target.m_strValue = scheme + view.GetName();
    const auto link = LitMake<CLitProp<CLitLink>>(u"Link");
    link->SetValue(target);
    values.SetProperty(&picture, link);
}

} // namespace

bool CLitUICommands::HasCaptures() const {
    return std::ranges::any_of(GetSelectedActors(), [](const CLitActor* actor) {
        return dynamic_cast<const CLitIUpdatableCapture*>(actor);
    });
}

void CLitUICommands::RefreshCaptures() {
    const platform::TellLater messages;
    // Collected first, because the changed views have to be in force before the first picture is
    // taken.
    std::vector<std::pair<CLit2dWidgetPanelPaperSpace*, CLitUpdatableCapture*>> pictures;
    QStringList orphans, drawings;
    const auto lead = LitMake<CLitCmdChangePropertyMap>(m_pCore->GetPropertyManager());
    for (CLitActor* const actor : GetSelectedActors()) {
        auto* const widget = dynamic_cast<CLit2dWidgetPanelPaperSpace*>(actor);
        auto* const capture = dynamic_cast<CLitUpdatableCapture*>(actor);
        if (!capture || !widget) continue;
        // Their lines would be computed for minutes, and nothing writes them.
        if (dynamic_cast<const CLitVectorImageFromDetailView*>(actor)) {
            drawings << widget->GetDisplayName();
            continue;
        }
        // Null also while the picture's own view exists. So there are three cases: a successor is
        // taken over, an existing view is kept, and a picture with neither is reported and
        // skipped.
        const CLitView* const successor = capture->FindSuccessor();
        if (successor)
            LeadTo(*successor, *widget, lead->GetMap());
        else if (!capture->FindView()) {
            orphans << widget->GetDisplayName();
            continue;
        }
        pictures.emplace_back(widget, capture);
    }
    CLitCommandManager& history = *m_pCore->GetCommandManager();
    const bool isLed = !lead->GetMap().IsEmpty();
    // Pushed before the retakes: Update finds the view by the identifier that this command sets,
    // and would fail with the former one.
    if (isLed) history.PushCommand(lead);
    const auto step = LitMake<RetakenPictures>();
    for (const auto& [widget, capture] : pictures)
        step->Retake(*widget, *capture);
    // Chained only if the command with the new views was pushed just before; otherwise this step
    // stands alone.
    step->SetChained(isLed);
    if (!step->IsEmpty()) history.PushCommand(step);
    if (!orphans.isEmpty()) platform::tell(platform::text(TEXT_VIEWS_GONE, {orphans.join(u'\n')}));
    if (!drawings.isEmpty())
        platform::tell(platform::text(TEXT_DRAWINGS_KEPT, {drawings.join(u'\n')}));
}
