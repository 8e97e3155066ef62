#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/redlines/LitDrawRLCircle.h"
#include "engine/annotations/redlines/LitRLCircle.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitActorFactory.h"
#include "engine/factories/LitAnnotationFactory.h"
#include "engine/selection/LitKSelectionManager.h"
#include "Fennix/forms/LitXml.h"
#include "sgl/geosets/sglLineStripSet.h"

namespace {

/// Old documents keep freehand lines among the geometry of their parts.
class CLitStrokeGeometryReader : public CLitActorFactory {
public:
    void Read(const QString& reference, CLitLoadContext& context, CLitDrawPolyline& line) {
        const auto holder = LitMake<CLitActor>(m_pVornic);
        if (!LoadGeometry(*holder, reference, context)) return;
        for (const auto& drawable : holder->GetDrawables()) {
            const auto* const strips = dynamic_cast<const sglLineStripSet*>(drawable.get());
            if (!strips || !strips->getVertices().isUsable()) continue;
            std::size_t next = 0;
            for (unsigned strip = 0; strip < strips->getNumPrimitives(); ++strip) {
                const unsigned count = strips->getStripLengths()[strip];
                for (unsigned i = 0; i < count; ++i)
                    line.AddPointVec(strips->getVertices().getPoint<float>(next++));
                line.AddStripCount(std::int32_t(count));
            }
        }
    }
};

class CLitRedlineFactory : public CLitAnnotationFactoryOf<CLitRedline, CLitDrawPolyline> {
protected:
    void Prepare(CLitActor& actor, const platform::XmlElement& element,
                 CLitLoadContext& context) override {
        CLitDrawPolyline& line = *GetPolylineDrawable(actor);
        const QString geometry = XmlGetAttribute(element, "IdentGeom");
        if (IsOlderThan(3.099, context) && !geometry.isEmpty()) {
            const auto reader = LitMake<CLitStrokeGeometryReader>();
            reader->SetVornic(m_pVornic);
            reader->Read(geometry, context, line);
        } else {
            line.ReadXml(XmlSelectNode(element, "CLitDrawPolyline"));
        }
    }
};

class CLitRLCircleFactory : public CLitAnnotationFactoryOf<CLitRLCircle, CLitDrawRLCircle> {
protected:
    void Complete(CLitActor& actor, const platform::XmlElement&, CLitLoadContext&) override {
        if (CLitKSelectionManager* const selections = m_pVornic->GetSelectionManager())
            selections->NoteCircleName(actor.GetDisplayName());
    }
};

const LitFactoryRegistrar<CLitRedlineFactory> s_freehandLines{"CLitRedline"};
const LitFactoryRegistrar<CLitRLCircleFactory> s_circles{"CLitRLCircle"};

} // namespace
