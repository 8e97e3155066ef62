#pragma once

#include "engine/document/core/LitForwardRef.h"
#include "engine/viewport/LitDC.h"
#include "Fennix/object/LitSet.h"
#include "Fennix/values/LitColor.h"
#include "sgl/base/sglRef.h"
#include "sgl/sglVec.h"

#include <QPoint>
#include <QRect>
#include <QSize>

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

class CLitActor;
class CLitBBox;
class CLitCamera;
class CLitDraw;
class CLitFrame;
class CLitGLFrameBuffer;
class CLitImage;
class CLitImageProperties;
class CLitMatRender;
class CLitRC;
class CLitSceneManager;
class CLitShaderProgram;
class CLitTexture;
class CLitViewportManager;
class CLitVornic;
class LitIClipPlane;
class LitIGroundShadow;
class LitIOverlays;
class LitIScreenEffects;
class QRectF;
class LitISections;
class sglDrawable;
class sglGroup;
class sglLight;
class sglStatelet;
class sglView;

/// "Viewport.Render.Mode"
enum LitRenderMode : std::int32_t {
    LIT_RENDER_SMOOTH = 0,
    LIT_RENDER_SMOOTH_OUTLINE = 1,
    LIT_RENDER_TECHNICAL = 2,
    LIT_RENDER_FLAT_TECHNICAL = 3,
    LIT_RENDER_SILHOUETTE = 4,
    LIT_RENDER_FLAT = 5,
    LIT_RENDER_WIREFRAME = 6,
    LIT_RENDER_POINTS = 7,
    LIT_RENDER_ILLUSTRATION = 8,
    LIT_RENDER_COLOR_ILLUSTRATION = 9,
    LIT_RENDER_PLAIN_ILLUSTRATION = 10,
    LIT_RENDER_CUSTOM = 11
};

/// How an idle frame is smoothed: "AntiAliasing.Type"
enum LitAntiAliasing : std::int32_t {
    /// Polygons and lines as they are drawn
    LIT_ANTI_ALIASING_SMOOTH = 0,
    /// The average of several frames
    LIT_ANTI_ALIASING_FRAMES = 1
};

/// Draws the frames of one viewport, which holds it. Everything happens on the user-interface
/// thread with the viewport's render context current. No function reports an
/// error: without a document, camera or context nothing is drawn.
///
/// A frame: `BeginView`; when it answers true `RenderView`, or `RenderViewAccum` on a context
/// without frame buffers; then `EndView`.
class CLitRenderer : public CLitObject {
public:
    using Statelets = std::vector<sglRef<sglStatelet>>;
    using Actors = std::vector<CLitActor*>;
    using Drawables = std::vector<sglRef<sglDrawable>>;

    CLitRenderer();
    ~CLitRenderer() override;
    CLitRenderer(const CLitRenderer&) = delete;
    CLitRenderer& operator=(const CLitRenderer&) = delete;

    std::size_t GetObjectSize() const override { return sizeof(CLitRenderer); }

    /// Called once by the viewport that holds the renderer; makes the lights.
    void SetViewport(CLitViewport* viewport);
    CLitViewport* GetViewport() const { return m_pViewport; }
    /// Each may be null.
    /// @{
    CLitRC* GetRC() const;
    CLitCamera* GetCamera() const;
    CLitVornic* GetVornic() const;
    CLitViewportManager* GetViewportManager() const;
    CLitSceneManager* GetSceneManager() const;
    /// @}

    /// Passes that plug in; null in a program without them.
    /// @{
    LitIOverlays* GetOverlays() const { return m_overlays.get(); }
    LitISections* GetSections() const { return m_sections.get(); }
    LitIGroundShadow* GetGroundShadow() const { return m_groundShadow.get(); }
    /// @}

    /// Frames
    /// @{
    /// Sets the view up for this viewport; false when there is nothing to draw.
    bool BeginView(const QSize& size, sglView& view, CLitCamera* camera);
    void RenderView(sglView& view);
    void RenderViewAccum(sglView& view);
    void EndView(sglView& view, CLitCamera* camera);
    /// Draw one image with the renderer's present state.
    /// @{
    void RenderPass(sglView& view);
    void RenderPassBasic(sglView& view);
    /// @}
    /// Drawing context that the renderer's passes hand to drawables.
    CLitDC& GetDC() { return *m_dc; }
    /// Camera matrices at the start of the frame.
    const CLitMatRender& GetFrameMatrices() const { return *m_frameMatrices; }
    void CaptureFrameMatrices() { CaptureCameraMatrices(GetCamera(), *m_frameMatrices); }
    /// Append the actors whose bounds intersect a rectangle, in pixels from the top left corner, or
    /// the viewport, projected with the frame's matrices; also those that are picked without a
    /// bounds test.
    /// @{
    void CollectInRect(const Actors& actors, const QPoint& corner1, const QPoint& corner2,
                       Actors& found) const;
    void CollectInViewport(const Actors& actors, Actors& found) const;
    /// @}
    /// @}

    /// Render mode
    /// @{
    /// LitRenderMode of the viewport manager.
    std::int32_t GetRenderMode() const;
    /// The mode that frames are drawn in. While a cutting plane is enabled, modes that need
    /// silhouettes or layers fall back to smooth with outlines.
    std::int32_t GetDrawnMode() const;
    /// A cutting plane is enabled.
    bool IsSceneCut() const;
    /// Gives the scene the look of a mode and stores it in the viewport manager.
    void ApplyRenderMode(std::int32_t mode);
    /// Silhouettes are drawn, or computed after the scene.
    void SetSilhouetteMode(bool on) { m_bSilhouettes = on; }
    bool IsSilhouetteMode() const { return m_bSilhouettes && !IsSceneCut(); }
    /// Off, the inside of surfaces is drawn and lit too.
    void SetBackCulling(bool on) { m_bTwoSided = !on; }
    bool IsTwoSided() const { return m_bTwoSided; }
    /// @}

    /// The scene
    /// @{
    /// One pass in the present render mode, with its background. `reflected` is the image in the
    /// ground.
    void DrawScene(sglView& view, bool reflected);
    /// Background, ground and back widgets: what views call before they draw.
    void PrepareFrame();
    /// Background, ground and shadow for a scene in a frame buffer; for its mirror image only the
    /// background.
    void DrawBehindScene(bool reflected);
    void DrawGround();
    void DrawGroundReflection(sglView& view);
    /// Draws as much as the frame's time allows while the user navigates: the largest parts first,
    /// with one light.
    void DrawFastPath();
    void DrawHiddenLinePasses(sglView& view);
    /// Draws surfaces and their outlines with separate depth offsets.
    void DrawOutlinedView(sglView& view);
    void DrawPlainPass(sglView& view);
    void DrawCustomMode(sglView& view);
    void DrawCustomModeLayers(sglView& view);
    /// Fills the depth buffer, then draws the edges of back faces, of which only silhouettes stay
    /// visible.
    void DrawViewWithEdges(sglView& view);
    /// Largest opaque actors first, then translucent ones.
    void BuildFastPathOrder();
    void ClearFastPathOrder() { m_fastPath.clear(); }
    /// @}

    /// Lights: a preset, 0 for those of the document
    /// @{
    /// Called for each frame; costs nothing while nothing changes.
    void SetLightingMode(std::int32_t mode);
    std::int32_t GetLightingMode() const { return m_nLightingMode; }
    /// Lights that stay in the scene instead of turning with the viewer.
    void SetStaticLighting(bool on);
    bool IsStaticLighting() const { return m_bStaticLighting; }
    void SetDiffuseScale(float scale);
    void SetSpecularScale(float scale);
    float GetDiffuseScale() const { return m_fDiffuseScale; }
    float GetSpecularScale() const { return m_fSpecularScale; }
    using Lights = std::vector<sglRef<sglLight>>;
    void AddLight(sglLight* light);
    void RemoveLight(sglLight* light);
    void DetachLights();
    const Lights& GetLights() const { return m_lights; }
    /// @}

    /// Background
    /// @{
    struct Background {
        CLitColor m_color;
        /// Of the lower edge.
        CLitColor m_footColor;
        std::uint8_t m_nAlpha = 255;
        bool m_bGradient = false;
        /// The gradient follows the camera like a sky.
        bool m_bDynamicGradient = false;
        /// Former frames shine through.
        bool m_bMotionBlur = false;
        /// Of the image: 0 fits in, 1 fills the viewport, 2 lies around the scene.
        std::int32_t m_nImageFillMode = 0;
    };
    Background m_background;
    const CLitColor& GetBackgroundColor() const { return m_background.m_color; }
    void SetMotionBlur(bool on);
    void DrawBackground(bool flip);
    /// Begins each pass in place of background and ground, if there is one, and clears the target.
    std::function<void()> m_drawBehind;
    void SetBackgroundImage(const LitForwardRef<CLitImage>& image);
    CLitImage* GetBackgroundImage() const;
    void LoadBackgroundImage(const QString& path);
    /// As it was given, also while the file is missing; empty without an image.
    const QString& GetBackgroundImagePath() const { return m_backgroundImagePath; }
    void DrawPaperSheet();
    /// Small, in the lower right corner.
    void DrawLogo(const CLitTexture& logo);
    /// Upright, within a LitFlatDrawing that counts from the top; fades towards its upper edge.
    static void DrawTexture(const CLitTexture& texture, const QRectF& area,
                            std::uint8_t upperAlpha = 255);
    void DrawFrameShade();
    void DrawCaption(const QString& text);
    void DrawViewportEdges();
    void DrawSceneBuffer();
    /// @}

    /// Effects that the viewport requests; the preferences can override them
    /// @{
    struct Effects {
        bool m_bDepthOfField = false;
        /// Angle of the lens in radians.
        float m_fDepthOfFieldSize = 0.015f;
        std::int32_t m_nDepthOfFieldPasses = 32;
        bool m_bAmbientOcclusion = false;
        float m_fAmbientOcclusionPower = 1.5f;
        float m_fAmbientOcclusionRadius = 15.0f;
        bool m_bPerPixelLighting = false;
        bool m_bShadowMap = false;
        bool m_bGlow = false;
        float m_fGlowPower = 1.5f;
    };
    Effects m_effects;
    /// Also without the setting, where a lamp stands in the scene: its light may fall between the
    /// corners of a face.
    bool WantsPerPixelLighting() const;
    /// Whether an effect is drawn in the present frame.
    /// @{
    bool IsDepthOfFieldActive() const;
    bool IsAmbientOcclusionActive() const;
    bool IsPerPixelLightingActive() const;
    bool IsShadowMapActive() const;
    bool IsGlowActive() const { return m_effects.m_bGlow; }
    /// @}
    /// @}

    /// What a frame consists of; callers set these for one frame or permanently
    /// @{
    struct Switches {
        /// The background step clears these.
        /// @{
        bool m_bClearDepth = true;
        bool m_bClearColor = true;
        /// @}
        /// Messages, compass and widgets over the scene.
        bool m_bOverlays = true;
        bool m_bAnnotations = true;
        bool m_bCompass = true;
        bool m_bCompassAllowed = true;
        bool m_bMessages = true;
        /// The hover highlight shows the curves of the actor too.
        bool m_bHoverCurves = false;
        /// Anti-aliasing that averages several frames, each shifted by a fraction of a pixel.
        bool m_bIdleAntiAliasing = false;
        /// User input ends the averaging of frames early.
        bool m_bInterruptible = true;
        bool m_bKeepLights = false;
        /// Picking: each object is drawn in a colour that encodes its number.
        bool m_bPickColors = false;
        /// No screen-space effects, and no buffers for them.
        bool m_bBasicPass = false;
        /// The frame is drawn while the user rests, or in the best quality.
        /// @{
        bool m_bIdlePass = false;
        bool m_bHighQualityPass = false;
        /// @}
        /// The viewport is embedded in another program's window and gets a soft border.
        bool m_bEmbedded = false;
    };
    Switches m_switches;
    void SetDrawCompass(bool on) { m_switches.m_bCompass = on; }
    /// LitAntiAliasing
    std::int32_t m_nAntiAliasingKind = LIT_ANTI_ALIASING_FRAMES;
    /// How many coming frames end with the depth of translucent actors.
    std::int32_t m_nTransparencyFrames = 0;
    /// Pushes surfaces back behind the lines on them; 0 for none.
    float m_fPolygonOffset = 0.0f;
    bool m_bLighting = true;
    /// How much the lens that is drawn enlarges, from 0 to 1.
    float m_fLensZoom = 0.0f;
    /// Of the image whose tiles are drawn; null for the document's profile.
    const CLitImageProperties* m_pImageSettings = nullptr;
    /// Behind the scene of that image, in place of the viewport's background.
    std::optional<CLitColor> m_imageBackground;
    /// Behind the same scene in the frame buffer's spare colour, where that is drawn to as well.
    std::optional<CLitColor> m_spareBackground;
    /// @}

    /// Overlays of whole actors
    /// @{
    void WriteActorsDepth(const Actors& actors);
    /// Actors whose interferences are shown.
    void SetHighlightSet(const CLitSet<CLitActor>& actors);
    const CLitSet<CLitActor>& GetHighlightSet() const { return m_highlightSet; }
    bool m_bHighlightSetOn = false;
    /// @}

    /// The outline drawables of all meshes
    /// @{
    void SetMeshOutlines(bool on);
    /// After some have come, or are shown in another way.
    void UpdateMeshOutlines(const Actors& actors);
    bool AreMeshOutlinesOn() const { return m_bMeshOutlines; }
    /// LitOutlineMode
    void SetSharedEdgesLevel(std::int32_t level);
    std::int32_t GetSharedEdgesLevel() const { return m_nSharedEdgesLevel; }
    void ApplyCustomModeStyles(bool entering);
    void EnableCustomModeOutlines();
    /// A mesh has another style: the next frame of the custom mode looks for outlines again.
    void InvalidateCustomMode() { m_bCustomModePrepared = false; }
    /// @}

    /// Ground, its shadow and its reflection
    /// @{
    bool IsGroundVisible() const;
    void SetGroundOn(bool on);
    bool AreGroundShadowsOn() const;
    /// The shadow is made anew for every frame of an animation.
    bool m_bShadowFollowsAnimation = false;
    /// @}

    /// OpenGL state that is set up by one function and restored by another
    /// @{
    /// Over everything, unlit; closed by PopRenderState.
    /// @{
    void BeginOverlay(bool front);
    void PopRenderState();
    /// @}
    /// Hidden by the scene, lit as before; closed by glPopAttrib.
    void BeginDepthTestedOverlay();
    /// One light from the viewer; adds a glPopAttrib.
    void SetupHeadlight();
    /// Lays a texture over the scene as a projector in the camera's place would; null for that of
    /// the viewport.
    void SetupProjectiveTexGen(CLitCamera* camera);
    static void DisableTexGen();
    /// No texture, and texture coordinates as they are.
    static void ResetTextureUnits();

    /// One unit is one pixel of an area of that size; y is counted from its top or its bottom. The
    /// clip planes are off until somebody turns them on again. End2D ends them all.
    ///
    /// In a tile of a large image the area is the tile's share of it, unless `tiled` is false.
    /// @{
    static void Begin2D(int width, int height, bool fromTop, bool tiled = true);
    /// Over the whole viewport.
    static void Begin2DInViewport(bool fromTop, bool tiled = true);
    /// The same for GL_SELECT: only what lies in the rectangle, given in pixels from the top left
    /// corner, is hit.
    static void Begin2DPick(const QPoint& corner1, const QPoint& corner2, bool fromTop);
    static void End2D();
    /// True between such a Begin and its End2D.
    static bool Is2D() { return s_b2D; }
    /// Where the user clicked, in pixels from the viewport's top left corner: 2D handles compare
    /// their position with it. Set by the picking code.
    /// @{
    static const QPoint& GetPickPoint() { return s_pickPoint; }
    static void SetPickPoint(const QPoint& point) { s_pickPoint = point; }
    /// @}
    /// Rectangle of the pick in progress. Begin2D restricts drawing to it, so that 2D items are hit
    /// only there.
    /// @{
    static const std::optional<QRect>& GetPickArea() { return s_pickArea; }
    static void SetPickArea(const std::optional<QRect>& area) { s_pickArea = area; }
    /// @}
    /// @}

    /// Load a camera's matrices into OpenGL; PopProjectionAndModelView restores the former ones.
    /// Return false and change nothing when the camera or the viewport is missing.
    /// @{
    static bool LoadCameraMatrices(const CLitCamera* camera, const QSize& size);
    /// With GL_SELECT only what lies in the rectangle is hit.
    bool LoadCameraMatricesForPick(const CLitCamera* camera, unsigned renderMode,
                                   const QPoint& corner1, const QPoint& corner2) const;
    bool SetupProjectionForCamera(const CLitCamera* camera) const;
    bool SetupNavigatorProjection(unsigned renderMode, const QPoint& corner1,
                                  const QPoint& corner2) const;
    /// Loads the matrices of the viewport's camera.
    bool SetupCameraProjection() const;
    static void PopProjectionAndModelView();
    /// @}
    void CaptureCameraMatrices(const CLitCamera* camera, CLitMatRender& matrices) const;

    /// Clip planes of the cutting planes
    /// @{
    using ClipPlanes = std::array<bool, 3>;
    static void DisableClipPlanes();
    static ClipPlanes SaveClipPlaneStates();
    void ApplyClipPlaneStates(const ClipPlanes& planes) const;
    /// Faces in the plane are kept with what lies behind it, or else with what lies in front.
    void EnableClipPlane(const LitIClipPlane& plane, unsigned number, bool flip,
                         bool keepsFaces = true) const;
    void EnableCuttingClipPlanes(bool flip) const;
    void ReenableCuttingClipPlanes() const;
    /// @}

    /// Coordinates that face the viewer, with their origin at the point and the world's scale.
    /// @{
    static void BeginViewAlignedAt(const sglVec3f& point);
    static void EndViewAligned();
    /// @}
    /// The world's length of a hundredth of the gizmos' size (0.9 pixels by default) at the depth
    /// of the current origin: sizes that are multiples of it stay the same on the screen.
    static float GetMarkerScale();
    /// Call it after setting the line's width. Picks aren't smoothed.
    static void SmoothLines();
    /// The matrices with which the scene of the viewport that is being drawn, or picked from, was
    /// drawn: those of the current context may hold an object's place or a pick region. Whoever
    /// draws without a viewport sets them; null for none.
    /// @{
    static const CLitMatRender* GetSceneView();
    static void SetSceneView(const LitRef<CLitMatRender>& view);
    /// @}
    /// @}

    /// Clears colour and depth, as far as the switches ask for it, to the background colour.
    void ClearTarget();
    void ClearSpareColor();
    /// Draws items clipped by the cutting planes, except for handles and for items that aren't cut.
    void DrawItemsHonouringClip(const std::vector<CLitDraw*>& items);
    static void CallDrawables(const Drawables& drawables);
    /// Of the render context; null without one.
    CLitShaderProgram* GetProgram(int kind) const;
    /// Capabilities of the GL context
    /// @{
    bool HasFullColorTarget() const;
    bool CanUseAuxBuffer() const;
    bool CanRenderToTexture() const;
    bool CanRenderPickingBuffer() const;
    /// @}

private:
    using Pass = void (CLitRenderer::*)(sglView&);

    void CreateStatelets();
    void ApplyOverrideStatelets(sglView& view);
    void RenderFrame(sglView& view, Pass pass);
    void RenderFinePicture(sglView& view, CLitCamera& camera, bool depthOfField);
    void AddToMean(CLitGLFrameBuffer& frame, CLitGLFrameBuffer& sum, int count);
    void MarkCutFrame();
    void DrawTransparentDepth();
    void DrawHighlightSet(sglView& view);
    /// Set up and finish a pass with lighting by shaders or with screen-space effects. StartEffects
    /// returns false when the pass needs neither.
    /// @{
    bool StartEffects(CLitRC& rc);
    void EndEffects(CLitRC& rc);
    /// @}
    /// The lights' configuration, as bits for shader programs.
    std::uint32_t GetLightFlags() const;
    /// What the present lights were made for.
    struct LightSetUp {
        std::int32_t m_nPreset = -1;
        bool m_bStatic = false;
        float m_fDiffuseScale = 1.0f;
        float m_fSpecularScale = 1.0f;
        bool operator==(const LightSetUp&) const = default;
    };
    void RemoveForeignLights();
    /// Document lights that are switched on and visible.
    Lights FindDocumentLights() const;
    /// The viewer's node, or that of the scene; null without it.
    sglGroup* GetLightParent(bool isStatic) const;
    bool IsEffectActive(bool wanted, int control, int action) const;

    /// Device pixels to one of those that widths are given in.
    float GetPixelRatio() const;
    /// Updates, culls and draws.
    /// @{
    static void DrawView(sglView& view);
    static void DrawView(sglView& view, const Statelets& overrides);
    void DrawSurfaces(sglView& view);
    static void DrawSurfaceDepth(sglView& view, const Statelets& statelets);
    /// @}
    static bool IsUnlitMode(std::int32_t mode) {
        return mode == LIT_RENDER_FLAT_TECHNICAL || mode == LIT_RENDER_SILHOUETTE;
    }
    /// Every actor of the scene, valid until the scene changes.
    const Actors& GetSceneActors() const;
    void KeepMaterials();
    void RestoreMaterials();
    void PaintIllustration(bool colored);
    void DrawFaintly(const Actors& meshes) const;
    /// Without frame buffers edges are smoothed as they are drawn.
    /// @{
    bool SmoothsPolygons() const;
    void SmoothOpaqueActors(bool on);
    /// @}

    /// Gradient or colour, and the image, over the whole viewport.
    void PaintBackground(bool flip);
    void PaintGradient(bool flip);
    void PaintBackgroundImage(bool flip);
    void PaintSurroundings();
    void DrawBackWidgets();
    /// Null while there is no ground shadow or it is switched off.
    LitIGroundShadow* GetShownGroundShadow() const;
    void RefreshGroundShadow(LitIGroundShadow& shadow);
    const CLitImageProperties& GetImageSettings() const;

    void SelectWindowBuffer(unsigned buffer) const;
    static void SetGlobalAmbientLight();
    void SetupSingleLight(const float (&ambient)[4], const float (&diffuse)[4],
                          const float (&specular)[4]) const;
    void SetupFastLight() const;
    template <class Visit>
    void ForClippingPlanes(Visit visit) const;

    static inline bool s_b2D = false;
    static inline QPoint s_pickPoint;
    static inline std::optional<QRect> s_pickArea;

    CLitViewport* m_pViewport = nullptr; // holds this renderer
    LitValue<CLitDC> m_dc;
    LitRef<CLitMatRender> m_frameMatrices;
    LitForwardRef<CLitTexture> m_backgroundTexture;
    QString m_backgroundImagePath;

    // Of the render mode
    std::int32_t m_nPolygonStyle = 0;
    bool m_bFlatShading = false;
    bool m_bSilhouettes = false;
    bool m_bTwoSided = false;
    bool m_bMeshOutlines = false;
    bool m_bCustomModePrepared = false;
    std::int32_t m_nSharedEdgesLevel = 1; // LIT_OUTLINE_ALL_EDGES

    /// State that applies to a whole view.
    struct ViewLook {
        bool m_bTwoSided = false;
        std::int32_t m_nPolygonStyle = 0;
        bool m_bFlatShading = false;
        float m_fPolygonOffset = 0.0f;
        bool m_bLighting = true;
        float m_fPointSize = 1.0f;
        bool operator==(const ViewLook&) const = default;
    };
    ViewLook m_viewLook;
    Statelets m_viewStatelets;
    // For passes that make lines out of depth
    /// @{
    Statelets m_depthStatelets;      // depth alone, pulled towards the viewer
    Statelets m_frontDepthStatelets; // the same, of front faces
    Statelets m_backLineStatelets;   // the edges of back faces
    Statelets m_backDepthStatelets;  // depth alone, pushed back a little
    Statelets m_offsetStatelets;     // surfaces behind their edges
    Statelets m_opaqueOffsetStatelets;
    float m_fStateletsRatio = 1.0f; // the pixel ratio that they were made for
    /// @}

    std::int32_t m_nLightingMode = 0;
    bool m_bStaticLighting = false;
    float m_fDiffuseScale = 1.0f;
    float m_fSpecularScale = 1.0f;
    Lights m_lights;
    LightSetUp m_lightSetUp;

    std::unique_ptr<LitIOverlays> m_overlays;
    std::unique_ptr<LitIScreenEffects> m_screenEffects;
    std::unique_ptr<LitIGroundShadow> m_groundShadow;
    std::unique_ptr<LitISections> m_sections;

    CLitSet<CLitActor> m_highlightSet;
    struct FastPathActor {
        /// Minus the size of an opaque actor, one by the size of a translucent one.
        float m_fKey;
        CLitActor* m_pActor;
    };
    std::vector<FastPathActor> m_fastPath; // by key; of what the viewport manager shows
    std::uint32_t m_nFastPathVersion = 0;
};

/// For shapes that are drawn a second time to take them away again.
/// @{
void BeginXorDrawing();
void EndXorDrawing();
/// @}

/// Patterns for glPolygonStipple.
/// @{
const std::uint8_t* GetCheckerStipple();
const std::uint8_t* GetHatchStipple();
/// @}
