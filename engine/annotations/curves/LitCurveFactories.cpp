/*
 * Builds the actors and drawables of polyline curves from a document's XML and completes them once
 * their objects exist. One template serves three curve classes, and the registrars at the end
 * register it once for each under its class name. The creation hooks supply an empty curve and its
 * polyline drawable. Resolve then finds the curve again by its element and fills in what the XML
 * says about anchors and indices.
 */
#include "engine/annotations/curves/LitActorCurvePolylinePathAssociative.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/factories/LitAnnotationFactory.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropIDServer.h"
#include "sgl/nodes/sglGeode.h"

namespace {

template <class Curve>
class CLitCurveFactoryOf : public CLitAnnotationFactory {
public:
    // The base class resolves first. An object of another class, or a curve without a polyline,
    // fails before anything on it is changed.
    bool Resolve(const platform::XmlElement& element, CLitLoadContext& context) override {
        if (!CLitAnnotationFactory::Resolve(element, context)) return false;
        auto* const curve = dynamic_cast<Curve*>(FindObject(element, context));
        if (!curve || !curve->GetPolyline()) return false;
        // For documents older than 6.8 the flag is cleared here, and the property's ID is added to
        // the curve's neutral ones.
        if (curve->IsPolylineKind() && IsOlderThan(6.8, context)) {
            curve->GetPolyline()->m_bPresetInPaper = false;
            curve->AddNeutralProperty(
                CLitPropIDServer::Instance().GetID(u"ActorCurve.PresetInPaper"));
        }
        std::vector<std::int32_t> order;
        for (const platform::XmlElement& entry :
             XmlSelectNodes(XmlSelectNode(element, "ListIdAnchor"), "AnchorId"))
            order.push_back(XmlGetIntAttribute(entry, "Id"));
        // Without any AnchorId entries the curve keeps the order that it has.
        if (!order.empty()) curve->SetAnchorOrder(std::move(order));
        curve->GetPolyline()->ReadIndices(element);
        return true;
    }

protected:
    LitRef<CLitActor> CreateActor(CLitVornic& core) override { return LitMake<Curve>(&core); }
    sglRef<sglDrawable> CreateDrawable(CLitActor&) override { return sglMake<CLitDrawPolyline>(); }

    // Names the scene node of paths; other curves keep theirs. The choice depends on the template
    // argument alone, so a class derived from the associative path would get the plain name.
    void Prepare(CLitActor& actor, const platform::XmlElement&, CLitLoadContext&) override {
        if (!actor.IsPath()) return;
        const bool associative = std::is_same_v<Curve, CLitActorCurvePolylinePathAssociative>;
        actor.GetGeode()->setName(associative ? "PolylinePathAssociative" : "PolylinePath");
    }
};

const LitFactoryRegistrar<CLitCurveFactoryOf<CLitActorCurvePolyline>> s_polylineCurves{
    "CLitActorCurvePolyline"};
const LitFactoryRegistrar<CLitCurveFactoryOf<CLitActorCurvePolylinePath>> s_paths{
    "CLitActorCurvePolylinePath"};
const LitFactoryRegistrar<CLitCurveFactoryOf<CLitActorCurvePolylinePathAssociative>>
    s_associativePaths{"CLitActorCurvePolylinePathAssociative"};

} // namespace
