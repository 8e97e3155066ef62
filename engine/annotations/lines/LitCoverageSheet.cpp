/*
 * Packs the coverage images of many texts row by row into one sheet and uploads it as a texture on
 * first use. FindOpen hands out the sheet that still takes images, Add places them, and GetTexture
 * closes it. Sheets with a texture stand in a common list, whose order decides which ones
 * FreeTextures drops first.
 */
#include "engine/annotations/lines/LitCoverageSheet.h"

#include "sgl/sgl.h"

#include <algorithm>
#include <utility>

#include <GL/gl.h>

namespace {

/// Every driver has textures of that size.
constexpr int LARGEST_SHEET = 4096;

/// Eight full sheets. Texts that are in sight at the same time cover far fewer pixels.
constexpr std::size_t MOST_BYTES = 128 << 20;

// A weak reference, so the sheet goes away with the last text that holds it.
std::weak_ptr<LitCoverageSheet> s_openSheet;
// Sum over the sheets that have a texture; GetTexture adds to it and FreeTexture subtracts.
std::size_t s_nBytes = 0;

} // namespace

std::shared_ptr<LitCoverageSheet> LitCoverageSheet::FindOpen(const QSize& size) {
    std::shared_ptr<LitCoverageSheet> sheet = s_openSheet.lock();
    if (sheet && !sheet->m_nTexture && sheet->Serves()) {
        if (sheet->HasRoom(size)) return sheet;
        sheet->m_bFull = true;
    }
    sheet = std::make_shared<LitCoverageSheet>();
    s_openSheet = sheet;
    return sheet;
}

LitCoverageSheet::LitCoverageSheet() : m_nContextGroup(sgl::getCurrentGroup()) {}

LitCoverageSheet::~LitCoverageSheet() { FreeTexture(); }

// It stays until the process is gone: some labels live as long.
LitCoverageSheet::List& LitCoverageSheet::GetTextured() {
    static List& sheets = *new List;
    return sheets;
}

std::size_t LitCoverageSheet::GetBytes() const {
    return std::size_t(m_size.width()) * std::size_t(m_size.height());
}

void LitCoverageSheet::FreeTexture() {
    // Makes a second call harmless, as the destructor may follow FreeTextures. The bytes
    // subtracted are those once added, because m_size stays fixed after the upload.
    if (!m_nTexture) return;
    sgl::releaseTexture(std::exchange(m_nTexture, 0), m_nContextGroup);
    GetTextured().erase(m_textured);
    s_nBytes -= GetBytes();
}

void LitCoverageSheet::Retire() {
    m_bRetired = true;
    // Moving the entry to the front keeps the iterator m_textured valid and lets FreeTextures stop
    // at the first sheet that isn't retired.
    if (m_nTexture) GetTextured().splice(GetTextured().begin(), GetTextured(), m_textured);
}

void LitCoverageSheet::FreeTextures() {
    const List& sheets = GetTextured();
    // FreeTexture removes the front entry, which moves the loop on. With nine full sheets, none
    // retired, the first one goes and the remaining eight just meet the limit.
    while (!sheets.empty() && (sheets.front()->m_bRetired || s_nBytes > MOST_BYTES)) {
        sheets.front()->m_bRetired = true;
        sheets.front()->FreeTexture();
    }
}

bool LitCoverageSheet::Serves() const {
    return !m_bRetired && m_nContextGroup == sgl::getCurrentGroup();
}

bool LitCoverageSheet::HasRoom(const QSize& size) const {
    // Must follow the same row rule as Add. At (4000, 20) in a row 30 high, an image of 200 x 40
    // passes the right edge, so it would start at y = 50 and end at 90.
    const bool fitsRow = m_next.x() + size.width() <= LARGEST_SHEET;
    return (fitsRow ? m_next.y() : m_next.y() + m_nRowHeight) + size.height() <= LARGEST_SHEET;
}

QPoint LitCoverageSheet::Add(const QImage& image) {
    if (m_next.x() + image.width() > LARGEST_SHEET)
        m_next = {0, m_next.y() + std::exchange(m_nRowHeight, 0)};
    const QPoint place = m_next;
    m_entries.push_back({place, image});
    m_nRowHeight = std::max(m_nRowHeight, image.height());
    m_next.rx() += image.width();
    m_size = m_size.expandedTo({m_next.x(), m_next.y() + m_nRowHeight});
    return place;
}

unsigned LitCoverageSheet::GetTexture() {
    if (m_nTexture) {
        // The latest use goes to the end of the list; retired sheets keep their place in front.
        if (!m_bRetired) GetTextured().splice(GetTextured().end(), GetTextured(), m_textured);
        return m_nTexture;
    }
    QImage whole(m_size, QImage::Format_Alpha8);
    whole.fill(0);
    *whole.scanLine(0) = 255; // SOLID
    // Taking the entries out of the member frees the images once they are copied. Rows are copied
    // singly because each image pads its rows to its own width.
    for (const auto& [place, image] : std::exchange(m_entries, {}))
        for (int row = 0; row < image.height(); ++row)
            std::copy_n(image.constScanLine(row), image.width(),
                        whole.scanLine(place.y() + row) + place.x());

    // The caller's texture binding and pixel store settings are put back after the upload.
    GLint former = 0;
    glGetIntegerv(GL_TEXTURE_BINDING_2D, &former);
    glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
    glGenTextures(1, &m_nTexture);
    glBindTexture(GL_TEXTURE_2D, m_nTexture);
    // The default minifying filter needs mipmaps, without which the texture would be incomplete.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4); // as the image's rows are
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_INTENSITY8, whole.width(), whole.height(), 0, GL_LUMINANCE,
                 GL_UNSIGNED_BYTE, whole.constBits());
    glPopClientAttrib();
    glBindTexture(GL_TEXTURE_2D, unsigned(former));
    m_textured = GetTextured().insert(GetTextured().end(), this);
    s_nBytes += GetBytes();
    return m_nTexture;
}

sglVec2f LitCoverageSheet::GetTextureCoordinate(const sglVec2f& point) const {
    return {point.x / float(m_size.width()), point.y / float(m_size.height())};
}
