#pragma once

#include "Fennix/object/LitObject.h"

#include <cstdint>
#include <map>
#include <vector>

class CLitIAssistantTools;
class QPoint;

/// Finds the tool under the pointer among the actors that have some, and has their drawables show
/// it. Players have none.
class CLitAssistantToolsRegistry : public CLitObject {
public:
    /// Not owned: it leaves before it goes. The first is asked first
    /// @{
    void Register(CLitIAssistantTools& actor);
    void Unregister(CLitIAssistantTools& actor);
    /// @}

    /// Asks the actors until one has a tool under the pointer, and lets that tool align the target,
    /// if there is one. From then on the highlighting stays as it is, until EndMove.
    bool Catch(const QPoint& pointer, CLitObject* target);
    /// The drawables don't look as they did before the last Catch.
    bool HasChanged() const;
    void EndMove();

    void BeginPass();
    /// For an actor's HitTestTool: how far the pointer is from the tool; 0 or less when on it.
    void Record(CLitIAssistantTools* actor, std::int32_t tool, float distance);
    std::uint8_t AlphaFor(float distance) const { return distance <= 0 ? 255 : m_nDimAlpha; }

    /// Of the tools of an actor that hasn't caught the pointer.
    std::uint8_t m_nDimAlpha = 64;

private:
    using Distances = std::map<std::pair<const CLitIAssistantTools*, std::int32_t>, float>;

    bool m_bMoving = false;
    std::vector<CLitIAssistantTools*> m_actors;
    Distances m_current, m_previous;
};
