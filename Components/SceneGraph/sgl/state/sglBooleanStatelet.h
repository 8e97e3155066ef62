/*
 * Keeps one flag for states that are just on or off; derived classes add their type and apply().
 */
#pragma once

#include "sgl/state/sglStatelet.h"

/// State that is on or off.
class sglBooleanStatelet : public sglStatelet {
public:
    void print(std::ostream& stream, const std::string& indent) const override;
    bool hasUniqueValues() const override { return false; }

    bool isOn() const { return m_on; }
    void setOn(bool on) {
        m_on = on;
        // 0 for off and 1 for on, as the constructor gives it.
        m_index = on;
    }

protected:
    sglBooleanStatelet(int type, bool on) : sglStatelet(type, on), m_on(on) {}

private:
    bool m_on;
};
