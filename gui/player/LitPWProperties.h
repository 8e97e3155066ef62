#pragma once

#include "Fennix/property/LitPropertySet.h"

/// What a host program may ask of an embedded player in a settings file: a property-set XML file,
/// or its text. Keys that the file lacks keep their defaults.
class CLitPWProperties : public CLitPropertySet {
public:
    CLitPWProperties();

    /// Calls of the host wait until their work is done.
    bool GetUseGUIThread() const { return Get(u"UseGUIThread"); }

    /// Which bars and panes are shown.
    /// @{
    bool GetStandardToolbarVisibility() const { return Get(u"BAR_StandardToolbarVisibility"); }
    bool GetMain3DToolBarVisibility() const { return Get(u"BAR_Main3DToolBarVisibility"); }
    bool GetRenderToolBarVisibility() const { return Get(u"BAR_RenderToolBarVisibility"); }
    bool GetVisibilityToolBarVisibility() const { return Get(u"BAR_VisibilityToolBarVisibility"); }
    bool GetCameraToolBarVisibility() const { return Get(u"BAR_CameraToolBarVisibility"); }
    bool GetCameraViewToolBarVisibility() const { return Get(u"BAR_CameraViewToolBarVisibility"); }
    bool GetTimelineBarVisibility() const { return Get(u"BAR_TimelineBarVisibility"); }
    bool GetStatusBarVisibility() const { return Get(u"BAR_StatusBarVisibility"); }
    bool GetConfigurationBarVisibility() const { return Get(u"BAR_ConfigurationBarVisibility"); }
    bool GetMarkerBarVisibility() const { return Get(u"BAR_MarkerBarVisibility"); }
    bool GetPropertyBarVisibility() const { return Get(u"BAR_PropertyBarVisibility"); }
    bool GetCollabToolbarVisibility() const { return Get(u"BAR_CollabToolbarVisibility"); }
    bool GetRedlineToolbarVisibility() const { return Get(u"BAR_RedlineToolbarVisibility"); }
    bool GetAnnotationToolbarVisibility() const { return Get(u"BAR_AnnotationToolbarVisibility"); }
    bool GetCuttingPlaneToolbarVisibility() const {
        return Get(u"BAR_CuttingPlaneToolbarVisibility");
    }
    bool GetGeometryToolbarVisibility() const { return Get(u"BAR_GeometryToolbarVisibility"); }
    /// @}

private:
    /// False without such a member.
    bool Get(QStringView key) const;
};
