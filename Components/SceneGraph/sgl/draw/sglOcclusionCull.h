#pragma once

#include "sgl/state/sglStatelet.h"

/// Asks the cull traversal to leave the drawable out when nothing of its box would be seen.
class sglOcclusionCull : public sglStatelet {
public:
    explicit sglOcclusionCull(bool on = false);

    void print(std::ostream& stream, const std::string& indent) const override;
    void apply(sglStateCache&) const override {}
    bool hasUniqueValues() const override { return false; }

    bool isOn() const { return m_on; }

private:
    bool m_on;
};
