/*
 * Creates freehand lines and circles from document elements, through two factories registered
 * under the names of their classes. For a freehand line, Prepare fills the polyline either from
 * loose geometry of an old document or from the line's own XML node. A circle needs no such step
 * here; its factory only passes the finished name on.
 */
#include "engine/actors/shapes/LitLooseGeometry.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/redlines/LitDrawRLCircle.h"
#include "engine/annotations/redlines/LitRLCircle.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAnnotationFactory.h"
#include "engine/selection/LitKSelectionManager.h"
#include "Fennix/forms/LitXml.h"
#include "sgl/geosets/sglLineStripSet.h"
#include "sgl/nodes/sglGeode.h"

namespace {

/// Old documents keep freehand lines among the geometry of their parts.
void TakeStrips(sglGeode& geometry, CLitDrawPolyline& line) {
    LitDrawableList drawables;
    CLitActor::CollectNodeDrawables(&geometry, drawables);
    for (const sglRef<sglDrawable>& drawable : drawables) {
        const auto* const strips = dynamic_cast<const sglLineStripSet*>(drawable.get());
        if (!strips || !strips->getVertices().isUsable()) continue;
        // The strips share one run of vertices, so this index goes on across them. With lengths 3
        // and 2 the first strip takes points 0 to 2 and the second 3 and 4, followed by strip
        // counts of 3 and 2.
        std::size_t next = 0;
        for (unsigned strip = 0; strip < strips->getNumPrimitives(); ++strip) {
            const unsigned count = strips->getStripLengths()[strip];
            for (unsigned i = 0; i < count; ++i)
                line.AddPointVec(strips->getVertices().getPoint<float>(next++));
            line.AddStripCount(std::int32_t(count));
        }
    }
}

class CLitRedlineFactory : public CLitAnnotationFactoryOf<CLitRedline, CLitDrawPolyline> {
protected:
    // The polyline must already be in the actor's geode. The XML node is read for documents from
    // 3.099 on, and also for an older one whose loose geometry comes back null.
    void Prepare(CLitActor& actor, const platform::XmlElement& element,
                 CLitLoadContext& context) override {
        CLitDrawPolyline& line = *GetPolylineDrawable(actor);
        const sglRef<sglGeode> old = IsOlderThan(3.099, context)
                                         ? LitLoadLooseGeometry(*m_pVornic, element, context)
                                         : nullptr;
        if (old)
            TakeStrips(*old, line);
        else
            line.ReadXml(XmlSelectNode(element, "CLitDrawPolyline"));
    }
};

class CLitRLCircleFactory : public CLitAnnotationFactoryOf<CLitRLCircle, CLitDrawRLCircle> {
protected:
    // The display name is read from the actor, so this belongs after loading. Without a selection
    // manager the step is left out.
    void Complete(CLitActor& actor, const platform::XmlElement&, CLitLoadContext&) override {
        if (CLitKSelectionManager* const selections = m_pVornic->GetSelectionManager())
            selections->NoteCircleName(actor.GetDisplayName());
    }
};

const LitFactoryRegistrar<CLitRedlineFactory> s_freehandLines{"CLitRedline"};
const LitFactoryRegistrar<CLitRLCircleFactory> s_circles{"CLitRLCircle"};

} // namespace
