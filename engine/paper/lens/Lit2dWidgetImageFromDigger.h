#pragma once

#include "engine/paper/images/Lit2dWidgetImage.h"
#include "engine/paper/lens/LitDiggerState.h"

/// The lens as it was when a picture was captured through it; stored with the picture's widget as
/// the "Panel2d.Digger." properties.
struct LitCapturedLens {
    LitDiggerState m_lens;
};

/// A picture on the sheet that was captured through the lens, which a double click opens again.
class CLit2dWidgetImagePaperSpaceFromDigger : public CLit2dWidgetImagePaperSpace,
                                              public LitCapturedLens {
public:
    using CLit2dWidgetImagePaperSpace::CLit2dWidgetImagePaperSpace;

    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLit2dWidgetImagePaperSpaceFromDigger* Clone() const override {
        return CloneAs<CLit2dWidgetImagePaperSpaceFromDigger>();
    }
    void CopyFrom(const CLitModifiable& source) override;
    void GetModifiers(CLitModifierList& list, bool all) override;
    bool MoveStoredValue(CLitProperty& value, const sglMatrixf& place) const override;
    /// By the lens, while that is open over it.
    bool IsReplaced() const override;
};

/// The same on the screen; only documents bring it.
class CLit2dWidgetImageFromDigger : public CLit2dWidgetImage, public LitCapturedLens {
public:
    using CLit2dWidgetImage::CLit2dWidgetImage;

    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLit2dWidgetImageFromDigger* Clone() const override {
        return CloneAs<CLit2dWidgetImageFromDigger>();
    }
    void CopyFrom(const CLitModifiable& source) override;
    void GetModifiers(CLitModifierList& list, bool all) override;
    bool MoveStoredValue(CLitProperty& value, const sglMatrixf& place) const override;
};
