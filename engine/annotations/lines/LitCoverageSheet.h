#pragma once

#include "sgl/sglVec.h"

#include <QImage>
#include <QPoint>

#include <list>
#include <memory>
#include <vector>

/// A texture that says how much of each pixel many texts cover, so that they can be drawn with one
/// call. It takes in texts until it is drawn with for the first time; later ones go to another.
class LitCoverageSheet {
public:
    /// With room for that size, in the current context.
    static std::shared_ptr<LitCoverageSheet> FindOpen(const QSize& size);

    LitCoverageSheet();
    /// Needs no current context.
    ~LitCoverageSheet();
    LitCoverageSheet(const LitCoverageSheet&) = delete;
    LitCoverageSheet& operator=(const LitCoverageSheet&) = delete;

    /// An 8-bit image that FindOpen was asked for. Returns where its first pixel lies.
    QPoint Add(const QImage& image);
    /// Its texts are to come together with others in a new one.
    void Retire();
    bool IsRetired() const { return m_bRetired; }
    /// It was closed for want of room, so its texts would fill another one as well.
    bool IsFull() const { return m_bFull; }
    /// Frees the textures of retired sheets. When the others take too much memory, those that
    /// weren't drawn with for the longest time are retired, too. Not while texts wait to be drawn.
    static void FreeTextures();
    /// The current context has the texture, and it isn't retired.
    bool Serves() const;
    /// Closes the sheet.
    unsigned GetTexture();
    /// Of a point in pixels. Only of a closed sheet.
    sglVec2f GetTextureCoordinate(const sglVec2f& point) const;

    /// A point that is covered wholly.
    static constexpr sglVec2f SOLID{0.5f, 0.5f};

private:
    struct Entry {
        QPoint m_place;
        QImage m_image;
    };

    using List = std::list<LitCoverageSheet*>;
    /// Those with a texture: first the retired ones, then the ones whose last use is longest ago.
    static List& GetTextured();

    bool HasRoom(const QSize& size) const;
    std::size_t GetBytes() const;
    void FreeTexture();

    std::vector<Entry> m_entries;
    /// Where the next image of the last row goes, and how high that row is.
    QPoint m_next{1, 0};
    int m_nRowHeight = 1;
    QSize m_size{1, 1};
    unsigned m_nTexture = 0;
    /// Valid while there is a texture.
    List::iterator m_textured;
    const int m_nContextGroup;
    bool m_bRetired = false, m_bFull = false;
};
