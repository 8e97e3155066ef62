/*
 * Works out what clip paths and masks let through, in three forms: the triangles that stay
 * visible, a photo that takes its opacity from a second picture, or a single opacity for a mask of
 * one colour. Apply compares two chains of groups that end in a picture, mixes their pixels and
 * puts a new chain into the group. Mixed pictures and measured opacities are kept by the addresses
 * of their sources, so that repeated use costs one lookup.
 */
#include "engine/vectorize/read/LitSvgMask.h"

#include "engine/vectorize/LitVectorMesh.h"

#include <array>
#include <optional>
#include <ranges>

#include <GL/gl.h>

namespace {

/// A picture with the groups around it, the outermost first, that hold nothing else.
struct OnlyPicture {
    // Goes down as long as a group has exactly one child and multiplies the matrices from the
    // outside in, so that m_place leads from the picture's pixels to the coordinates around the
    // element.
    explicit OnlyPicture(const CLitVectorElement& element) {
        const CLitVectorElement* inner = &element;
        for (const CLitVectorGroup* group; (group = dynamic_cast<const CLitVectorGroup*>(inner)) &&
                                           group->GetChildren().size() == 1;
             inner = group->GetChildren()[0].get()) {
            m_groups.push_back(group);
            m_place.m_matrix = m_place.m_matrix * group->m_matrix;
        }
        m_pPicture = dynamic_cast<const CLitVectorElementPicture*>(inner);
    }

    // Three corners are enough to compare places: under an affine matrix the fourth follows from
    // them.
    std::array<sglVec3f, 3> GetCorners() const {
        const CLitImage& image = m_pPicture->GetImage();
        const auto width = float(image.GetWidth()), height = float(image.GetHeight());
        return {m_place.Transform({0, 0, 0}), m_place.Transform({width, 0, 0}),
                m_place.Transform({0, height, 0})};
    }

    std::vector<const CLitVectorGroup*> m_groups;
    LitVectorPlace m_place;
    const CLitVectorElementPicture* m_pPicture = nullptr; // null if there is something else
};

bool AreSamePlace(const OnlyPicture& first, const OnlyPicture& second) {
    const std::array<sglVec3f, 3> one = first.GetCorners(), other = second.GetCorners();
    // A hundredth of the photo's diagonal: 5 units for one that is shown at 300 by 400.
    const float tolerance = 0.01f * one[1].distance(one[2]);
    return std::ranges::equal(one, other, [&](const sglVec3f& a, const sglVec3f& b) {
        return a.distance(b) <= tolerance;
    });
}

/// As fine as the finer one of the two.
LitRef<CLitImage> MaskImage(const CLitImage& photo, const CLitImage& mask) {
    const auto count = [](const CLitImage& image) {
        return std::size_t(image.GetWidth()) * image.GetHeight();
    };
    const CLitImage& finer = count(mask) > count(photo) ? mask : photo;
    const std::uint32_t width = finer.GetWidth(), height = finer.GetHeight();
    const auto getPixel = [&](const CLitImage& image, std::size_t x, std::size_t y) {
        // Takes the nearest pixel at or before the same share of the side. If the finer picture is
        // 400 wide and this one 100, x = 399 gives 399 * 100 / 400 = 99, so the index stays
        // inside.
        const std::uint8_t* const pixel =
            image.GetPixel(std::uint32_t(x * image.GetWidth() / width),
                           std::uint32_t(y * image.GetHeight() / height));
        return std::array<std::uint8_t, 4>{pixel[0], pixel[1], pixel[2],
                                           image.GetFormat() == GL_RGBA ? pixel[3]
                                                                        : std::uint8_t(255)};
    };
    std::vector<std::array<std::uint8_t, 4>> pixels;
    pixels.reserve(count(finer));
    for (std::size_t y = 0; y < height; ++y)
        for (std::size_t x = 0; x < width; ++x) {
            const auto [red, green, blue, opacity] = getPixel(mask, x, y);
            pixels.push_back(getPixel(photo, x, y));
            std::uint8_t& alpha = pixels.back()[3];
            // Brightness and opacity of the mask both reduce the photo's own opacity, rounded down
            // at each step. An opaque photo under a grey of 128 gets 128; if that grey has an
            // opacity of 128 itself, it gets 128 * 128 / 255 = 64.
            alpha = std::uint8_t(alpha * ((red + green + blue) / 3) / 255 * opacity / 255);
        }
    auto masked = LitMake<CLitImage>();
    masked->CreateFromPixels(width, height, 32, pixels.data());
    return masked;
}

// Builds the mask's mesh and looks at its vertices. An opaque grey of 51 gives 0.2. A mesh without
// vertices counts as 1, as does one with pictures, gradients or a second colour.
float MeasureLight(const CLitVectorElement& mask) {
    CLitVectorMeshBuilder builder(mask.GetBound(), false);
    mask.AddToMesh(builder, {});
    const std::unique_ptr<CLitVectorMesh> mesh = builder.Finish();
    std::optional<std::array<std::uint8_t, 4>> color;
    for (const CLitVectorMesh::Batch& batch : mesh->GetBatches()) {
        if (!batch.m_pictures.empty() || !batch.m_gradients.empty()) return 1;
        // Before a colour is known, value_or compares the vertex with itself, so the first one is
        // accepted.
        for (const CLitVectorMesh::Vertex& vertex : batch.m_vertices)
            if (color.value_or(vertex.m_color) != vertex.m_color)
                return 1;
            else
                color = vertex.m_color;
    }
    if (!color) return 1;
    const auto [red, green, blue, opacity] = *color;
    return float(red + green + blue) / (3 * 255) * float(opacity) / 255;
}

// MaskImage reads three or four bytes per pixel; this keeps other layouts from it.
bool HasColors(const CLitImage& image) {
    return image.HasPixels() && image.GetComponentType() == GL_UNSIGNED_BYTE &&
           (image.GetFormat() == GL_RGB || image.GetFormat() == GL_RGBA);
}

} // namespace

std::vector<sglVec3f> ListSeenTriangles(const CLitVectorElement& element, bool fades) {
    // The time grows with the square.
    constexpr std::size_t MOST_COVERS = 1000;
    std::vector<LitVectorCover> covers;
    element.CollectCovers(covers, {});
    // Above the limit nothing counts as black, so black shapes are then added like the others.
    const auto isBlack = [&](const LitVectorCover& cover) {
        return fades && covers.size() <= MOST_COVERS && cover.m_color == CLitColor(0, 0, 0);
    };
    std::vector<sglVec3f> seen;
    for (auto cover = covers.begin(); cover != covers.end();) {
        // Together: each step looks at all.
        const bool hides = isBlack(*cover);
        std::vector<sglVec3f> corners;
        // The first cover of a run matches by itself, so each round moves on. For white, white,
        // black, white, the black is cut from the first two, and the last white stays whole on top
        // of it.
        for (; cover != covers.end() && isBlack(*cover) == hides; ++cover)
            corners.insert(corners.end(), cover->m_corners.begin(), cover->m_corners.end());
        if (hides)
            seen = LitSubtractTriangles(seen, corners);
        else
            seen.insert(seen.end(), corners.begin(), corners.end());
    }
    return seen;
}

void CLitSvgMasks::Apply(CLitVectorGroup& group, const CLitVectorElement& mask) {
    if (group.GetChildren().size() != 1) return;
    const OnlyPicture shade(mask);
    if (!shade.m_pPicture) return;
    const OnlyPicture photo(*group.GetChildren()[0]);
    if (!photo.m_pPicture || !AreSamePlace(photo, shade)) return;
    const CLitImage &colors = photo.m_pPicture->GetImage(), &light = shade.m_pPicture->GetImage();
    if (!HasColors(colors) || !HasColors(light)) return;
    // A reference into the map: the entry is null for a new pair, and what MaskImage makes is
    // stored in it.
    LitRef<CLitImage>& masked = m_masked[{&colors, &light}];
    if (!masked) masked = MaskImage(colors, light);

    const auto picture = LitMake<CLitVectorElementPicture>(masked);
    picture->m_style = photo.m_pPicture->m_style;
    const auto fitted = LitMake<CLitVectorGroup>();
    // The masked picture may have more pixels than the photo but must cover the same place. For a
    // photo 100 wide and a mask 400 wide, x shrinks by 0.25, back to 100 units.
    fitted->m_matrix.setColumn(0, {float(colors.GetWidth()) / float(masked->GetWidth()), 0, 0});
    fitted->m_matrix.setColumn(1, {0, float(colors.GetHeight()) / float(masked->GetHeight()), 0});
    fitted->AddChild(picture);
    // Other groups may show the photo without the mask.
    LitRef<CLitVectorElement> top = fitted;
    // From the innermost group outwards, so that the copy of the outermost ends on top.
    for (const CLitVectorGroup* const former : photo.m_groups | std::views::reverse) {
        const auto copy = LitMake<CLitVectorGroup>();
        copy->m_style = former->m_style;
        copy->m_matrix = former->m_matrix;
        copy->m_windows = former->m_windows;
        copy->m_id = former->m_id;
        copy->AddChild(top);
        top = copy;
    }
    // Comes last, since the groups and the picture that were read above belong to the children
    // that are replaced here.
    group.ReplaceChildren({top});
}

float CLitSvgMasks::GetLight(const CLitVectorElement& mask) {
    // The 1 only holds the place until the mask is measured. Later calls don't look at the mask
    // again, so it must be complete before the first.
    const auto [light, isNew] = m_lights.try_emplace(&mask, 1.0f);
    if (isNew) light->second = MeasureLight(mask);
    return light->second;
}
