/*
 * Writes actors as XML for the clipboard and makes objects of such text in the same or another
 * document. Beside the copies the text carries what a reader needs to understand them: files,
 * links, quotes, units, definitions, parts and the sheet. LitPastedObjects works in two steps that
 * share m_context. Load translates names and sizes, leaves out what is known or has lost its
 * panel, and creates the objects; Insert adds them to the document, resolves their anchors and
 * finds places for them. Insert relies on what a successful Load has left behind.
 */
#include "engine/interaction/clipboard/LitClipboardObjects.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitTrack.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/annotations/curves/LitActorCurvePolyline.h"
#include "engine/annotations/labels/LitDrawText.h"
#include "engine/annotations/labels/LitViewProjection.h"
#include "engine/annotations/text/LitText.h"
#include "engine/commands/edit/LitCmdAddDefinitions.h"
#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/edit/LitCmdChangePropertyMap.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdFade.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/factories/LitOtherUserValues.h"
#include "engine/geometry/LitNewId.h"
#include "engine/geometry/math/LitFrameForm.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/interaction/clipboard/LitClipboardQuotes.h"
#include "engine/measurements/base/LitChangedParts.h"
#include "engine/measurements/base/LitDrawQuotation.h"
#include "engine/measurements/base/LitFormerSizes.h"
#include "engine/measurements/base/LitQuotation.h"
#include "engine/paper/LitFitToSheet.h"
#include "engine/paper/LitPaperOutputManager.h"
#include "engine/paper/widgets/Lit2dWidgetPanel.h"
#include "engine/render/images/LitChosenPicture.h"
#include "engine/render/images/LitTextureManager.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/scene/tree/LitTextReference.h"
#include "engine/selection/LitBranches.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/settings/document/LitPaperServer.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitPresentState.h"
#include "engine/storage/io/LitSaveContext.h"
#include "engine/storage/package/LitLinkedPackages.h"
#include "engine/storage/readers/LitDocumentVersion.h"
#include "engine/storage/readers/LitFormerNodes.h"
#include "engine/viewport/LitViewport.h"
#include "engine/views/LitSamePlace.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/net/LitURI.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"
#include "Fennix/services/LitAppInfo.h"
#include "platform/Texts.h"

#include <QRandomGenerator>
#include <QScopedValueRollback>
#include <QSet>

#include <algorithm>
#include <functional>
#include <iterator>
#include <limits>
#include <numbers>
#include <optional>
#include <set>
#include <unordered_map>
#include <utility>

namespace {

constexpr int TEXT_COPY_OF = 78300;
/// Digits behind the name of a copy, which keep it apart from its source.
constexpr int COPY_DIGITS = 6;
// Load compares this with the type of the server element and refuses text that has another one.
constexpr char CLIPBOARD_SERVER[] = "CLitServerModifiable";
constexpr char CLIPBOARD_FILES[] = "Files";
constexpr char CLIPBOARD_LINKS[] = "Links";
constexpr char CLIPBOARD_QUOTES[] = "Quotes";
constexpr char CLIPBOARD_UNITS[] = "Units";
constexpr char CLIPBOARD_DEFINITIONS[] = "Definitions";
constexpr char CLIPBOARD_PARTS[] = "Parts";
constexpr char CLIPBOARD_SOURCE[] = "Source";
// This element is there only if a copy is attached to a part or quotes something. Without it
// FindParts leaves all names as they are.
constexpr char CLIPBOARD_PRODUCT[] = "Product";
constexpr char CLIPBOARD_SHEET[] = "Sheet";
// If it equals that of the open document, parts have the same identifiers on both sides and
// FindParts has nothing to translate.
constexpr char FILE_IDENT[] = "FileIdent";

/// The highest one that the actor has at any time of the animation.
std::uint8_t GetHighestOpacity(const CLitActor& actor) {
    // The present value counts along with the keys. An actor that is at 0 now and has keys of 0,
    // 255 and 128 gives 255.
    std::uint8_t opacity = actor.GetAlpha();
    const CLitTrack* const track =
        actor.GetTrack(CLitPropIDServer::Instance().GetID(u"Actor.Alpha"));
    if (track && track->GetKeyMap())
        for (const auto& [time, key] : track->GetKeyMap()->GetKeys())
            if (const auto* const value = dynamic_cast<const CLitPropUChar*>(key->GetValue()))
                opacity = std::max(opacity, value->GetValue());
    return opacity;
}

/// What the animation has only faded out isn't hidden.
bool IsSeenAtAnyTime(const CLitActor& actor) {
    return IsSeen(actor) || (actor.IsVisible() && GetHighestOpacity(actor) != 0);
}

LitRef<CLitActor> CloneForClipboard(const CLitActor& actor) {
    // These switches are static and apply to whatever is cloned meanwhile, so the rollbacks
    // restore them however the function is left. Properties and tracks needn't be copied: the
    // values come from the property set below, and the clipboard has no keys.
    const QScopedValueRollback geometry(CLitActor::s_bCloneAttachesGeometry, false);
    const QScopedValueRollback properties(CLitModifiable::s_bCopyProperties, false);
    const QScopedValueRollback tracks(CLitModifiable::s_bCopyTracks, false);
    const LitRef<CLitActor> copy = LitClone(actor);
    // The number is padded to six digits, 42 to "000042", because GetSourceName cuts off exactly
    // COPY_DIGITS characters to get back to the name of the source.
    const int number = QRandomGenerator::global()->bounded(1'000'000);
    copy->SetName(actor.GetName() + QString::number(number).rightJustified(COPY_DIGITS, u'0'));
    // Where it is pasted it is to be seen, also if its source belongs to a view alone.
    copy->SetVisibilityState(LIT_LIVING, false);
    const LitRef<CLitPropertySet> values = actor.CreatePropertySet();
    // Another document may lack the part that it shows something of.
    if (const auto* const text = dynamic_cast<const CLitText*>(&actor))
        values->SetProperty(text->GetStudioValue());
    // It may lie in a group that has been moved, and its copy won't.
    if (auto* const place = values->Find<CLitPropLocation>(u"Actor.Location"))
        place->SetValue(actor.GetWorldLocation());
    // In its folder a relative link would lead to another file, or to none.
    if (auto* const link = values->Find<CLitProp<CLitLink>>(u"Link"))
        link->SetValue(actor.GetLink());
    // It comes without keys: what appears later in the animation is there at once.
    if (auto* const opacity = values->Find<CLitPropUChar>(u"Actor.Alpha"))
        opacity->SetValue(GetHighestOpacity(actor));
    // This set is written as the "Neutral" element, from which the functions below read values,
    // owners and anchors. A change made to the copy but not to the set would be missing there.
    copy->SetNeutralSet(values);
    return copy;
}

void WriteCopy(const CLitActor& actor, const platform::XmlElement& parent) {
    CLitSaveContext context;
    context.m_bTracks = false;
    // With this switch anchors are written along with a "GlobalFrame". CollectAnchorFrames reads
    // it, and FreeLostAnchors needs it to keep an anchor in place when its owner isn't found.
    const QScopedValueRollback frames(CLitPropAnchor::s_bWriteGlobalFrame, true);
    CloneForClipboard(actor)->SaveXML(parent, &context);
}

// "Note000042" gives "Note". It works only until GiveNames has replaced the identifier by one
// without the digits.
QString GetSourceName(const platform::XmlElement& copy) {
    QString name = XmlGetAttribute(copy, "Ident");
    name.chop(COPY_DIGITS);
    return name;
}

/// The names of all that the object is attached to.
QStringList GetOwnerNames(const platform::XmlElement& copy) {
    // The names stand in the order of the values, and an owner of several anchors is listed as
    // often. Free anchors have an empty "AttachId" and add nothing.
    QStringList names;
    for (const platform::XmlElement& value : copy.child("Neutral"))
        if (const QString owner = XmlGetAttribute(value, "AttachId"); !owner.isEmpty())
            names << owner;
    return names;
}

/// The value follows from the others, the parts and the camera: what a measurement reads and what
/// is noted of its parts, where a label stands.
bool IsPassing(const CLitActor& actor, const QString& key) {
    constexpr QStringView MEASURED[] = {u"Text.String",       u"Quotation.Corner",
                                        u"Quotation.Corners", u"Quotation.Face",
                                        u"Quotation.Radii",   u"Quotation.Shape"};
    if (actor.IsMeasurement() && std::ranges::find(MEASURED, key) != std::end(MEASURED))
        return true;
    if (const auto* const text = dynamic_cast<const CLitText*>(&actor);
        text && !text->Is2dOverlay()) {
        // With FREE_3D the position in space is the label's own and the callout follows from it;
        // with FREE_2D it is the other way round. Under any other alignment both values pass.
        const std::int32_t alignment = text->GetCalloutAlignment();
        if (key == u"Text.Position") return alignment != LIT_ALIGN_FREE_3D;
        if (key == u"Text.Callout2D") return alignment != LIT_ALIGN_FREE_2D;
    }
    // What comes from another document comes on top.
    if (key == u"Widget.Depth") return true;
    // A target on something else, or on nothing, decides the location. If the anchor belongs to
    // the actor itself, or there is none, the location is a value of its own and is compared.
    const CLitAnchor* const target = actor.FindAnchor(LIT_ANCHOR_TARGET);
    return key == u"Actor.Location" && target && target->GetOwner() != &actor;
}

/// On equal sheets a place is the same. One that follows the window has any width.
QString DescribeSheet(const CLitPaperOutputManager& paper) {
    // A sheet of 297 by 210 gives "297 x 210", one that follows the window "0 x 210". The text is
    // only compared with another made here, so both sides must keep the same form.
    const QSizeF size = paper.GetPaperSize();
    const bool followsWindow = paper.GetPaperFormatId() == CLitPaperServer::VIEWPORT;
    return QStringLiteral("%1 x %2").arg(followsWindow ? 0 : size.width()).arg(size.height());
}

/// At any time of the animation.
bool HasKeyOf(const CLitActor& actor, const CLitProperty& value) {
    const CLitTrack* const track = actor.GetTrack(value.GetNameID());
    return track && track->GetKeyMap() &&
           std::ranges::any_of(track->GetKeyMap()->GetKeys(), [&](const auto& entry) {
               return LitIsSameValue(actor, value, entry.second->GetValue());
           });
}

/// Another document, or another program, keeps the file of the same picture elsewhere.
bool IsSameFile(const CLitIOManager& io, const CLitProperty& value, const CLitProperty* other) {
    // Two paths count as the same file only if the first one is found and the contents agree.
    // Where the file is missing the answer is false, even for equal paths.
    const auto* const path = dynamic_cast<const CLitPropPath*>(&value);
    const auto* const otherPath = dynamic_cast<const CLitPropPath*>(other);
    const QString file = path ? io.FindResourceFile(path->GetValue()) : QString();
    return !file.isEmpty() && otherPath &&
           LitHaveSameContent(file, io.FindResourceFile(otherPath->GetValue()));
}

/// A copy of the actor, made now or at another step of the animation, would have the same values,
/// in the same place. Places on different sheets can't be compared.
bool IsLikeCopy(CLitActor& actor, const platform::XmlElement& copy, bool isOfOtherSheet) {
    // The class is compared first, as it costs nothing. The actor is then written just as the copy
    // was, so that the conversions of CloneForClipboard, such as world locations and full link
    // names, have been applied on both sides.
    if (copy.name() != actor.GetClassName()) return false;
    const platform::XmlDocument document;
    WriteCopy(actor, document.root());
    const platform::XmlElement own = document.documentElement().child("Neutral"),
                               other = copy.child("Neutral");
    const std::vector<QStringView> sheetKeys =
        isOfOtherSheet ? LitGetSheetKeys(actor) : std::vector<QStringView>();
    const auto isPassing = [&](const QString& name) {
        return IsPassing(actor, name) || std::ranges::count(sheetKeys, name) > 0;
    };
    // One of them may have more leaders or user properties.
    const auto listNames = [&](const platform::XmlElement& values) {
        QSet<QString> names;
        for (const platform::XmlElement& value : values)
            if (const QString name = value.name(); !isPassing(name)) names.insert(name);
        return names;
    };
    // The names must agree in both directions. The comparison further down runs over the values of
    // the copy alone and would miss one that only the actor has.
    if (listNames(own) != listNames(other)) return false;

    // An earlier copy has been given another name.
    const bool isRenamed = actor.GetName() != GetSourceName(copy);
    // Read alike, they differ in their values alone.
    const CLitPropertyContext context{actor.GetVornic()->GetObjGlobalServer(), nullptr, nullptr};
    const LitRef<CLitPropertySet> ownValues = actor.ReadNeutralValues(own, context),
                                  otherValues = actor.ReadNeutralValues(other, context);
    if (!ownValues || !otherValues) return false;
    std::vector<CLitProperty*> values;
    otherValues->GetProperties(values);
    // A value passes if one of the reasons holds. If the copy was taken while a value was 5 and
    // the actor now has 7, a key with 5 is enough. The file comparison stands last because it may
    // have to look into the files.
    return std::ranges::all_of(values, [&](const CLitProperty* value) {
        const QString name = value->GetName();
        const CLitProperty* const ownValue = ownValues->FindProperty(value->GetNameID());
        return isPassing(name) ||
               (isRenamed && (name == u"Actor.Name" || name == u"Actor.ToolTip")) ||
               LitIsSamePlace(actor, *value, ownValue) || HasKeyOf(actor, *value) ||
               IsSameFile(*actor.GetVornic()->GetIOManager(), *value, ownValue);
    });
}

/// Outside of the history.
void SetPastedValue(CLitActor& actor, const LitRef<CLitProperty>& value) {
    // The command is applied but not handed to the command manager, so it leaves no step of its
    // own. That suits objects which have just been inserted: undoing the insertion takes them away
    // along with such values.
    const auto command = LitMake<CLitCmdChangePropertyMap>(actor.GetVornic()->GetPropertyManager());
    command->GetMap().SetProperty(&actor, value);
    command->Apply();
}

template <class Property>
void SetPastedValue(CLitActor& actor, QStringView key, const typename Property::ValueType& value) {
    const auto property = LitMake<Property>(key);
    property->SetValue(value);
    SetPastedValue(actor, property);
}

// Works on a clone and sets it as a property, so the anchor that is passed in isn't altered
// directly. The owner is cleared before the world frame is set: from then on the frame depends on
// nothing else.
void SetFreeAnchor(CLitActor& actor, const CLitAnchor& anchor, const CLitFrame& frame) {
    const LitRef<CLitAnchor> moved = LitClone(anchor);
    moved->SetOwner(nullptr);
    moved->SetWorldFrame(frame);
    SetPastedValue(actor, LitMake<CLitPropAnchor>(*moved));
}

/// The values at rest of a label that the document has taken in as it was read, but under another
/// name and where its part and the camera have it.
void KeepNameAndPlace(CLitActor& label) {
    // The identifiers are looked up on the first call and kept for the later ones.
    static const auto s_ids = [] {
        std::vector<std::int32_t> ids;
        for (const QStringView name : {u"Actor.Name", u"Actor.ToolTip", u"Actor.Location",
                                       u"Text.Position", u"Text.Callout2D"})
            ids.push_back(CLitPropIDServer::Instance().GetID(name));
        return ids;
    }();
    for (const std::int32_t id : s_ids)
        label.AddNeutralProperty(id);
    // Anchors have identifiers of their own, depending on the label, and can't stand in the fixed
    // list above.
    for (const auto& [id, anchor] : label.GetAnchorMap())
        label.AddNeutralProperty(CLitPropAnchor::GetIDOf(id));
}

// An empty result tells Insert that there is no shown text to keep.
QString ReadShownText(const platform::XmlElement& element) {
    CLitPropString text(u"Studio.Text.Value");
    text.ReadXml(element.child("Neutral"), {});
    return text.GetValue();
}

/// A label goes on saying what it said of its part, which isn't here.
void KeepShownText(CLitText& text, const QString& shown) {
    // Both values are needed: the string holds what was shown, and the property name marks it as
    // the label's own text, so that it is no longer taken from a property of the part.
    SetPastedValue<CLitPropString>(text, u"Text.String", shown);
    SetPastedValue<CLitPropString>(text, u"Text.LinkedPropertyName", LIT_OWN_TEXT.toString());
}

/// The same of other objects, whose references give way to it. False when all are here.
bool KeepLostQuotes(CLitActor& actor, QStringView key, const platform::XmlElement& quotes) {
    // Without a result from FillLostQuotes the actor isn't touched.
    const std::optional<QString> string = FillLostQuotes(actor, key, quotes);
    if (string) SetPastedValue<CLitPropString>(actor, key, *string);
    return string.has_value();
}

/// Once it is free, a dimension has axes of length 1.
void ScaleLabelPlace(CLitActor& actor, float scale) {
    // Only dimensions drawn by CLitDrawQuotation are concerned. With a scale of 25.4, a label
    // position of 2 along an axis becomes 50.8, since the freed axes no longer carry the scale
    // themselves.
    const auto* const measurement = dynamic_cast<const CLitQuotation*>(&actor);
    if (scale == 1 || !measurement || !measurement->GetDrawableAs<CLitDrawQuotation>()) return;
    const QStringView key = u"Text.Position";
    const LitRef<CLitProperty> present =
        actor.GetPropertyById(CLitPropIDServer::Instance().GetID(key));
    if (const auto* const position = dynamic_cast<const CLitPropVect*>(present.get()))
        SetPastedValue<CLitPropVect>(actor, key, position->GetValue() * scale);
}

/// A label stands by what is here, also when other leaders of it have lost their parts.
bool PointsAtAnything(const CLitText& text) {
    return std::ranges::any_of(text.GetAnchorMap(), [&text](const auto& entry) {
        return text.IsPointAnchor(entry.first) && entry.second->GetOwner();
    });
}

/// The copy of a curve is moved as a whole, not by the parts that its source hangs on.
void TakeOverPoints(CLitActorCurvePolyline& curve) {
    // ReattachAnchors may change where the anchors are, so their world frames are noted before and
    // written back after it. This relies on the identifiers staying the same: an anchor that was
    // new afterwards would get a default frame.
    std::map<std::int32_t, CLitFrame> places;
    for (const auto& [id, anchor] : curve.GetAnchorMap())
        places[id] = anchor->GetWorldFrame();
    curve.ReattachAnchors();
    for (const auto& [id, anchor] : curve.GetAnchorMap())
        anchor->SetWorldFrame(places[id]);
}

/// On another sheet their places may lie beside the paper. They keep their arrangement, and move
/// closer together only where it is larger than the sheet.
void MoveOntoSheet(std::vector<CLit2dWidgetPanel*> panels, const CLitViewport& viewport) {
    // The list is a copy. Panels without a drawable or in other units are left out here, but the
    // caller still has them for PutOnTop and ShiftPanels.
    std::erase_if(panels, [](const CLit2dWidgetPanel* panel) {
        return !panel->GetDrawable2d() || panel->GetUnits() != LitWidgetUnits::LIT_MILLIMETRES;
    });
    const auto getPlace = [&](const CLit2dWidgetPanel* panel) {
        return panel->GetDrawable2d()->GetPixelRect(&viewport).normalized();
    };
    QRectF all;
    for (const CLit2dWidgetPanel* const panel : panels)
        all |= getPlace(panel);
    const CLitPaperOutputManager& paper = *viewport.GetVornic()->GetPaperOutputManager();
    // The arrangement is first placed as a whole. The room is its own size, cut down to that of
    // the paper where it is larger.
    const QPointF corner = paper.MoveOntoPaper(all, viewport).topLeft();
    const QSizeF room = all.size().boundedTo(paper.GetPaperExtent(viewport).size());
    // The free space beside a panel now, as a share of what it was. It is 0 for a panel as wide as
    // the whole arrangement, which has no space to share and would otherwise mean a division by
    // zero.
    const auto getShare = [](double present, double former) {
        return former > 0 ? std::max(present, 0.0) / former : 0;
    };
    for (CLit2dWidgetPanel* const panel : panels) {
        const QRectF place = getPlace(panel);
        // Take an arrangement 400 wide on a sheet of 300, with a panel of 100 at its right end.
        // Its way is 300, the space left is 200 where it was 300, and so the target is 300 x 2/3 =
        // 200: the panel ends at 300, the edge of the sheet. Where everything fits, the shares are
        // 1 and the distances stay.
        const QPointF way = place.topLeft() - all.topLeft();
        const QSizeF left = room - place.size(), formerLeft = all.size() - place.size();
        const QPointF target(way.x() * getShare(left.width(), formerLeft.width()),
                             way.y() * getShare(left.height(), formerLeft.height()));
        panel->MoveBy(corner + target - place.topLeft(), &viewport);
    }
}

/// Of all that the document has, in their own order.
void PutOnTop(std::vector<CLit2dWidgetPanel*> panels) {
    // New depths are taken in ascending order of the old ones, and panels of equal depth keep the
    // order in which they came.
    std::ranges::stable_sort(panels, {}, &CLit2dWidgetPanel::GetDepth);
    for (CLit2dWidgetPanel* const panel : panels)
        panel->SetDepth(TakeWidgetDepth(panel->GetVornic()));
}

/// So that they don't cover their sources: to where the sheet goes on.
void ShiftPanels(const std::vector<CLit2dWidgetPanel*>& panels, int number,
                 const CLitViewport& viewport) {
    // The first paste is shifted by 5 mm, the second by 10, so that repeated copies don't cover
    // each other either.
    constexpr double MILLIMETRES = 5;
    QRectF all;
    for (const CLit2dWidgetPanel* const panel : panels)
        if (panel->GetDrawable2d())
            all |= panel->GetDrawable2d()->GetPixelRect(&viewport).normalized();
    const QRectF sheet = viewport.GetVornic()->GetPaperOutputManager()->GetPaperExtent(viewport);
    const double way = CLitPaperOutputManager::PaperToScreenLength(&viewport, MILLIMETRES * number);
    // All panels go the same way and keep their arrangement. They turn left only if they would
    // pass the right edge and have room on the left; with room on neither side they go right all
    // the same. Up and down are decided likewise.
    const bool goesLeft = all.right() + way > sheet.right() && all.left() - way >= sheet.left(),
               goesUp = all.bottom() + way > sheet.bottom() && all.top() - way >= sheet.top();
    for (CLit2dWidgetPanel* const panel : panels) {
        panel->MoveBy({goesLeft ? -way : way, goesUp ? -way : way}, &viewport);
        // The document may hold the highest depth that there is.
        const std::int64_t depth = std::int64_t(panel->GetDepth()) + number;
        // The sum is formed in 64 bits and then limited, as adding to the highest 32-bit depth
        // would overflow.
        panel->SetDepth(
            std::int32_t(std::min<std::int64_t>(depth, std::numeric_limits<std::int32_t>::max())));
    }
}

/// The diagonals of a part or group, with which another document can tell whether its numbers are
/// others. 0 while it isn't loaded.
/// @{
float GetOwnSize(CLitKAssyGroup& group) {
    // This is the size in the coordinates of the part, without the matrices of the groups above
    // it. The two sizes can differ in growth: if only a group's matrix holds the new scale, the
    // world size grows and this one doesn't.
    const CLitActor* const part = group.AsActor();
    return (part ? part->GetDrawablesBound() : group.GetBound()).GetDiagonal();
}
float GetWorldSize(CLitKAssyGroup& group) { return group.GetWorldBound().GetDiagonal(); }
/// @}

/// Parts and groups to which the objects are attached, and a few other parts. False when the
/// objects are attached to none.
bool WriteParts(const std::vector<CLitActor*>& actors, const platform::XmlElement& list) {
    constexpr std::size_t OTHERS = 10;
    // Owners are kept if they are meshes or groups that aren't actors. Other actors, such as a
    // panel with redlines on it, aren't parts to be measured.
    std::set<CLitKAssyGroup*> parts;
    for (const CLitActor* const actor : actors)
        for (const auto& [id, anchor] : actor->GetAnchorMap())
            if (auto* const owner = dynamic_cast<CLitKAssyGroup*>(anchor->GetOwner());
                owner && (owner->IsMesh() || !owner->IsActor()))
                parts.insert(owner);
    // This is noted before other parts are added, which would make the set look attached in nearly
    // every document.
    const bool isAttached = !parts.empty();
    // With 3 owners up to 13 parts are written. The additional ones let HasSameNumbers compare
    // sizes even when the copies are attached to nothing. The list of actors must not be empty, as
    // its first one leads to the document.
    const std::size_t count = parts.size() + OTHERS;
    for (CLitActor* const part :
         actors.front()->GetVornic()->GetSceneManager()->GetActors(LitActorCategory::LIT_GEOMETRY))
        if (parts.size() < count && part->IsMesh()) parts.insert(part);
    for (CLitKAssyGroup* const part : parts) {
        const platform::XmlElement element = XmlAppendElement(list, "Part");
        XmlSetAttribute(element, "Name", part->GetIdent());
        XmlSetAttribute(element, "Size", QString::number(GetOwnSize(*part)));
        XmlSetAttribute(element, "WorldSize", QString::number(GetWorldSize(*part)));
    }
    return isAttached;
}

/// The part has grown by the factor rather than kept its size: it may have been changed, too.
bool HasGrown(float former, float present, float factor) {
    // In logarithms it is asked whether the growth is nearer to the factor than to none. For a
    // factor of 25.4 the border lies at its root, about 5: from 2 to 50 counts as grown, from 2 to
    // 3 doesn't. A size of 0 makes the logarithm infinite or undefined, which gives false, as does
    // a factor of 1.
    const float growth = std::log(present / former);
    return std::isfinite(growth) && std::abs(growth - std::log(factor)) < std::abs(growth);
}

/// What the document means by the files that the object names: a photo that stands upright, a
/// picture that came in a package.
void WriteMeantFiles(const CLitActor& actor, const platform::XmlElement& list,
                     std::vector<std::shared_ptr<const void>>& folders) {
    const CLitIOManager* const io = actor.GetVornic() ? actor.GetVornic()->GetIOManager() : nullptr;
    if (!io) return;
    std::set<QString> references;
    actor.CollectFileReferences(references);
    for (const QString& reference : references) {
        const QString file = LitMakeWhole(io->FindResourceFile(reference), io->GetKnownPasswords());
        // A name that is already the full path needs no entry, unless the file is a passing one
        // that the reader has to secure for itself.
        if (file.isEmpty() || (file == reference && !LitIsPassingFile(file))) continue;
        const platform::XmlElement element = XmlAppendElement(list, "File");
        XmlSetAttribute(element, "Name", reference);
        XmlSetAttribute(element, "Path", file);
        // The caller gets a share in the work folder. As long as it holds this, the path written
        // above can still lead to a file.
        if (CLitIO::WorkFolder folder = CLitIO::FindWorkFolder(file))
            folders.push_back(std::move(folder));
    }
}

/// The copy names the linked file in full. Its source may do so by the way from their document.
void WriteLinkName(const CLitActor& actor, const platform::XmlElement& list) {
    // Nothing is written without a link, for one in a resource pack, or if the name is already the
    // full one. Otherwise the entry joins the short name to the full path, so that KeepLinkNames
    // can go back to the short one where it leads to the same file.
    const LitRef<CLitProperty> value =
        actor.GetPropertyById(CLitPropIDServer::Instance().GetID(u"Link"));
    const auto* const link = dynamic_cast<const CLitProp<CLitLink>*>(value.get());
    if (!link || link->GetValue().m_bResourcePack || link->GetValue() == actor.GetLink()) return;
    const platform::XmlElement element = XmlAppendElement(list, "Link");
    XmlSetAttribute(element, "Name", link->GetValue().m_strValue);
    XmlSetAttribute(element, "Path", actor.GetLink().m_strValue);
}

} // namespace

bool IsPastingRestricted() {
    return CLitAppInfo::Instance().GetKind() == CLitAppInfo::LIT_APP_PLAYER;
}

// Class names are compared with the names of the XML elements. Outside the player every class
// passes here, and LoadPastedObject still asks the created actor whether it can be pasted.
bool IsPasteableClass(const QString& className) {
    constexpr QStringView CLASSES[] = {u"CLitRedline",
                                       u"CLitRedline2d",
                                       u"CLitRLCircle",
                                       u"CLitTextMultiplePoints",
                                       u"CLitText2d",
                                       u"CLitText2dPaperSpace",
                                       u"CLit2dWidgetImagePaperSpace",
                                       u"CLitVectorImage",
                                       u"CLitQuotationGDT",
                                       u"CLitQuotationCoord",
                                       u"CLitQuotationDiameter",
                                       u"CLitQuotationBetweenPoints",
                                       u"CLitQuotationAngle",
                                       u"CLitQuotationLinear",
                                       u"CLitQuotationPipeLength",
                                       u"CLitQuotationPipeLengthMultiplePoints",
                                       u"CLitQuotationArc",
                                       u"CLitQuotationRadius",
                                       u"CLitQuotationBetweenPlanes",
                                       u"CLitQuotationPlanePoint",
                                       u"CLitQuotationLinePoint"};
    return !IsPastingRestricted() || std::ranges::count(CLASSES, className);
}

// Writing

QString WriteClipboardObjects(const std::vector<CLitActor*>& actors, const QString& source,
                              std::vector<std::shared_ptr<const void>>& folders) {
    // The copies are put below a server and a root, as in a document, so that the object server
    // can read them. What describes their source is kept beside the server, under the document
    // element.
    const platform::XmlDocument document;
    const platform::XmlElement server =
        XmlAppendElement(LitMakeDocumentRoot(document, "DocumentVRK"), "Server");
    XmlSetAttribute(server, "Type", CLIPBOARD_SERVER);
    const platform::XmlElement root = XmlAppendElement(server, "CLitAssyRoot");
    XmlSetAttribute(root, "Ident", "-1");
    XmlSetAttribute(root, "NodeType", "0");

    XmlSetAttribute(document.documentElement(), CLIPBOARD_SOURCE, source);
    const platform::XmlElement files =
        XmlAppendElement(document.documentElement(), CLIPBOARD_FILES);
    const platform::XmlElement links =
        XmlAppendElement(document.documentElement(), CLIPBOARD_LINKS);
    const platform::XmlElement quotes =
        XmlAppendElement(document.documentElement(), CLIPBOARD_QUOTES);
    for (const CLitActor* const actor : actors) {
        WriteCopy(*actor, root);
        WriteMeantFiles(*actor, files, folders);
        WriteLinkName(*actor, links);
        WriteQuotes(*actor, quotes);
    }
    // An empty list gives no document to ask. The root then has no child either, and the result is
    // an empty string.
    if (const CLitVornic* const core = actors.empty() ? nullptr : actors.front()->GetVornic()) {
        core->GetUnitManager()->WriteXml(
            XmlAppendElement(document.documentElement(), CLIPBOARD_UNITS));
        // The copies have to be in the root by now: it is passed along so that only the
        // definitions they use are written.
        CLitCmdAddDefinitions::WriteUsed(
            *core, root, XmlAppendElement(document.documentElement(), CLIPBOARD_DEFINITIONS));
        CLitKAssyRoot* const product = core->GetSceneManager()->GetAssyRoot();
        const bool isAttached =
            WriteParts(actors, XmlAppendElement(document.documentElement(), CLIPBOARD_PARTS));
        // The tree of the product may be large, and only references to parts need it. A child in
        // the quotes means that a text or a tool tip quotes another object.
        if ((isAttached || quotes.firstChild()) && product)
            WriteNodes(*product, XmlAppendElement(document.documentElement(), CLIPBOARD_PRODUCT));
        XmlSetAttribute(document.documentElement(), FILE_IDENT,
                        core->GetIOManager()->GetFileIdent());
        XmlSetAttribute(document.documentElement(), CLIPBOARD_SHEET,
                        DescribeSheet(*core->GetPaperOutputManager()));
    }
    return root.firstChild() ? document.toText() : QString();
}

// Reading

LitPastedObjects::LitPastedObjects(CLitViewport& viewport)
    : m_viewport(viewport), m_core(*viewport.GetVornic()) {
    m_context.m_bCurrentForm = true;
}

LitPastedObjects::~LitPastedObjects() = default;

// The steps depend on each other. Names of parts are translated first, since sizes and known
// copies are looked up by them; filters come before the naming; files, links and definitions must
// be ready when the objects are read. False means that there is nothing to insert.
bool LitPastedObjects::Load(const QString& xml, const QString& target) {
    if (std::size_t(xml.size()) > platform::XmlDocument::maxFileSize() || !m_document.parse(xml))
        return false;
    const platform::XmlElement server = m_document.documentElement().child("Server");
    // Text in valid XML from another source ends here, before anything of this document has been
    // touched.
    if (XmlGetAttribute(server, "Type") != QLatin1String(CLIPBOARD_SERVER)) return false;
    // Values are in the running program's form, whatever the open document's version.
    LitWriteDocumentVersion(m_document.documentElement());
    const LitDocumentVersionScope version(m_document.documentElement());
    const LitUntrackedChange untracked(m_core.GetKeyframer(), false);
    std::vector<platform::XmlElement> elements;
    for (const platform::XmlElement& element : server.child("CLitAssyRoot")) {
        if (!element.isElement()) continue;
        if (IsPasteableClass(element.name()))
            elements.push_back(element);
        else
            m_refused.insert(GetSourceName(element));
    }
    // This must precede KeepRealSizes, which finds the parts by the names that are translated
    // here.
    FindParts(elements);
    KeepRealSizes(m_document.documentElement().child(CLIPBOARD_UNITS));
    m_definitions = LitMake<CLitCmdAddDefinitions>(
        m_core, m_document.documentElement().child(CLIPBOARD_DEFINITIONS),
        m_context.m_otherDefinitions);
    if (!m_context.m_otherDefinitions.empty()) LitTranslateUserValues(server, m_core, m_context);
    // LeaveOutKnown uses this to leave out places that depend on the sheet, and Insert to bring
    // panels onto the paper.
    m_bOtherSheet = XmlGetAttribute(m_document.documentElement(), CLIPBOARD_SHEET) !=
                    DescribeSheet(*m_core.GetPaperOutputManager());
    const QString source = XmlGetAttribute(m_document.documentElement(), CLIPBOARD_SOURCE);
    // Without a noted source the text is treated as coming from this document, and repeated copies
    // aren't filtered out.
    m_bOtherDocument = !source.isEmpty() && source != target;
    if (m_bOtherDocument) LeaveOutKnown(elements);
    // Comes second because a panel may have been left out as known just now. Its marks can still
    // hang on the one that is here.
    LeaveOutLostMarks(elements);
    if (elements.empty()) return false;
    TakeMeantFiles(m_document.documentElement().child(CLIPBOARD_FILES));
    KeepLinkNames(elements);
    // From here on the elements have their final names. GetSourceName would cut off six characters
    // too many, so the filters must have run before.
    GiveNames(elements);
    // The objects are read with the definitions in place, which are then taken back. Insert pushes
    // the same command, so the history starts from a document without them.
    m_definitions->Apply();
    for (const platform::XmlElement& element : elements)
        LoadPastedObject(element);
    m_definitions->Undo();
    return !m_objects.empty();
}

// Versions of one document have the same identifiers. Those of two exports may be counted anew.
void LitPastedObjects::FindParts(const std::vector<platform::XmlElement>& elements) {
    const platform::XmlElement root = m_document.documentElement(),
                               product = root.child(CLIPBOARD_PRODUCT);
    CLitKAssyRoot* const present = m_core.GetSceneManager()->GetAssyRoot();
    if (!product || !present ||
        XmlGetAttribute(root, FILE_IDENT) == m_core.GetIOManager()->GetFileIdent())
        return;
    const LitFormerNodes nodes = FindWrittenNodes(product, *present);
    std::unordered_map<QString, QString> names;
    // If the source's part "12" is "15" here, a reference to "12" becomes "15". The source's own
    // "15" is another part: unless it has been matched too, it is translated to a fresh identifier
    // that nothing bears. try_emplace keeps the matches, so this loop must be complete before the
    // next.
    for (const auto& [node, former] : nodes)
        names[former.m_path] = node->GetIdent();
    // What has the name of another part now isn't here.
    for (const auto& [node, former] : nodes)
        names.try_emplace(node->GetIdent(), NewIdString());
    // Names that are in neither list stay as they are, for instance those of panels that come
    // along.
    const auto translate = [&names](const QString& target) {
        const auto name = names.find(target);
        return name == names.end() ? target : name->second;
    };
    const auto rename = [&](const platform::XmlElement& element, const char* attribute) {
        if (const QString target = XmlGetAttribute(element, attribute); !target.isEmpty())
            XmlSetAttribute(element, attribute, translate(target));
    };
    const auto moveReferences = [&](const platform::XmlElement& element, const char* attribute) {
        const auto findNone = [](const QString&) { return nullptr; };
        if (const QString text = XmlGetAttribute(element, attribute);
            text.contains(LitTextReference::START))
            XmlSetAttribute(element, attribute, LitMoveTextReferences(text, findNone, translate));
    };
    // Attachments, quoted texts, noted parts and lost quotes are all translated alike. If one of
    // them kept the old names, an anchor could find its part while the size of that part was
    // looked up under another.
    for (const platform::XmlElement& element : elements)
        for (const platform::XmlElement& value : element.child("Neutral")) {
            rename(value, "AttachId");
            moveReferences(value, "Value");
        }
    for (const platform::XmlElement& part : root.child(CLIPBOARD_PARTS))
        rename(part, "Name");
    for (const platform::XmlElement& quote : root.child(CLIPBOARD_QUOTES)) {
        rename(quote, "Target");
        moveReferences(quote, "Reference");
    }
}

// Identifiers are random: what has the same one in another document is the same annotation. While
// it is hidden, whoever pastes it wants to see it: once.
void LitPastedObjects::LeaveOutKnown(std::vector<platform::XmlElement>& elements) {
    // The first lookup goes by the name of the source. If that object is here but hidden, any
    // visible object may stand for the copy: one that was pasted earlier has a new name and is
    // recognised by its values. So the first paste of a hidden annotation goes through and the
    // second doesn't.
    const auto isKnown = [this](const platform::XmlElement& element) {
        auto* const actor = dynamic_cast<CLitActor*>(
            m_core.GetObjGlobalServer()->FindObject(GetSourceName(element)));
        if (!actor) return false;
        const LitActorList others =
            IsSeenAtAnyTime(*actor)
                ? LitActorList{actor}
                : m_core.GetSceneManager()->GetActors(LitActorCategory::LIT_ALL);
        return std::ranges::any_of(others, [&](CLitActor* other) {
            return IsSeenAtAnyTime(*other) && IsLikeCopy(*other, element, m_bOtherSheet);
        });
    };
    // A panel that comes brings along what is drawn on it, and its labels.
    std::ranges::stable_partition(elements, &QStringList::isEmpty, GetOwnerNames);
    // Holds the source names of what stays. Objects without owners have been moved to the front,
    // so a panel's name is in the set before the marks on it are asked.
    QSet<QString> coming;
    const auto isComing = [&coming](const QString& name) { return coming.contains(name); };
    // What is attached to something that comes is kept even if it is known, as it would otherwise
    // be missing on the new panel.
    const std::size_t known = std::erase_if(elements, [&](const platform::XmlElement& element) {
        if (std::ranges::none_of(GetOwnerNames(element), isComing) && isKnown(element)) return true;
        coming.insert(GetSourceName(element));
        return false;
    });
    // True only if everything left was known, so that the caller can tell this from text without
    // any usable object.
    m_bKnown = known > 0 && elements.empty();
}

void LitPastedObjects::LeaveOutLostMarks(std::vector<platform::XmlElement>& elements) {
    // All names are collected before any element is removed, as a mark may stand ahead of its
    // panel.
    QSet<QString> coming;
    for (const platform::XmlElement& element : elements)
        coming.insert(GetSourceName(element));
    std::erase_if(elements, [&](const platform::XmlElement& element) {
        const QString panel = GetOwnerNames(element).value(0);
        if (element.name() != u"CLitRedline2d" || coming.contains(panel) ||
            m_core.GetObjGlobalServer()->FindModifiable(panel))
            return false;
        // A mark whose panel was refused for its class goes without a word. For any other lost
        // panel the name of the mark is noted, and TellOfChangedParts passes it on.
        if (m_refused.contains(panel)) return true;
        CLitPropString name(u"Actor.Name");
        name.ReadXml(element.child("Neutral"), {});
        m_leftBehind << name.GetValue();
        return true;
    });
}

// The other document may measure in another unit.
void LitPastedObjects::KeepRealSizes(const platform::XmlElement& units) {
    if (!units) return;
    CLitUnitManagerPropSet source(*m_core.GetUnitManager());
    source.ReadXml(units);
    // Conversion goes from the units written by the source to those of this document. With a
    // length factor of 25.4 a length of 2 becomes 50.8.
    const LitQuantityConversion quantities(source, *m_core.GetUnitManager());
    const auto scale = float(quantities.GetLengthFactor());
    // A factor that can't be used changes nothing. With a factor of 1 the parts needn't be asked,
    // but the conversion is still set, since other quantities than lengths may have other units.
    // HasSameNumbers also fills m_scaledParts as it goes.
    if (!std::isfinite(scale) || scale <= 0 || (scale != 1 && HasSameNumbers(scale))) return;
    m_context.m_quantities = quantities;
    // These are the first three elements on the diagonal of the 4 x 4 matrix: a pure scaling about
    // the origin. Code below reads the factor back from element 0 and takes an identity to mean
    // that nothing is scaled.
    m_context.m_place[0] = m_context.m_place[5] = m_context.m_place[10] = scale;
}

// One of them may only say more rightly what its numbers mean.
bool LitPastedObjects::HasSameNumbers(float scale) {
    // Each part that is found on both sides has one vote. With 3 scaled and 2 the same the answer
    // is false and lengths are converted; so it is on a tie, or when no part can be compared.
    int same = 0, scaled = 0;
    for (const platform::XmlElement& element :
         m_document.documentElement().child(CLIPBOARD_PARTS)) {
        const QString name = XmlGetAttribute(element, "Name");
        auto* const part =
            dynamic_cast<CLitKAssyGroup*>(m_core.GetObjGlobalServer()->FindModifiable(name));
        const float former = XmlGetAttribute(element, "WorldSize").toFloat();
        // Written as a negation so that a size that isn't a number is passed over too. Groups that
        // aren't loaded have a size of 0 and don't vote.
        if (!part || !(former > 0) || !(GetWorldSize(*part) > 0)) continue;
        ++(HasGrown(former, GetWorldSize(*part), scale) ? scaled : same);
        // Kept apart from the vote: anchors are in the part's own coordinates and need scaling
        // only where those have changed.
        if (HasGrown(XmlGetAttribute(element, "Size").toFloat(), GetOwnSize(*part), scale))
            m_scaledParts.insert(part);
    }
    return same > scaled;
}

// Anchors are in the coordinates of their parts. Their axes tell how large is what hangs on them.
void LitPastedObjects::ScaleAttachedAnchors(CLitActor& actor) const {
    if (m_context.m_place == sglIdentity<float>) return;
    // The anchors are cloned into a list first, because setting one changes the map that would be
    // walked. Free anchors and those on parts of unchanged size aren't in the list.
    std::vector<LitRef<CLitAnchor>> anchors;
    for (const auto& [id, anchor] : actor.GetAnchorMap())
        if (m_scaledParts.contains(dynamic_cast<const CLitKAssyGroup*>(anchor->GetOwner())))
            anchors.push_back(LitClone(*anchor));
    for (const LitRef<CLitAnchor>& anchor : anchors) {
        anchor->ApplyMatrix(m_context.m_place);
        SetPastedValue(actor, LitMake<CLitPropAnchor>(*anchor));
    }
}

// The other document may be closed soon, and the files that were made for it go with it.
void LitPastedObjects::TakeMeantFiles(const platform::XmlElement& list) {
    CLitIOManager& io = *m_core.GetIOManager();
    // The image is refreshed along with the entry, since a picture may already have been loaded
    // under this name.
    const auto setFile = [&](const QString& name, const QString& file) {
        io.SetResource(name, file);
        m_core.GetTextureManager()->RefreshImage(name);
    };
    // Filled at the first question only, as collecting goes through the whole scene and many
    // pastes have no conflict of names.
    std::vector<QString> own;
    const auto isOwn = [&](const QString& name) {
        if (own.empty()) m_core.GetSceneManager()->CollectFileReferences(own);
        return std::ranges::count(own, name) > 0;
    };
    for (const platform::XmlElement& element : list) {
        const QString name = XmlGetAttribute(element, "Name"),
                      path = XmlGetAttribute(element, "Path");
        // If the file is gone there is nothing to take over, and the object keeps the name it came
        // with.
        QString file = io.FindResourceFile(path);
        if (!IsExistingFile(file)) continue;
        io.KeepWorkFolder(file);
        // It goes with another program.
        if (file == path && LitIsPassingFile(file) && !CLitIO::FindWorkFolder(file)) {
            // No work folder of this program holds the file, so it is copied and the path is made
            // to lead to the copy. If copying fails, the entry is skipped.
            file = LitCopyPicture(io, path);
            if (file.isEmpty()) continue;
            setFile(path, file);
        }
        // What this document names so already stays what it is.
        QString free = name;
        // If "photo.jpg" already means another picture here, "photo_1.jpg" is tried, then
        // "photo_2.jpg". The search ends at a name that leads to the same file, so pasting again
        // takes the one found before, or at one that this document doesn't use.
        for (int number = 1; io.FindResourceFile(free) != file && isOwn(free); ++number)
            free = QStringLiteral("%1_%2.%3")
                       .arg(CLitIO::RemoveExtension(name), QString::number(number),
                            CLitIO::GetExtension(name));
        if (io.FindResourceFile(free) != file) setFile(free, file);
        // The context carries the new names to the reader of the objects, so the entries must be
        // complete before LoadPastedObject runs.
        if (free != name) m_context.m_fileNames[name] = free;
    }
}

void LitPastedObjects::KeepLinkNames(const std::vector<platform::XmlElement>& elements) const {
    // Maps full paths to short names. A pair is taken only if the short name leads to that very
    // path here too; otherwise the link keeps its full path and still finds its file.
    std::map<QString, QString> names;
    for (const platform::XmlElement& link : m_document.documentElement().child(CLIPBOARD_LINKS)) {
        const QString name = XmlGetAttribute(link, "Name"), path = XmlGetAttribute(link, "Path");
        if (m_core.GetIOManager()->FindResourceFile(name) == path) names[path] = name;
    }
    for (const platform::XmlElement& element : elements) {
        const platform::XmlElement link = element.child("Neutral").child("Link");
        const auto name = names.find(XmlGetAttribute(link, "Value"));
        if (name != names.end() && XmlGetAttribute(link, "ResourcePack") != u"1")
            XmlSetAttribute(link, "Value", name->second);
    }
}

void LitPastedObjects::LoadPastedObject(const platform::XmlElement& element) {
    CLitAObjGlobalServer& server = *m_core.GetObjGlobalServer();
    // A copy has no objects below it: none of another class may come in that way.
    for (platform::XmlElement child = element.firstChild(), next; child; child = next) {
        // The next element is fetched first, because a removed one no longer leads to its
        // neighbour.
        next = child.nextSibling();
        // Whatever a factory could make an object of is removed, except for the drawables of the
        // copy itself. Values such as "Neutral" have no factory and stay.
        if (!child.rawName().starts_with("CLitDraw") && server.FindFactory(child.name()))
            child.remove();
    }
    LitCreatedObjects created;
    if (!server.CreateObject(element, created, false, m_context) || created.empty()) return;
    auto* const actor = dynamic_cast<CLitActor*>(created.front().get());
    // The frames and the shown text are taken now, while the element is at hand: Insert needs them
    // after the anchors have been resolved and it is known which owners are missing.
    if (actor && actor->IsCopyPasteKind())
        m_objects.push_back({actor, CollectAnchorFrames(element), ReadShownText(element)});
}

LitPastedObjects::OwnerFrames
LitPastedObjects::CollectAnchorFrames(const platform::XmlElement& element) const {
    // The frames are those of the former owners, by the number of the anchor. Only anchors that
    // were attached have one, so an entry also tells Insert that there was an owner.
    OwnerFrames frames;
    for (const platform::XmlElement& value : element.child("Neutral")) {
        const platform::XmlElement frame = value.child("GlobalFrame");
        if (!frame || !value.name().contains(u"Anchor") ||
            XmlGetAttribute(value, "AttachId").isEmpty())
            continue;
        CLitFrame& place = frames[XmlGetIntAttribute(value, "AnchorId")];
        ReadXmlFrame(frame, place);
        // The frame is brought into this document's units at once, so that it fits the anchors
        // that are read with the same context.
        place.ApplyMatrix(m_context.m_place);
    }
    return frames;
}

// What was cut gets its name back, and with it the references to it. Other copies get new names, by
// which those that came with them know them.
void LitPastedObjects::GiveNames(const std::vector<platform::XmlElement>& elements) {
    QSet<QString> given;
    for (const platform::XmlElement& element : elements) {
        QString name = GetSourceName(element);
        // Taken is a name that an object here has, or that an earlier element of the same text was
        // given.
        const bool isTaken = m_core.GetObjGlobalServer()->FindObject(name) || given.contains(name);
        if (isTaken || name.isEmpty() || name.contains(u'.')) {
            // The pair of old and new name goes into the context, through which others from the
            // clipboard find the renamed object. If a source name comes twice, emplace keeps the
            // first.
            const QString source = std::exchange(name, NewIdString());
            m_context.m_nodeNames.emplace(source, name);
        }
        // A name that is new only because the old one was empty or had a dot isn't a double:
        // Insert won't call that object a copy.
        if (isTaken) m_doubles.insert(name);
        given.insert(name);
        XmlSetAttribute(element, "Ident", name);
    }
}

// Inserting

void LitPastedObjects::Insert(int number) {
    std::vector<CLitActor*> actors;
    for (const Pasted& pasted : m_objects) {
        actors.push_back(pasted.m_actor.get());
        // The first ones of the others are gone, or in another document.
        if (!m_doubles.contains(actors.back()->GetName())) continue;
        actors.back()->SetDisplayName(
            platform::text(TEXT_COPY_OF).arg(number).arg(actors.back()->GetDisplayName()));
    }
    // The definitions go first, as the objects use them. The second command is chained to the
    // first, so that one undo takes back both; without definitions it stands alone.
    const auto command = LitMake<CLitCmdChangeActors>(&m_core);
    command->AddActors(actors);
    if (!m_definitions->IsEmpty()) m_core.GetCommandManager()->PushCommand(m_definitions);
    command->SetChained(!m_definitions->IsEmpty());
    m_core.GetCommandManager()->PushCommand(command);

    const LitUntrackedChange untracked(m_core.GetKeyframer(), false);
    // Anchors look for their owners by name, among the pasted objects too. These must therefore
    // have been added to the document before.
    m_core.GetObjGlobalServer()->ResolveObjects(m_context);
    const platform::XmlElement quotes = m_document.documentElement().child(CLIPBOARD_QUOTES);
    // One part of the source is enough to take this for a version of the same product. Texts that
    // have lost their part then stay where they were and are reported; otherwise they are brought
    // into sight.
    const bool isVersion = HasPartsOfSource();
    std::vector<CLitText*> lostTexts, labels;
    std::vector<CLit2dWidgetPanel*> panels;
    // They have at rest what they were read with.
    std::set<CLitActor*> unchanged;
    for (const Pasted& pasted : m_objects) {
        CLitActor& actor = *pasted.m_actor;
        // Other annotations have been moved as they were read: these go with their group.
        if (actor.IsPmi() && m_context.m_place != sglIdentity<float>) {
            const auto location = LitMake<CLitPropLocation>(u"Actor.Location");
            location->SetValue(actor.GetLocalLocation());
            MovePlace(*location, m_context.m_place);
            SetPastedValue(actor, location);
        }
        auto* const text = actor.IsTextActor() ? dynamic_cast<CLitText*>(&actor) : nullptr;
        auto* const panel = dynamic_cast<CLit2dWidgetPanel*>(&actor);
        ScaleAttachedAnchors(actor);
        const bool lostAnchors = FreeLostAnchors(pasted);
        const bool isLabel = text && !text->IsMeasurement();
        // A measurement without its parts is always reported. A text is only if other parts of the
        // source are here, as in a foreign document the loss is to be expected.
        if (lostAnchors && (actor.IsMeasurement() || (text && isVersion)))
            m_leftBehind << actor.GetDisplayName();
        // The text had an owner at its target when it was copied, and has none now. A label that
        // was free from the start has no owner frame and isn't changed.
        const bool lacksPart = isLabel && !pasted.m_shownText.isEmpty() &&
                               pasted.m_ownerFrames.contains(LIT_ANCHOR_TARGET) &&
                               !text->GetAnchorPart();
        if (lacksPart) KeepShownText(*text, pasted.m_shownText);
        // Once the shown text has been kept there are no references left to fill, so
        // KeepLostQuotes is passed over. It is for measurements too, whose text follows from what
        // they measure. Tool tips are treated in any case.
        const bool keepsText = lacksPart || (!actor.IsMeasurement() &&
                                             KeepLostQuotes(actor, LIT_QUOTING_TEXT, quotes));
        KeepLostQuotes(actor, LIT_QUOTING_TOOL_TIP, quotes);
        // All leaders must have lost their parts. A label that still points at one thing here
        // stays beside it.
        const bool isLost = text && lostAnchors && !isVersion && !PointsAtAnything(*text);
        if (isLost) lostTexts.push_back(text);
        if (isLabel && !isLost) labels.push_back(text);
        if (isLabel && !isLost && !panel && !keepsText) unchanged.insert(&actor);
        if (auto* const curve = dynamic_cast<CLitActorCurvePolyline*>(&actor);
            curve && !curve->IsPath())
            TakeOverPoints(*curve);
        if (panel) panels.push_back(panel);
    }
    // Panels are brought onto the sheet before the shift, which decides by their places whether to
    // go left or up. The new depths come first as well, since the shift adds to them.
    if (m_bOtherSheet) MoveOntoSheet(panels, m_viewport);
    if (m_bOtherDocument) PutOnTop(panels);
    ShiftPanels(panels, number, m_viewport);
    PlaceAroundCenter(lostTexts);
    const auto isInSight = [this](CLitText* text) { return IsInSight(*text); };
    std::vector<CLitText*> placed;
    // Labels that can already be seen keep their places; those out of sight and the lost texts are
    // laid out anew.
    std::ranges::copy_if(labels, std::back_inserter(placed), std::not_fn(isInSight));
    placed.insert(placed.end(), lostTexts.begin(), lostTexts.end());
    PlaceLabels(placed);
    // The layout leaves out those whose parts lie outside the window. They stay beside these,
    // unless nothing would be seen of what was pasted.
    labels.insert(labels.end(), lostTexts.begin(), lostTexts.end());
    if (!labels.empty() && std::ranges::none_of(labels, isInSight)) MoveIntoWindow(*labels.front());

    // What was changed after reading takes its present values as those at rest. The others keep
    // what they were read with, apart from name and place.
    LitValue<CLitSelection> selection;
    for (CLitActor* const actor : actors) {
        if (unchanged.contains(actor))
            KeepNameAndPlace(*actor);
        else
            actor->CaptureNeutralSet();
        selection->Add(actor);
    }
    // Like all that is made later in the animation, they appear there.
    if (m_core.GetKeyframer()->GetTime() >= 1) {
        // The fade is applied without being pushed, so it makes no step of its own in the history.
        const auto fade = LitMake<CLitCmdComposite>();
        AppendFadeIn(*fade, m_core, actors, false);
        fade->Apply();
    }
    if (!m_core.GetSelectionManager()->IsSelectionLocked())
        m_core.GetSelectionManager()->SetSelection(*selection);
    m_core.GetPaperOutputManager()->FollowPanels(actors);
    m_core.RedrawAll();
}

void LitPastedObjects::TellOfChangedParts() const {
    // To be called after Insert, which adds to m_leftBehind and resolves the anchors. The leading
    // colons choose the free function; otherwise the method of the same name would hide it.
    std::vector<CLitActor*> actors;
    for (const Pasted& pasted : m_objects)
        actors.push_back(pasted.m_actor.get());
    ::TellOfChangedParts(m_core, actors, m_leftBehind);
}

bool LitPastedObjects::FreeLostAnchors(const Pasted& pasted) const {
    bool any = false;
    for (const auto& [id, ownerFrame] : pasted.m_ownerFrames) {
        const CLitAnchor* const anchor = pasted.m_actor->FindAnchor(id);
        // An anchor that has found a part, group or panel is left alone. The loop runs over the
        // noted frames and not over the actor's map, which SetFreeAnchor changes.
        if (!anchor || dynamic_cast<CLitKAssyGroup*>(anchor->GetOwner())) continue;
        CLitFrame frame = *anchor;
        // Without its owner the anchor still has coordinates relative to it. If it was at (1, 0,
        // 0) and the owner was moved by 10 along x, the product puts it at (11, 0, 0) in the
        // world, where it was seen.
        frame.ApplyMatrix(ownerFrame.GetMatrix());
        SetFreeAnchor(*pasted.m_actor, *anchor, frame);
        any = true;
        if (id == LIT_ANCHOR_TARGET) ScaleLabelPlace(*pasted.m_actor, m_context.m_place[0]);
    }
    if (auto* const measurement = dynamic_cast<CLitQuotation*>(pasted.m_actor.get());
        any && measurement)
        ForgetMeasuredBox(*measurement);
    return any;
}

bool LitPastedObjects::HasPartsOfSource() const {
    // The names have been translated by FindParts, so parts that are called differently here are
    // found too. The list also has parts that nothing is attached to, which makes the answer
    // useful for free texts.
    return std::ranges::any_of(
        m_document.documentElement().child(CLIPBOARD_PARTS), [this](const auto& part) {
            return m_core.GetObjGlobalServer()->FindModifiable(XmlGetAttribute(part, "Name"));
        });
}

// The points of texts from a document of other parts might lie anywhere: they are brought into
// sight.
void LitPastedObjects::PlaceAroundCenter(const std::vector<CLitText*>& texts) const {
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(&m_viewport);
    if (texts.empty() || !projection) return;
    // Collected before any is moved: SetFreeAnchor changes the maps, and the angles need the total
    // number.
    std::vector<std::pair<CLitText*, LitRef<CLitAnchor>>> anchors;
    for (CLitText* const text : texts)
        for (const auto& [id, anchor] : text->GetAnchorMap())
            if (text->IsPointAnchor(id) && dynamic_cast<CLitAnchor3D*>(anchor.get()))
                anchors.emplace_back(text, anchor);

    const QPoint middle = QRect({}, m_viewport.GetSize()).center();
    sglVec3f center;
    m_viewport.ReadPointAtPixel(middle, center);
    CLitFrame plane = projection->GetCameraFrame();
    // The plane has the axes of the camera and goes through the point seen in the middle of the
    // window. A circle in it is therefore seen as a circle.
    plane.SetOrigin(center);
    // In a window 800 pixels high the radius is 1.414 x 800 / 8, about 141 pixels. Four points
    // then stand a quarter turn and 200 pixels apart.
    const float radius = projection->GetPixelLength(center) * std::numbers::sqrt2_v<float> *
                         float(m_viewport.GetSize().height()) / 8;
    float angle = 0;
    for (const auto& [text, anchor] : anchors) {
        CLitFrame frame;
        frame.SetOrigin(
            plane.PointToGlobal({radius * std::cos(angle), radius * std::sin(angle), 0}));
        SetFreeAnchor(*text, *anchor, frame);
        angle += 2 * std::numbers::pi_v<float> / float(anchors.size());
    }
}

// A label keeps its distance from its part, and a nearer view may not reach as far.
bool LitPastedObjects::IsInSight(CLitText& text) const {
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(&m_viewport);
    // Those on the sheet and those with an automatic layout have their places in every view.
    if (!projection || !text.GetDrawText() || text.Is2dOverlay() || text.IsPlacedAsCallout())
        return true;
    // The text is brought up to date for this view first, as the layout below is read from it.
    text.UpdateForView(*projection);
    const auto label = text.GetDrawText()->LayOutInWindow(&m_viewport);
    // The whole box must lie within the window. A label that is cut off at the edge, or has no
    // layout, counts as out of sight and is placed anew.
    return label && QRectF({}, m_viewport.GetSize()).contains(label->ToWindow(label->GetBox()));
}

// The automatic layout finds the places, which the labels keep under their own alignment.
void LitPastedObjects::PlaceLabels(const std::vector<CLitText*>& texts) const {
    const std::optional<LitViewProjection> projection = LitViewProjection::Of(&m_viewport);
    if (texts.empty() || !projection) return;
    // Every text is given the automatic alignment for one redraw, and its own is kept here in the
    // same order.
    std::vector<std::int32_t> alignments;
    for (CLitText* const text : texts) {
        alignments.push_back(text->GetCalloutAlignment());
        text->SetCalloutAlignment(LIT_ALIGN_RECTANGLE);
    }
    // The redraw is needed because the layout is found while drawing. The lock keeps this
    // intermediate picture from being presented.
    m_viewport.PushPresentLock(true);
    m_viewport.RedrawNow();
    m_viewport.PopPresentLock();
    for (std::size_t i = 0; i < texts.size(); ++i) {
        // The text takes over its place while the automatic alignment still holds. With the
        // alignment set back first, the place that was found would be lost.
        texts[i]->UpdateForView(*projection);
        texts[i]->SetCalloutAlignment(alignments[i]);
    }
}

// By the shortest way.
void LitPastedObjects::MoveIntoWindow(CLitText& text) const {
    // Insert comes here only if IsInSight was false for every label. That method returns true
    // without a projection or a drawable, so both exist at this point.
    const LitViewProjection projection = LitViewProjection::Of(&m_viewport).value();
    CLitDrawText& label = *text.GetDrawText();
    // Sets the place in space and then the callout that follows from it, so that it is right under
    // either free alignment.
    const auto place = [&](const sglVec3f& point) {
        text.SetPosition(text.GetWorldFrame().PointToLocal(point));
        text.SetCalloutPosition(label.ProjectToPaper(projection));
    };
    constexpr qreal BORDER = 4; // pixels
    const QRectF window =
        QRectF({}, m_viewport.GetSize()).adjusted(BORDER, BORDER, -BORDER, -BORDER);
    sglVec3f point = text.GetWorldFrame().PointToGlobal(label.GetTextPosition());
    // A point behind the camera has no useful place in the window. It is first moved to what lies
    // in the middle, and only then is the box laid out.
    if (!projection.IsInFront(point)) {
        m_viewport.ReadPointAtPixel(window.center().toPoint(), point);
        place(point);
    }
    const auto layout = label.LayOutInWindow(&m_viewport);
    if (!layout) return;
    const QRectF box = layout->ToWindow(layout->GetBox());
    // With a window 800 wide the usable range is 4 to 796. A box of 100 at 750 goes to 696, one at
    // -20 to 4. If the box is wider than the window, the outer max wins and its left edge stays
    // visible.
    const qreal x = std::max(std::min(box.x(), window.right() - box.width()), window.x());
    const qreal y = std::max(std::min(box.y(), window.bottom() - box.height()), window.y());
    const sglVec2f way{float(x - box.x()), float(y - box.y())};
    // The point is shifted on the screen and brought back to space with the old point as
    // reference, so that the label moves sideways and not towards the viewer.
    place(projection.Unproject(projection.Project(point) + way, point));
}
