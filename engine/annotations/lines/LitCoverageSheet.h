#pragma once

#include "sgl/sglVec.h"

#include <QImage>
#include <QPoint>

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
    void Retire() { m_bRetired = true; }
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

    bool HasRoom(const QSize& size) const;

    std::vector<Entry> m_entries;
    /// Where the next image of the last row goes, and how high that row is.
    QPoint m_next{1, 0};
    int m_nRowHeight = 1;
    QSize m_size{1, 1};
    unsigned m_nTexture = 0;
    const int m_nContextGroup;
    bool m_bRetired = false;
};
