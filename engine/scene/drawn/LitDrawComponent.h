#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "engine/geometry/math/LitBBox.h"
#include "engine/geometry/math/LitLocation.h"
#include "engine/scene/drawn/LitDrawHack.h"
#include "engine/scene/tree/LitModifiable.h"

#include <array>
#include <optional>

class CLitDC;
class CLitMatRender;
class CLitPropLocation;
class CLitViewport;
class sglGeoSet;
template <class T>
class CLitProp;

/// Base of the drawables that an actor puts into its geode: texts, polylines, line ends, icons.
/// Each has a place inside of the actor and properties of its own, which the actor writes into its
/// element. Both the scene graph's references and the engine's keep it alive.
///
/// drawImpl pushes the transform, draws and pops it; it asks for the scale that makes sizes on the
/// screen constant.
class CLitDrawComponent : public CLitModifiable, public CLitDrawHack, public CLitVornicHandler {
public:
    CLitDrawComponent();
    ~CLitDrawComponent() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawComponent); }
    std::size_t GetMemoryUsage() const override;
    CLitDrawComponent* Clone() const override = 0;

    /// Place, scale and switches; an enabled component's properties too.
    void CopyFrom(const CLitModifiable& source) override;

    /// XML: an element named after the class, with the name as "Ident"
    /// @{
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    /// Returns the element, for what subclasses add.
    platform::XmlElement WriteXml(const platform::XmlElement& parent, CLitSaveContext* context);
    /// What subclasses added.
    virtual void ReadXml(const platform::XmlElement& /*element*/) {}
    /// @}

    /// Properties that every component has; subclasses list them
    /// @{
    LitRef<CLitIModifier> MakeLocationModifier();
    LitRef<CLitIModifier> MakeBillboardModifier();
    virtual void SetLocationFromProperty(CLitPropLocation* property);
    virtual void SetBillboardFromProperty(CLitProp<bool>* property);
    /// @}

    /// Drawn over the geometry, however deep it lies.
    /// @{
    virtual void SetStayOnTop(bool on) { m_bStayOnTop = on; }
    bool IsStayOnTop() const { return m_bStayOnTop; }
    bool sortsLast() const override { return IsStayOnTop(); }
    /// @}

    /// Line segments by the component's parts, in the order of their numbers.
    using Segments = std::map<std::int32_t, std::vector<std::array<sglVec3d, 2>>>;
    /// Output as lines: adds what the component looks like in a frame.
    virtual void Vectorize(Segments& /*segments*/, const CLitFrame& /*frame*/, CLitDC* /*dc*/) {}
    /// The triangles that hide lines behind the component; null for none.
    virtual sglRef<sglGeoSet> CreateGeoSet(CLitViewport* viewport, const CLitFrame& frame,
                                           bool option);

    /// The length of a pixel at a point of the current coordinates, measured in `viewFrame`, which
    /// receives the viewer's place in them: drawing in that frame, moved to the point, faces the
    /// viewer. 1 when there is no view, or sizes are pixels already.
    static float ComputeScreenScaleFactor(CLitFrame& viewFrame, const sglVec3f& point);
    /// The same for a given frame of the viewer, in the view that the scene is drawn with.
    static float ComputeScreenScaleAt(const CLitFrame& viewFrame, const CLitMatRender& scene,
                                      const sglVec3f& point);

    /// The label's point, when the owning actor moves it.
    void SetReferencePoint(const sglVec3f& point) { m_referencePoint = point; }

    /// Belongs to its actor's list of components, which documents keep.
    bool m_bEnabled = false;
    /// Inside of the actor.
    CLitLocation m_location;
    bool m_bBillboard = false;
    float m_fScale = 1.0f;
    CLitLocation m_billboardLocation;

protected:
    /// Drawing in the component's place, turned to the viewer when it is a billboard. Each push
    /// needs its pop.
    /// @{
    void PushTransform() const;
    void PopTransform() const;
    /// Keeps the origin and faces the viewer. The caller pops the matrix.
    static void PushBillboardRotation();
    /// @}

    /// A point of a frame in the window, counted from the top.
    static sglVec3f ProjectLocalPoint(const CLitMatRender& scene, const CLitFrame& frame,
                                      const sglVec3f& point);
    static std::array<sglVec3d, 2> TransformPointPair(const CLitFrame& frame, const sglVec3f& a,
                                                      const sglVec3f& b);

    std::optional<sglVec3f> m_referencePoint;
    /// Built and kept by subclasses that have one.
    sglRef<sglGeoSet> m_geoSet;

private:
    void onFirstReference() const override;
    void onLastReference() const override;

    bool m_bStayOnTop = false;
};
