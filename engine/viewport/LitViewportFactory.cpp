/*
 * Restores viewports, navigators and lenses from the XML of a stored document. One registrar ties
 * each element name to a factory, and the factories inherit from one another, so a viewport
 * element with nested children runs the same loaders that serve a navigator or lens element
 * standing alone. No viewport is created on the way: the values go into windows that exist
 * already, found by number or by being the current one. Standalone elements fail unless the
 * context loads a whole document, while a viewport element is then skipped with success.
 */
#include "engine/animation/LitKKeyframer.h"
#include "engine/animation/LitUntrackedChange.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/factories/LitFactoryRegistrar.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/camera/LitCameraActor.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"
#include "Fennix/property/LitPropIDServer.h"

#include <algorithm>

namespace {

bool HasPlace(const platform::XmlElement& values) {
    // Either path is enough, since the location may be stored under the camera's own name or under
    // the navigator's.
    return XmlSelectNode(values, "Actor.Location") ||
           XmlSelectNode(values, "Navigator.Camera.Location");
}

/// Converted documents hold the navigator beside its viewport.
class CLitNavigatorFactory : public CLitKObjFactory {
public:
    bool Create(const platform::XmlElement& element, LitCreatedObjects&, bool,
                CLitLoadContext& context) override {
        // A standalone element names no viewport, so the current one receives the values.
        CLitViewport* const viewport = m_pVornic->GetCurrentViewport();
        return context.m_bAsDocument && viewport && LoadNavigator(element, *viewport, context);
    }

protected:
    bool LoadNavigator(const platform::XmlElement& element, const CLitViewport& viewport,
                       CLitLoadContext& context) {
        CLitNavigator* const navigator = viewport.GetNavigator();
        if (!navigator) return false;
        CLitCameraActor* const camera = m_pVornic->GetViewportManager()->GetCameraActor();
        // Without a camera actor, or without a stored place, everything goes to the navigator and
        // the split below is not needed.
        if (!camera || !HoldsCamera(element)) {
            LoadValues(element, *navigator, context);
            return true;
        }
        // In older documents the navigator stands somewhere and moves; now their camera does.
        LoadValues(element, *camera, context);
        // Built once, at the first call that gets here, and kept for the life of the program.
        // LoadTracks below receives its address.
        static const std::set<QString> s_camera = [] {
            std::set<QString> names;
            for (const QStringView name : CLitCameraModifiers::NAMES)
                names.insert(name.toString());
            return names;
        }();
        // The navigator is the owner for both loading steps, so that neutral values and tracks end
        // up with the same object.
        const CLitPropertyContext surroundings{m_pVornic->GetObjGlobalServer(), navigator,
                                               &context};
        // The order matters: the neutral set has to be loaded before the camera's names can be
        // taken out of it, and they must be out before LitApplyNeutralValues. Otherwise the
        // navigator would get the place that the camera has already received.
        navigator->LoadNeutral(element, surroundings);
        if (CLitPropertySet* const neutral = navigator->GetNeutralSet())
            for (const QString& name : s_camera)
                neutral->RemoveProperty(CLitPropIDServer::Instance().GetID(name));
        navigator->LoadTracks(element, surroundings, m_pVornic->GetKeyframer(), &s_camera);
        LitApplyNeutralValues(*navigator);
        return true;
    }

private:
    static bool HoldsCamera(const platform::XmlElement& element) {
        // One place is enough, in the neutral values or in the key looked up for a track. An
        // element that has only other values, such as a mode, answers false and is loaded into the
        // navigator alone.
        return HasPlace(XmlSelectNode(element, "Neutral")) ||
               std::ranges::any_of(XmlSelectNodes(XmlSelectNode(element, "Tracks"), "Track"),
                                   [](const platform::XmlElement& track) {
                                       return HasPlace(XmlSelectNode(track, "Key"));
                                   });
    }
};

// A static object: the factory is tied to its element name while the program's statics are
// initialised, before a document can be read.
const LitFactoryRegistrar<CLitNavigatorFactory> s_navigators{"CLitNavigator"};

/// Converted documents hold the lens beside its viewport.
class CLitDiggerFactory : public CLitNavigatorFactory {
public:
    bool Create(const platform::XmlElement& element, LitCreatedObjects&, bool,
                CLitLoadContext& context) override {
        CLitViewport* const viewport = m_pVornic->GetCurrentViewport();
        return context.m_bAsDocument && viewport && LoadDigger(element, *viewport, context);
    }

protected:
    bool LoadDigger(const platform::XmlElement& element, CLitViewport& viewport,
                    CLitLoadContext& context) {
        // Tested first because the inspector is dereferenced below without a test of its own.
        if (!viewport.GetDigger()) return false;
        if (const CLitIPaper* const paper = viewport.GetPaper()) paper->PublishPaperSize();
        CLitInspector& digger = *viewport.GetDiggerAsInspector();
        LoadValues(element, digger, context);
        if (digger.HasTracks()) {
            // The guard lives to the end of this block, so both showing the lens and ending its
            // drag happen under it.
            const LitUntrackedChange noKeys(m_pVornic->GetKeyframer());
            viewport.SetInspector(&digger);
            digger.CancelDrag();
        }
        // Each part keeps its values in a child element named after its renderer's class. A part
        // without such a child keeps the values it has.
        for (const CLitView::Part kind : CLitView::LENS_PARTS) {
            CLitModifiable& renderer =
                *dynamic_cast<CLitILensRenderers&>(digger).GetLensRenderer(kind);
            if (const platform::XmlElement child =
                    XmlSelectNode(element, qPrintable(renderer.GetClassName())))
                LoadValues(child, renderer, context);
        }
        return true;
    }
};

const LitFactoryRegistrar<CLitDiggerFactory> s_diggers{"CLitDigger"};

/// Documents say how their viewports look and from where. The windows are there before them.
class CLitViewportFactory : public CLitDiggerFactory {
public:
    bool Create(const platform::XmlElement& element, LitCreatedObjects&, bool,
                CLitLoadContext& context) override {
        // What is only inserted doesn't change how the document is seen.
        return !context.m_bAsDocument || Read(element, context);
    }
    // Unlike Create, this reads the element whatever m_bAsDocument says.
    bool LoadScenario(const platform::XmlElement& element, CLitLoadContext& context) override {
        return Read(element, context);
    }

private:
    // What the animation begins with: a view that people don't see. Another animation has its own.
    void LoadAnimationView(const platform::XmlElement& element, CLitLoadContext& context) {
        LitCreatedObjects created;
        // The new objects are collected in created, which holds them while the list of views is
        // changed below.
        m_pVornic->GetObjGlobalServer()->CreateObject(element, created, false, context);
        CLitFList<CLitView>& views = m_pVornic->GetViewportManager()->GetViews();
        for (const LitRef<CLitObject>& object : created)
            if (auto* const view = dynamic_cast<CLitView*>(object.get())) {
                // Counts down because Remove shortens the list. From 5 views with 1 and 3 built
                // in, it removes 3, then 1, and the indices still to come stay valid.
                for (std::size_t i = views.GetCount(); i-- > 0;)
                    if (views[i]->m_bBuiltIn) views.Remove(views[i]);
                // Marked only after the former built-in views are gone. If the element yields
                // several views, each pushes out the one before, and the last remains.
                view->m_bBuiltIn = true;
                views.AddUnique(view);
            }
    }

    // What was written with several viewports may be opened in one: it shows what the first did.
    static bool IsFirst(const platform::XmlElement& element) {
        const auto getNumber = [](const platform::XmlElement& viewport) {
            return XmlGetIntAttribute(viewport, "IdentView");
        };
        // The element is compared with itself too, which holds. Among the numbers 3, 5 and 7 only
        // 3 is first; two elements that share the lowest number both are.
        return std::ranges::all_of(element.parent().children("CLitViewport"),
                                   [&](const platform::XmlElement& viewport) {
                                       return getNumber(element) <= getNumber(viewport);
                                   });
    }

    bool Read(const platform::XmlElement& element, CLitLoadContext& context) {
        const CLitViewportManager* const manager =
            m_pVornic ? m_pVornic->GetViewportManager() : nullptr;
        if (!manager) return false;
        const auto number = std::uint32_t(XmlGetIntAttribute(element, "IdentView"));
        CLitViewport* viewport = manager->FindViewportByNumber(number);
        // Leaving an element out counts as success. If the numbers 1 and 2 were stored and only
        // window 1 exists, the first element finds its window, while the second finds none, isn't
        // the lowest and is skipped.
        if (!viewport && !IsFirst(element)) return true;
        // Reached just by the lowest number, which may take any window rather than be lost.
        if (!viewport) viewport = manager->GetFirstViewport();
        if (!viewport) return false;

        if (const QString name = XmlGetAttribute(element, "Ident"); !name.isEmpty()) {
            CLitAObjGlobalServer* const server = m_pVornic->GetObjGlobalServer();
            // The viewport is out of the server while its name changes and is registered again
            // under the new one. An empty name leaves both alone.
            server->UnregisterObject({}, viewport);
            viewport->SetName(name);
            server->RegisterObject({}, viewport);
        }
        LoadValues(element, *viewport, context);
        if (CLitNavigator* const navigator = viewport->GetNavigator()) {
            bool isNumber = false;
            // A missing attribute, text or a negative number fails the conversion, and 6 or more
            // fails the range. In those cases the navigator keeps its vertical.
            const std::uint32_t axis = XmlGetAttribute(element, "WorldVertical").toUInt(&isNumber);
            if (isNumber && axis < 6) navigator->SetWorldVerticalMode(std::int32_t(axis));
        }
        // The results of the nested loaders aren't looked at: a viewport without a navigator or
        // lens is still read successfully.
        if (const platform::XmlElement navigator = XmlSelectNode(element, "CLitNavigator"))
            LoadNavigator(navigator, *viewport, context);
        if (const platform::XmlElement digger = XmlSelectNode(element, "CLitDigger"))
            LoadDigger(digger, *viewport, context);
        if (const platform::XmlElement view = XmlSelectNode(element, "CLitView"))
            LoadAnimationView(view, context);
        return true;
    }
};

const LitFactoryRegistrar<CLitViewportFactory> s_factory{"CLitViewport"};

} // namespace
