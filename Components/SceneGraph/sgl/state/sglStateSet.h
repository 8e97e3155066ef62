#pragma once

#include "sgl/state/sglStateletList.h"

#include <cstdint>
#include <memory>
#include <vector>

class sglTexCoordPtr;
using sglTexCoordList = std::vector<sglTexCoordPtr>;

/// A compiled OpenGL display list, given back when the last state set that draws it goes.
class sglDisplayList {
public:
    sglDisplayList() = default;
    sglDisplayList(const sglDisplayList&) = delete;
    sglDisplayList& operator=(const sglDisplayList&) = delete;
    ~sglDisplayList() { giveBack(); }

    /// 0 while there is none for the current context.
    unsigned getId() const;
    /// Asks for a list when there is none; false when OpenGL has none to give.
    bool allocate();
    void giveBack();

private:
    unsigned m_id = 0;
    int m_group = 0; ///< of the contexts that have the list
};

/// One way to draw a drawable: its OpenGL state, texture coordinates and compiled display list.
/// A drawable owns one for every pass in which it looks different.
class sglStateSet {
public:
    explicit sglStateSet(int id);
    ~sglStateSet();

    /// Its bits are matched against the pass mask of a traversal; 0 for the default set.
    int getId() const { return m_id; }
    const sglStateletList& getStatelets() const { return *m_statelets; }
    /// One a texture unit, in their order.
    const sglTexCoordList& getTexCoords() const { return m_texCoords; }
    /// A number for these texture coordinates, never used again; 0 without any.
    std::uint32_t getTexCoordStamp() const { return m_texCoordStamp; }

    /// 0 when nothing is compiled.
    unsigned getDisplayListId() const { return m_displayList ? m_displayList->getId() : 0; }
    /// Draws what the other set compiles, for a copy of the same geometry.
    void shareDisplayList(const sglStateSet& other) { m_displayList = other.m_displayList; }

private:
    friend class sglDrawable;

    void setTexCoords(sglTexCoordList texCoords);

    const int m_id;
    sglRef<const sglStateletList> m_statelets = sglStateletList::intern({});
    sglTexCoordList m_texCoords;
    std::uint32_t m_texCoordStamp = 0;
    /// The display list no longer shows what the drawable holds.
    bool m_dirty = true;
    std::shared_ptr<sglDisplayList> m_displayList;
};
