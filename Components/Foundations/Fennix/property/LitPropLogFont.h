#pragma once

#include "Fennix/property/LitProp.h"
#include "Fennix/values/LitLogFont.h"

#include <optional>

extern template class CLitProp<CLitLogFont>;

/// A font.
class CLitPropLogFont : public CLitProp<CLitLogFont> {
public:
    using CLitProp::CLitProp;
    ~CLitPropLogFont() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitPropLogFont); }
    CLitPropLogFont* Clone() const override { return new CLitPropLogFont(*this); }
    CLitInterpolator* CreateInterpolator(int type) const override;

    /// For texts that have several fonts: what was offered for all of them. The value is what the
    /// user has made of it.
    void SetOffered(const CLitLogFont& offered) { m_offered = offered; }
    /// The font of one of these texts gets only what the user has changed.
    void TakeRestFrom(const CLitLogFont& present);

private:
    std::optional<CLitLogFont> m_offered;
};
