#pragma once

#include "sgl/sglVec.h"

#include <QPoint>

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <vector>

class CLitGLBitmap;
class CLitIDrawAssistantTools;
class CLitObject;
class CLitViewport;

/// An actor that offers clickable icons, its tools, each with an id above 0.
class CLitIAssistantTools {
public:
    /// True when the cursor is on the tool's icon.
    virtual bool HitTestTool(const QPoint& cursor, std::int32_t tool) = 0;
    virtual bool OnToolClick(std::int32_t tool, CLitObject* target) = 0;
    /// Null without a drawable.
    virtual CLitIDrawAssistantTools* GetDrawAssistantTools() = 0;

    /// The lowest id of a tool under the cursor; 0 when there is none or the tools are disabled.
    std::int32_t FindToolAt(const QPoint& cursor);

    std::set<std::int32_t> m_tools;
    bool m_bToolsEnabled = false;

protected:
    ~CLitIAssistantTools() = default;
};

/// The drawable of such an actor.
class CLitIDrawAssistantTools {
public:
    /// The centre of the icon in pixels from the top. Loads the icon when it is first asked for.
    virtual sglVec2f GetToolPosition(CLitViewport& viewport, std::int32_t tool) = 0;
    virtual bool IsDrawable(CLitViewport& viewport) const = 0;

    bool IsHovered(std::int32_t tool) const;
    bool IsSelected(std::int32_t tool) const;
    void DrawTools(CLitViewport* viewport);

    /// Tools that are being drawn.
    std::set<std::int32_t> m_toolIds;
    /// Set by the registry of assistant tools
    /// @{
    std::vector<std::int32_t> m_hoveredTools;
    std::vector<std::int32_t> m_selectedTools;
    std::uint8_t m_nIconAlpha = 0;
    /// @}
    /// In pixels of an ordinary screen.
    /// @{
    float m_fIconHalfSize = 16;
    float m_fHoveredIconHalfSize = 16;
    /// @}

protected:
    ~CLitIDrawAssistantTools() = default;

    /// By tool; copies of the drawable share them.
    std::map<std::int32_t, std::shared_ptr<const CLitGLBitmap>> m_icons;

private:
    void DrawTool(CLitViewport& viewport, std::int32_t tool);
};
