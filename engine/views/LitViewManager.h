#pragma once

#include "engine/document/core/LitForwardRef.h"
#include "engine/scene/group/LitHandleT.h"
#include "engine/settings/profiles/LitKProfileManager.h"
#include "engine/views/LitShownForLook.h"
#include "engine/views/LitViewProperties.h"

#include <QString>

#include <map>
#include <set>
#include <utility>

class CLitBufferColor;
class CLitModifiable;
class CLitView;
class CLitViewport;

/// Makes the document's views. Its profiles say what of the scene a view keeps.
///
/// Views are taken from a viewport and belong to nobody yet: the caller puts them into a list. They
/// are null without document.
class CLitViewManager : public CLitKProfileManager {
public:
    CLitViewManager();

    std::size_t GetObjectSize() const override { return sizeof(CLitViewManager); }

    CLitViewProperties* GetCurrentProfile(bool registerDefault = true, bool load = true) override;
    CLitViewProperties* GetCurrentViewProperties() { return GetCurrentProfile(); }

    /// What is shown of the objects, and the compass.
    LitRef<CLitView> NewLayerView(CLitViewport& viewport, const QString& name) const;
    /// That, the cameras, the look of the viewport and its lens.
    LitRef<CLitView> CreateViewFromViewport(CLitViewport& viewport, const QString& name,
                                            bool makeThumbnail) const;
    /// Everything, also what the objects have that isn't at rest.
    LitRef<CLitView> CaptureView(CLitViewport& viewport, const QString& name,
                                 bool makeThumbnail) const;
    /// What the properties say.
    /// @{
    LitRef<CLitView> CreateViewWithProperties(const CLitViewProperties& properties,
                                              CLitViewport& viewport, const QString& name,
                                              bool makeThumbnail) const;
    /// The present state of what the former view keeps, to take its place. Null when that is a
    /// layer or comes from CAD data.
    LitRef<CLitView> RecaptureView(CLitView& former, CLitViewport& viewport) const;
    /// False without document. The view is a new one: what it has already stays.
    bool UpdateView(const CLitViewProperties& properties, CLitViewport& viewport,
                    CLitView& view) const;
    /// @}
    /// Of the viewport as it is now, without highlights. Null, and false, when it can't be drawn.
    /// @{
    LitForwardRef<CLitBufferColor> CaptureThumbnail(CLitViewport& viewport) const;
    bool MakeThumbnail(CLitViewport& viewport, CLitView& view) const;
    /// @}

    /// Groups without their content that the user has shown, hidden or ghosted since a view was
    /// applied, by identifier: LitVisibilityMode. An updated view keeps that for when the content
    /// comes.
    using MissingContent = std::map<QString, std::int32_t>;
    MissingContent m_missingContent;
    /// Name of the view that was left last, if the user had changed parts in it, which are as
    /// before since. Whoever tells him empties it.
    QString m_leftWithChanges;
    /// Nobody has chosen a view since the document was opened in one.
    bool m_bStartView = false;
    /// What that one had otherwise than the animation: numbers of properties, or 0 for whether an
    /// object was shown. Handles without a target are those of objects that are gone.
    std::map<std::pair<const CLitModifiable*, std::int32_t>, LitRef<CLitHandle>> m_ownOfStartView;
    LitShownForLook m_shownForLook;
    /// In bytes
    static std::size_t GetSizeOf(const MissingContent& content) {
        return content.size() * (sizeof(MissingContent::value_type) + 4 * sizeof(void*));
    }
    /// Identifiers of what isn't loaded and that view hides or ghosts.
    static std::set<QString> GetHiddenContent(const CLitView& view);

protected:
    LitRef<CLitProfileProperties> NewSet() const override;
};
