/*
 * Loads straight, corner and circular arrows from documents and brings older ones up to date.
 * Prepare edits the element of an old arrow, Complete settles thickness, head and units on the
 * drawable, and Resolve gives the oldest arrows their anchors. A width can live in the drawable,
 * the neutral properties and the animation keys, and unit conversion has to reach them all. The
 * circular factory extends both Prepare and Complete and calls the shared ones first.
 */
#include "engine/animation/LitTrack.h"
#include "engine/annotations/arrows/LitDrawRLArrowKinds.h"
#include "engine/annotations/arrows/LitRLArrowCircular.h"
#include "engine/annotations/arrows/LitRLArrowCorner.h"
#include "engine/annotations/arrows/LitRLArrowLinear.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAnnotationFactory.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/selection/LitKSelectionManager.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"

#include <cmath>

namespace {

/// Straight arrows lie between their ends, whatever scale a product has that comes in another unit.
/// Their widths are lengths in the world.
/// @{
constexpr QStringView WIDTHS[] = {u"Actor.Thickness2", u"ActorArrow.Extremity.y",
                                  u"ActorArrow.Extremity.Head"};

// Changes the key values in place, so the caller's tracks are altered although the map is const.
// Arrows with absolute sizes are left alone, as their widths aren't lengths in the world.
void TakeAnimatedWidths(const CLitRLArrowLinear& arrow, const CLitTrackMap& tracks,
                        const LitQuantityConversion& units) {
    if (arrow.GetArrowDrawable()->m_nAspectRatio == LIT_SIZING_ABSOLUTE) return;
    for (const QStringView key : WIDTHS) {
        const auto track = tracks.find(CLitPropIDServer::Instance().GetID(key));
        if (track == tracks.end() || !track->second->GetKeyMap()) continue;
        for (const auto& [time, value] : track->second->GetKeyMap()->GetKeys())
            units.ConvertSeen(*value->GetValue());
    }
}

// Converts drawable, neutral properties and keys together, so that they stay in the same unit.
// With a factor of 1000, a drawn thickness of 0.002 becomes 2.
void TakeWidths(CLitRLArrowLinear& arrow, const LitQuantityConversion& units) {
    CLitDrawRLArrow& drawable = *arrow.GetArrowDrawable();
    if (units.GetLengthFactor() == 1 || drawable.m_nAspectRatio == LIT_SIZING_ABSOLUTE) return;
    drawable.ScaleSizes(float(units.GetLengthFactor()));
    for (const QStringView key : WIDTHS)
        if (CLitProperty* const rest =
                arrow.GetNeutralProperty(CLitPropIDServer::Instance().GetID(key)))
            units.ConvertSeen(*rest);
    TakeAnimatedWidths(arrow, arrow.GetTracks(), units);
}
/// @}

/// Before it, the heads of arrows followed their thickness.
constexpr double VERSION_OF_ARROW_HEADS = 6.8;

template <class Arrow, class Drawable>
class CLitArrowFactoryOf : public CLitAnnotationFactoryOf<Arrow, Drawable> {
public:
    // Fails for an object of another type as well as when the general step fails. Only arrows
    // older than version 2 go on to get anchors, made from their frame and length.
    bool Resolve(const platform::XmlElement& element, CLitLoadContext& context) override {
        if (!CLitAnnotationFactory::Resolve(element, context)) return false;
        auto* const arrow = dynamic_cast<Arrow*>(this->FindObject(element, context));
        if (!arrow || !this->IsOlderThan(2, context)) return arrow;
        // The first arrows had a location and a length instead of anchors.
        CLitFrame frame = arrow->GetWorldFrame();
        AddMissingAnchor(*arrow, 0, frame);
        // The second anchor lies one length along the frame's own x axis, so an arrow 5 long ends
        // at local (5, 0, 0).
        frame.SetOrigin(frame.PointToGlobal({arrow->GetLength(), 0, 0}));
        AddMissingAnchor(*arrow, 1, frame);
        // The anchors hold the place now, so the old location goes before the arrow is updated
        // from them.
        arrow->GetNeutralSet()->RemoveProperty(
            CLitPropIDServer::Instance().GetID(u"Actor.Location"));
        arrow->UpdateFromAnchors();
        return true;
    }

protected:
    // Takes the stored head sizes out of the XML of old documents. Complete then finds none to
    // keep, and the head can follow the thickness.
    void Prepare(CLitActor&, const platform::XmlElement& element,
                 CLitLoadContext& context) override {
        if (!this->IsOlderThan(VERSION_OF_ARROW_HEADS, context)) return;
        for (const char* key :
             {"ActorArrow.Extremity.x", "ActorArrow.Extremity.y", "ActorArrow.Extremity.Head"})
            if (platform::XmlElement value = XmlSelectNode(XmlSelectNode(element, "Neutral"), key))
                value.remove();
    }

    void Complete(CLitActor& actor, const platform::XmlElement&,
                  CLitLoadContext& context) override {
        // An arrow that isn't measured in the world refuses edits, not what it was before.
        const auto* const thickness = dynamic_cast<const CLitPropNumerical<double>*>(
            actor.GetNeutralProperty(CLitPropIDServer::Instance().GetID(u"Actor.Thickness2")));
        auto& arrow = static_cast<CLitRLArrow&>(actor);
        // Zero stands for a missing thickness and fails the test below, as do negative, infinite
        // and NaN values.
        const float width = thickness ? float(thickness->GetValue()) : 0;
        if (width > 0 && std::isfinite(width) && !arrow.IsWorldSized()) {
            CLitDrawRLArrow& drawable = *arrow.GetArrowDrawable();
            // Read before SetThickness, which may overwrite both. With a thickness of 4 on a head
            // that follows it, the half width becomes 4 and the length 8; if only a length of 10
            // was stored, that one is put back and the half width stays 4.
            const float halfWidth = drawable.m_fHeadHalfWidth, length = drawable.m_fHeadLength;
            drawable.SetThickness(width);
            // The head follows where the document has no sizes for it.
            const auto isStored = [&actor](QStringView key) {
                return actor.GetNeutralProperty(CLitPropIDServer::Instance().GetID(key));
            };
            if (isStored(u"ActorArrow.Extremity.y")) drawable.m_fHeadHalfWidth = halfWidth;
            if (isStored(u"ActorArrow.Extremity.Head")) drawable.m_fHeadLength = length;
        }
        // Comes after the head is settled, since the conversion scales the final sizes.
        if (auto* const straight = dynamic_cast<CLitRLArrowLinear*>(&actor))
            TakeWidths(*straight, context.m_quantities);
        // By now SetThickness may have cleared the auto-size flag that KeepHead tests.
        KeepHead(arrow);
        if (CLitKSelectionManager* const selections = this->m_pVornic->GetSelectionManager())
            selections->NoteArrowName(actor.GetDisplayName());
    }

    // For tracks that are handed over separately; those the arrow already has are converted in
    // Complete through TakeWidths.
    void CompleteTracks(CLitModifiable& object, const CLitTrackMap& tracks,
                        const CLitLoadContext& context) override {
        if (const auto* const straight = dynamic_cast<const CLitRLArrowLinear*>(&object))
            TakeAnimatedWidths(*straight, tracks, context.m_quantities);
    }

private:
    /// A head that has followed the first width stays when another one is chosen, and is then saved
    /// as it was seen.
    static void KeepHead(CLitRLArrow& arrow) {
        // While the auto-size flag is set, the first thickness other than 0 still has to size the
        // head, so its sizes aren't pinned yet.
        if (arrow.IsArrowMarked() || arrow.GetArrowDrawable()->m_bAutoSize) return;
        for (const QStringView key : {u"ActorArrow.Extremity.y", u"ActorArrow.Extremity.Head"})
            if (const std::int32_t id = CLitPropIDServer::Instance().GetID(key);
                !arrow.HasNeutralProperty(id))
                arrow.AddNeutralProperty(id);
    }

    static void AddMissingAnchor(Arrow& arrow, std::int32_t id, const CLitFrame& frame) {
        const auto anchor = LitMake<CLitAnchor3D>();
        anchor->m_nId = id;
        anchor->m_bDraggable = true;
        anchor->SetWorldFrame(frame);
        // An anchor that the arrow turns down gets no property either.
        if (arrow.AddAnchor(anchor.get())) arrow.AddNeutralProperty(CLitPropAnchor::GetIDOf(id));
    }
};

class CLitRLArrowCircularFactory
    : public CLitArrowFactoryOf<CLitRLArrowCircular, CLitDrawRLArrowCircular> {
protected:
    void Prepare(CLitActor& actor, const platform::XmlElement& element,
                 CLitLoadContext& context) override {
        CLitArrowFactoryOf::Prepare(actor, element, context);
        CLitDrawRLArrow& arrow = *static_cast<CLitRLArrow&>(actor).GetArrowDrawable();
        // SetThickness reads this flag when Complete calls it: the head of an old-style arrow
        // follows every change of thickness.
        arrow.m_bOldVersion = IsOlderThan(VERSION_OF_ARROW_HEADS, context);
        if (context.m_bCurrentForm) arrow.m_nAspectRatio = LIT_SIZING_WORLD;
    }

    void Complete(CLitActor& actor, const platform::XmlElement& element,
                  CLitLoadContext& context) override {
        CLitArrowFactoryOf::Complete(actor, element, context);
        // What was assumed above is saved from now on.
        for (const QStringView key : {u"ActorArrow.OldVersion", u"ActorArrow.AspectRatio"})
            actor.AddNeutralProperty(CLitPropIDServer::Instance().GetID(key));
    }
};

using CLitRLArrowFactory = CLitArrowFactoryOf<CLitRLArrowLinear, CLitDrawRLArrowLinear>;
using CLitRLArrowCornerFactory = CLitArrowFactoryOf<CLitRLArrowCorner, CLitDrawRLArrowCorner>;

const LitFactoryRegistrar<CLitRLArrowFactory> s_straightArrows{"CLitRLArrowLinear"};
const LitFactoryRegistrar<CLitRLArrowCornerFactory> s_cornerArrows{"CLitRLArrowCorner"};
const LitFactoryRegistrar<CLitRLArrowCircularFactory> s_circularArrows{"CLitRLArrowCircular"};

} // namespace
