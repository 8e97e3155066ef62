/*
 * Gives placeholder states a type and an index, while apply() does nothing for them. The two
 * buffer classes share their behaviour through sglVBO and differ only in the type they pass up.
 */
#pragma once

#include "sgl/state/sglStatelet.h"

// Types of state that a scene has a place for and that nothing sets: lighting programs are the
// renderer's, buffers belong to the geometry.

class sglCGVertexProgram : public sglStatelet {
public:
    // Passes no index, so it keeps the default of sglStatelet, as the fragment program does; the
    // shader program and the buffers ask for UniqueIndex.
    sglCGVertexProgram() : sglStatelet(sglStateletType::CGVertexProgram) {}
    void apply(sglStateCache&) const override {}
    bool hasUniqueValues() const override { return true; }
};

class sglCGFragmentProgram : public sglStatelet {
public:
    sglCGFragmentProgram() : sglStatelet(sglStateletType::CGFragmentProgram) {}
    void apply(sglStateCache&) const override {}
    bool hasUniqueValues() const override { return true; }
};

class sglShaderProgram : public sglStatelet {
public:
    sglShaderProgram() : sglStatelet(sglStateletType::ShaderProgram, UniqueIndex) {}
    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache&) const override {}
    bool hasUniqueValues() const override { return true; }
};

class sglVBO : public sglStatelet {
public:
    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache&) const override {}
    bool hasUniqueValues() const override { return true; }

protected:
    // Protected, so a buffer state is made only through a derived class, which names the type.
    explicit sglVBO(int type) : sglStatelet(type, UniqueIndex) {}
};

class sglVBODataArray : public sglVBO {
public:
    sglVBODataArray() : sglVBO(sglStateletType::VBODataArray) {}
};

class sglVBOIndexArray : public sglVBO {
public:
    sglVBOIndexArray() : sglVBO(sglStateletType::VBOIndexArray) {}
};
