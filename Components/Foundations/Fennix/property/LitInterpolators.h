#pragma once

class CLitInterpolator;

/// Makes the interpolators of a property class. The folder that has them installs its maker; until
/// then there are none.
template <class Property>
class LitInterpolators {
public:
    using Maker = CLitInterpolator* (*)(int type);

    static void Install(Maker maker) { s_pMaker = maker; }
    /// Null without a maker and for types the class doesn't know.
    static CLitInterpolator* Create(int type) { return s_pMaker ? s_pMaker(type) : nullptr; }

private:
    static inline Maker s_pMaker = nullptr;
};
