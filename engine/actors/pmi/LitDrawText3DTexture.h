#pragma once

#include "engine/scene/drawn/LitDrawComponent.h"
#include "Fennix/values/LitColor.h"

class sglTexturedTextSet;

/// One line of text that lies in the XY plane of its placement, drawn over everything in a
/// monospaced font. It takes no part in the selection, highlight and shadow passes.
class CLitDrawText3DTexture : public CLitDrawComponent {
public:
    CLitDrawText3DTexture();
    ~CLitDrawText3DTexture() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawText3DTexture); }
    /// White, until its actor gives it a colour.
    CLitDrawText3DTexture* Clone() const override;
    void GetModifiers(CLitModifierList& list, bool all) override;

    QString GetText() const;
    void SetText(const QString& text);
    /// The height of a line, in the units of the model.
    float GetSize() const;
    void SetSize(float size);
    void SetColor(const CLitColor& color) { m_color = color; }

    bool sortsLast() const override { return true; }
    void computeBound() override;
    void drawImpl(const sglTexCoordList& texCoords) override;

private:
    const sglRef<sglTexturedTextSet> m_textSet;
    CLitColor m_color{255, 255, 255, 255};
};
