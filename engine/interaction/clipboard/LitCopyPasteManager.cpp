/*
 * Moves annotations, pictures, files and plain text between a document and the clipboard. Copying
 * gathers the selected actors and what hangs on them, and writes them as XML under a private
 * format; cutting does the same and then removes them in one undoable step. Pasting takes the
 * first format it finds, from the private one down to plain text, and hands it to the matching
 * method. m_nPasted runs through all of these: a successful copy sets it to zero, and pastes use
 * it to number the names of what they insert.
 */
#include "engine/interaction/clipboard/LitCopyPasteManager.h"

#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/labels/LitTextBlock.h"
#include "engine/annotations/text/LitTextMultiplePoints.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitKCmdChangeSelection.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/document/core/LitPropertyText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/interaction/clipboard/LitClipboardObjects.h"
#include "engine/interaction/clipboard/LitCopyFailure.h"
#include "engine/interaction/LitAddAnnotation.h"
#include "engine/paper/images/LitDropFile.h"
#include "engine/scene/anchors/LitAwaitedOwner.h"
#include "engine/scene/group/LitCadPart.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/viewport/LitViewport.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/services/LitClipboard.h"
#include "platform/Texts.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QTextBoundaryFinder>

#include <algorithm>
#include <iterator>
#include <unordered_set>
#include <vector>

namespace {

enum PastingText {
    TEXT_PASTED_IMAGE = 78301,
    TEXT_PASTED_LABEL = 78302,
    TEXT_ALREADY_HERE = 78309,
    TEXT_REFUSED = 70035
};

// Objects that aren't actors, or not of a kind to copy, are passed over silently, so the result
// can be empty although the selection isn't.
std::vector<CLitActor*> CollectCopyable(const CLitSelection& selection) {
    std::vector<CLitActor*> actors;
    for (CLitModifiable* const object : selection.GetList())
        if (auto* const actor = dynamic_cast<CLitActor*>(object); actor && actor->IsCopyPasteKind())
            actors.push_back(actor);
    return actors;
}

/// What is drawn on a photo, and labels that point at nothing else, belong to it: these are all
/// that are attached to some of the actors, and to them alone.
std::vector<CLitActor*> CollectAttached(const CLitVornic& core,
                                        const std::vector<CLitActor*>& actors) {
    // The owners are fixed before the search, so what is attached only to another attached object
    // isn't collected.
    const std::unordered_set<const CLitModifiable*> owners(actors.begin(), actors.end());
    std::vector<CLitActor*> attached;
    for (CLitActor* const actor :
         core.GetSceneManager()->GetActors(LitActorCategory::LIT_COLLABORATIONS)) {
        if (!actor->IsCopyPasteKind() || owners.contains(actor)) continue;
        std::vector<const CLitModifiable*> others;
        // Free anchors and those on the actor itself say nothing about where it belongs. A label
        // with one anchor on a chosen photo and one on a part that isn't chosen has two entries
        // here and stays behind; without the second anchor it would come along.
        for (const auto& [id, anchor] : actor->GetAnchorMap())
            if (const auto* const owner = dynamic_cast<const CLitModifiable*>(anchor->GetOwner());
                !IsFree(*anchor) && owner != actor)
                others.push_back(owner);
        // Without this test for emptiness, all_of would be true for an actor that is attached to
        // nothing, and each free label would be taken.
        if (!others.empty() && std::ranges::all_of(others, [&owners](const CLitModifiable* owner) {
                return owners.contains(owner);
            }))
            attached.push_back(actor);
    }
    return attached;
}

// The types are tried in turn, and what matches none of them is formatted as a number with the
// document's units.
QString FormatMetaValue(const CLitProperty& property, const CLitUnitManager& units) {
    if (const auto* const flag = dynamic_cast<const CLitProp<bool>*>(&property))
        return flag->GetValue() ? QStringLiteral("true") : QStringLiteral("false");
    if (dynamic_cast<const CLitProp<QString>*>(&property))
        return GetPropertyDisplayText(&property, &units);
    if (const auto* const link = dynamic_cast<const CLitProp<CLitLink>*>(&property))
        return link->GetValue().m_strValue;
    if (const auto* const color = dynamic_cast<const CLitPropColor*>(&property))
        return color->GetValue().ToText();
    if (const auto* const time = dynamic_cast<const CLitProp<QDateTime>*>(&property))
        return time->GetValue().toString(QStringLiteral("dd/MM/yyyy HH:mm:ss"));
    return GetNumberDisplayText(property, &units);
}

/// Where the pointer is. After a menu or in a pane it may be anywhere.
QPoint GetPastePoint(const CLitViewport& viewport) {
    // The window's own coordinates start at zero, as those of the pointer do.
    const QRect window({}, viewport.GetSize());
    const QPoint point = viewport.GetCursorPos().value_or(window.center());
    return window.contains(point) ? point : window.center();
}

/// Where its language allows it; the width is in line heights.
QString BreakLines(const QString& text, const CLitLogFont& font, double width) {
    QStringList lines;
    for (const QString& line : text.split(u'\n')) {
        QTextBoundaryFinder places(QTextBoundaryFinder::Line, line);
        // `start` is where the current output line begins, `last` the latest place where it may
        // end. With room for eight characters, "aaa bbb ccc" has places at 4, 8 and 11: the text
        // up to 11 is too wide, so "aaa bbb " is cut off at 8 and "ccc" is left for the end.
        qsizetype start = 0, last = 0;
        while (places.toNextBoundary() >= 0) {
            const qsizetype place = places.position();
            // A single word that is wider than the room has no earlier place to break and stays
            // whole.
            if (last > start &&
                LitTextBlock::MeasureLine(line.sliced(start, place - start), font) > width) {
                lines << line.sliced(start, last - start);
                start = last;
            }
            last = place;
        }
        lines << line.sliced(start);
    }
    return lines.join(u'\n');
}

} // namespace

// Reads the document without testing it, so callers have to do that first. Without an IO manager
// the answer is no.
bool CLitCopyPasteManager::MayAnnotate() const {
    const CLitIOManager* const io = m_pVornic->GetIOManager();
    return io && GetLoadSaveFlags(io->m_record, 2) & LIT_RIGHT_ANNOTATIONS;
}

// To the clipboard

bool CLitCopyPasteManager::Copy(const CLitSelection& selection) {
    if (!m_pVornic) return false;
    QString xml;
    std::vector<std::shared_ptr<const void>> folders;
    try {
        std::vector<CLitActor*> actors = CollectCopyable(selection);
        // Attached objects that are hidden aren't copied on their own account; selected ones are,
        // whether seen or not.
        std::ranges::copy_if(CollectAttached(*m_pVornic, actors), std::back_inserter(actors),
                             [](const CLitActor* actor) { return IsSeen(*actor); });
        xml = WriteClipboardObjects(actors, m_openDocument, folders);
    } catch (...) {
        // The assignment to `xml` comes last in the block, so after a failure it is still empty
        // and the clipboard keeps what it had.
        ReportCopyFailure();
    }
    if (xml.isEmpty()) return false;
    m_nPasted = 0;
    // The clipboard takes over the folders, as the XML may name files in them that have to last
    // beyond this call.
    SetClipboardPrivateText(xml, GetFormatName(), std::move(folders));
    return true;
}

bool CLitCopyPasteManager::Cut(CLitViewport* viewport, const CLitSelection& selection) {
    if (!viewport || !m_pVornic) return false;
    // Only collects at first; nothing leaves the document until the command is pushed, after the
    // copy has succeeded.
    const auto removal = LitMake<CLitCmdChangeActors>(m_pVornic);
    for (CLitActor* const actor : CollectCopyable(selection))
        if (MayAnnotate() && IsPasteableClass(actor->GetClassName())) removal->RemoveActor(actor);
    for (CLitActor* const actor : CollectAttached(*m_pVornic, removal->GetRemoved()))
        removal->RemoveActor(actor);
    // Whatever goes can be pasted again.
    LitValue<CLitSelection> copied;
    // Hidden attached objects would fail the visibility test in Copy, but as part of the selection
    // they pass.
    copied->Assign(selection);
    for (CLitActor* const actor : removal->GetRemoved())
        copied->Add(actor);
    if (!Copy(*copied)) return false;
    // With no right to annotate, or nothing that could be pasted, cutting is just copying.
    if (removal->IsEmpty()) return true;

    // Undo goes backwards: the objects are there again when they are selected.
    const auto step = LitMake<CLitCmdComposite>();
    const auto deselect = LitMake<CLitKCmdChangeSelection>(m_pVornic->GetSelectionManager());
    deselect->SetSelection(*LitMake<CLitSelection>());
    step->AddCommand(deselect);
    step->AddCommand(removal);
    m_pVornic->GetCommandManager()->PushCommand(step);
    m_pVornic->RedrawAll();
    return true;
}

bool CLitCopyPasteManager::CopyMetas(const CLitSelection& selection) const {
    if (!m_pVornic || selection.IsEmpty()) return false;
    const QString lineBreak = QStringLiteral("\r\n");
    QStringList blocks;
    for (const CLitModifiable* const object : selection.GetList()) {
        QStringList lines{object->GetDisplayName()};
        for (const auto& [id, property] : LitGetMetaProperties(*object))
            lines << property->GetName() + u' ' +
                         FormatMetaValue(*property, *m_pVornic->GetUnitManager());
        // Counted before the block is added. Each block but the last ends in an extra break, which
        // makes an empty line between objects: "A", "Size 3", an empty line, "B", "Size 4". A last
        // object without properties keeps its break as well.
        const bool isLast = std::size_t(blocks.size()) + 1 == selection.GetCount();
        blocks << lines.join(lineBreak) + (isLast && lines.size() > 1 ? QString() : lineBreak);
    }
    SetClipboardText(blocks.join(lineBreak));
    return true;
}

// From the clipboard

bool CLitCopyPasteManager::Paste(CLitViewport* viewport) {
    if (!viewport || !m_pVornic || !MayAnnotate()) return false;
    // A format that is present decides: if its paste fails, the later ones aren't tried. Objects
    // therefore come before any picture or text that lies on the clipboard with them.
    if (const std::optional<QString> xml = GetClipboardPrivateText(GetFormatName()))
        return PasteObjects(*viewport, *xml);
    if (!IsPastingRestricted())
        if (const std::optional<QImage> picture = GetClipboardImage())
            return PastePicture(*viewport, *picture);
    if (const std::optional<QStringList> files = GetClipboardFileList())
        return PasteImageFiles(*viewport, *files);
    return PasteText(*viewport, GetClipboardText().value_or(QString()));
}

bool CLitCopyPasteManager::PasteObjects(CLitViewport& viewport, const QString& xml) {
    LitPastedObjects objects(viewport);
    const bool hasObjects = objects.Load(xml, m_openDocument);
    if (objects.AreRefused()) m_pVornic->ShowStatus(platform::text(TEXT_REFUSED));
    if (!hasObjects) {
        if (objects.AreKnown()) m_pVornic->ShowStatus(platform::text(TEXT_ALREADY_HERE));
        // Also needed when nothing is inserted, since marks may have been left out for want of
        // their panels.
        objects.TellOfChangedParts();
        return false;
    }
    // After a copy within the same document the first paste gets 1 and the second 2. Where no
    // source has its name here, the number goes back to 0.
    m_nPasted = objects.HasNameCollision() ? m_nPasted + 1 : 0;
    objects.Insert(m_nPasted);
    objects.TellOfChangedParts();
    return true;
}

bool CLitCopyPasteManager::PastePicture(CLitViewport& viewport, const QImage& picture) {
    if (picture.isNull()) return false;
    const QString folder = m_pVornic->GetIOManager()->GetPictureFolder();
    const QDir besideDocument = QFileInfo(m_pVornic->GetDocumentPath()).dir();
    // An earlier paste may have left a file that its widget still shows.
    QString name;
    // Counts on a copy, as the file's number may run ahead of the widget's. With m_nPasted at 2
    // and files 2 and 3 present, the file gets 4 and the widget is still named with 2.
    int number = m_nPasted;
    do
        name = platform::text(TEXT_PASTED_IMAGE).arg(number++) + QStringLiteral(".bmp");
    while (QFileInfo::exists(folder + u'/' + name) || besideDocument.exists(name));
    const QString path = folder + u'/' + name;
    // The picture has to be on disk before it can be dropped like any other image file.
    return WriteClipboardImage(picture, path) && PasteImageFiles(viewport, {path});
}

bool CLitCopyPasteManager::PasteImageFiles(CLitViewport& viewport, const QStringList& paths) {
    const QStringList failed =
        DropFiles(viewport, GetPastePoint(viewport), paths, [this](CLitActor& widget) {
            widget.SetDisplayName(platform::text(TEXT_PASTED_IMAGE).arg(m_nPasted++));
        });
    // One file that worked is enough for success; an empty list gives false.
    return failed.size() < paths.size();
}

bool CLitCopyPasteManager::PasteText(CLitViewport& viewport, const QString& text) {
    // Many programs end the last line, too.
    const qsizetype end = text.lastIndexOf(QRegularExpression(QStringLiteral("[^\\r\\n]"))) + 1;
    if (end == 0) return false;
    QString lines = text.first(end);
    // Called up to three times for one paste. It reads `lines` by reference, so a later call sees
    // the broken text, and m_nPasted changes only at the end, so each attempt has the same name.
    const auto make = [&](const QPointF& point) {
        LitRef<CLitTextMultiplePoints> label = CLitTextMultiplePoints::CreatePastedLabel(
            &viewport, point.toPoint(), lines, platform::text(TEXT_PASTED_LABEL).arg(m_nPasted));
        if (!label) return label;
        label->SetLinkedPropertyName(LIT_OWN_TEXT.toString());
        m_pVornic->GetPropertyManager()->ApplyCurrentStyle(label.get(), 0);
        return label;
    };
    // Without a layout the box is empty, and the label is then neither broken nor moved.
    const auto measure = [&](const CLitText& label) {
        const auto layout = label.GetDrawText()->LayOutInWindow(&viewport);
        return layout ? layout->ToWindow(layout->GetBox()) : QRectF();
    };
    const QPointF cursor = GetPastePoint(viewport);
    LitRef<CLitTextMultiplePoints> label = make(cursor);
    if (!label) return false;
    // How much room it needs is known only now.
    QRectF box = measure(*label);
    if (const double room = LitGetSeenRoom(viewport, {}).width(); box.width() > room) {
        constexpr double MARGINS = 0.5;
        CLitDrawText& drawn = *label->GetDrawText();
        // Turns the room into line heights, as BreakLines wants it: 600 wide at a line height of
        // 20 gives 30, less the margins 29.5.
        lines = BreakLines(lines, drawn.GetFont(),
                           room / drawn.GetTextExtent(viewport).m_fLineHeight - MARGINS);
        label = make(cursor);
        box = measure(*label);
    }
    const QRectF place = LitPlaceSideBySide(box, 1, LitGetSeenRoom(viewport, box.size())).front();
    // Shifts the point by as much as the box has to move, which keeps the label's offset from it.
    // A box at x = 900 that belongs at 800 puts the new label 100 further left.
    if (!box.isEmpty() && place != box) label = make(cursor + place.topLeft() - box.topLeft());
    // Only the final label gets here; the earlier attempts were just for measuring.
    AddAnnotationWithFade(*label);
    ++m_nPasted;
    return true;
}
