#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/factories/LitFactoryRegistrar.h"
#include "engine/storage/io/LitFList.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/viewport/LitInspector.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/LitView.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/forms/LitXml.h"

namespace {

/// Converted documents hold the lens beside its viewport.
class CLitDiggerFactory : public CLitKObjFactory {
public:
    bool Create(const platform::XmlElement& element, LitCreatedObjects&, bool,
                CLitLoadContext& context) override {
        CLitViewport* const viewport = m_pVornic->GetCurrentViewport();
        return context.m_bAsDocument && viewport && LoadDigger(element, *viewport, context);
    }

protected:
    bool LoadDigger(const platform::XmlElement& element, CLitViewport& viewport,
                    CLitLoadContext& context) {
        if (!viewport.GetDigger()) return false;
        CLitInspector& digger = *viewport.GetDiggerAsInspector();
        LoadValues(element, digger, context);
        if (digger.HasTracks()) {
            viewport.SetInspector(&digger);
            digger.CancelDrag();
        }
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
    bool LoadScenario(const platform::XmlElement& element, CLitLoadContext& context) override {
        return Read(element, context);
    }

private:
    // What the animation begins with: a view that people don't see.
    void LoadAnimationView(const platform::XmlElement& element, CLitLoadContext& context) {
        LitCreatedObjects created;
        m_pVornic->GetObjGlobalServer()->CreateObject(element, created, false, context);
        for (const LitRef<CLitObject>& object : created)
            if (auto* const view = dynamic_cast<CLitView*>(object.get())) {
                view->m_bBuiltIn = true;
                m_pVornic->GetViewportManager()->GetViews().AddUnique(view);
            }
    }

    bool Read(const platform::XmlElement& element, CLitLoadContext& context) {
        const CLitViewportManager* const manager =
            m_pVornic ? m_pVornic->GetViewportManager() : nullptr;
        if (!manager) return false;
        const auto number = std::uint32_t(XmlGetIntAttribute(element, "IdentView"));
        CLitViewport* viewport = manager->FindViewportByNumber(number);
        if (!viewport) viewport = manager->GetFirstViewport();
        if (!viewport) return false;

        if (const QString name = XmlGetAttribute(element, "Ident"); !name.isEmpty()) {
            CLitAObjGlobalServer* const server = m_pVornic->GetObjGlobalServer();
            server->UnregisterObject({}, viewport);
            viewport->SetName(name);
            server->RegisterObject({}, viewport);
        }
        LoadValues(element, *viewport, context);
        const platform::XmlElement navigator = XmlSelectNode(element, "CLitNavigator");
        if (navigator && viewport->GetNavigator())
            LoadValues(navigator, *viewport->GetNavigator(), context);
        else if (viewport->GetNavigator())
            // It was read before, and another vertical axis has turned the camera since.
            LitApplyNeutralValues(*viewport->GetNavigator());
        if (const platform::XmlElement digger = XmlSelectNode(element, "CLitDigger"))
            LoadDigger(digger, *viewport, context);
        if (const platform::XmlElement view = XmlSelectNode(element, "CLitView"))
            LoadAnimationView(view, context);
        return true;
    }
};

const LitFactoryRegistrar<CLitViewportFactory> s_factory{"CLitViewport"};

/// Converted documents hold the navigator beside its viewport.
class CLitNavigatorFactory : public CLitKObjFactory {
public:
    bool Create(const platform::XmlElement& element, LitCreatedObjects&, bool,
                CLitLoadContext& context) override {
        const CLitViewport* const viewport = m_pVornic->GetCurrentViewport();
        if (!context.m_bAsDocument || !viewport || !viewport->GetNavigator()) return false;
        LoadValues(element, *viewport->GetNavigator(), context);
        return true;
    }
};

const LitFactoryRegistrar<CLitNavigatorFactory> s_navigators{"CLitNavigator"};

} // namespace
