#pragma once

#include <QRect>

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

class CLitActor;
class CLitRenderer;
class CLitShaderProgram;
class CLitViewport;

/// Says for each pixel of a viewport which of some actors is seen there. All count as opaque; they
/// are cut and capped as on the screen. Nothing of the document changes for it.
class LitActorPicture {
public:
    /// The surface of an actor, or its cap on a cutting plane.
    struct Region {
        CLitActor* m_pActor;
        /// Null for the surface.
        CLitActor* m_pPlane = nullptr;
        /// Around its pixels; empty when none is seen.
        QRect m_box = {};
    };

    /// Empty when the context has no frame buffers or programs, or the picture can't be read.
    static std::optional<LitActorPicture> Render(CLitViewport& viewport,
                                                 std::span<CLitActor* const> actors);

    /// The surfaces in the order of the actors, then the caps.
    const std::vector<Region>& GetRegions() const { return m_regions; }
    /// Null for the background and outside. y counts from the top.
    const Region* GetRegionAt(int x, int y) const;

private:
    void AddRegion(const Region& region, CLitShaderProgram& program);
    void Draw(CLitRenderer& renderer, CLitShaderProgram& program,
              std::span<CLitActor* const> actors);
    void DrawCaps(CLitRenderer& renderer, CLitShaderProgram& program,
                  std::span<CLitActor* const> actors);
    void Decode(const std::vector<std::uint8_t>& pixels);

    QSize m_size;
    std::vector<Region> m_regions;
    /// Rows from the top. Regions count from 1; 0 is the background.
    std::vector<std::uint32_t> m_numbers;
};
