/*
 * Keeps compiled display lists tied to the contexts that share them, and stamps texture
 * coordinates so that a change shows.
 */
#include "sgl/state/sglStateSet.h"

#include "sgl/geosets/sglTexCoordPtr.h"
#include "sgl/sgl.h"

#include <atomic>

unsigned sglDisplayList::getId() const {
    return m_id && m_group == sgl::getCurrentGroup() ? m_id : 0;
}

bool sglDisplayList::allocate() {
    if (getId()) return true;
    // An id left from another group is released while m_group still names that group; afterwards
    // it would be released in the wrong one.
    giveBack();
    m_group = sgl::getCurrentGroup();
    m_id = sgl::allocDisplayList();
    return m_id != 0;
}

void sglDisplayList::giveBack() {
    sgl::releaseDisplayList(m_id, m_group);
    m_id = 0;
}

sglStateSet::sglStateSet(int id) : m_id(id) {}
sglStateSet::~sglStateSet() = default;

void sglStateSet::setTexCoords(sglTexCoordList texCoords) {
    m_texCoords = std::move(texCoords);
    static std::atomic<std::uint32_t> lastStamp{0};
    m_texCoordStamp = m_texCoords.empty() ? 0 : ++lastStamp;
    m_dirty = true;
}
