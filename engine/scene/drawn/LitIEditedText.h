#pragma once

#include <QString>

/// What the in-place editor tells the drawable whose text it edits. In pixels of its font.
class CLitIEditedText {
public:
    virtual const QString& GetText() const = 0;
    /// Between caret and anchor.
    virtual QString GetSelectedText() const = 0;
    /// Position in the text after the last selected character.
    virtual int GetSelectionEnd() const = 0;
    virtual float GetLineHeight() const = 0;
    virtual int GetTextWidth(const QString& line) const = 0;
    /// Left edge of the text block in the viewport.
    virtual int GetLeft() const = 0;

protected:
    ~CLitIEditedText() = default;
};
