#pragma once

#include "engine/measurements/base/LitQuotation.h"
#include "engine/measurements/tools/LitReference.h"
#include "engine/measurements/tools/LitToolTexts.h"

#include <span>

class CLitCmdComposite;
class CLitCommand;
class CLitPropertyMap;

inline const CLitColor LIT_LABEL_BACKGROUND{255, 255, 160, 255};
inline const CLitColor LIT_MEASUREMENT_BACKGROUND{255, 128, 0, 255};

/// Where a tool puts a new annotation, and the steps that the builders of annotations share. What
/// they build belongs to no scene yet, so a preview disturbs nothing and costs nothing to drop.
class LitPlacement {
public:
    enum Purpose {
        /// Its anchors are free: no part hears of it.
        PREVIEW,
        /// It is anchored to the picked actors.
        DOCUMENT
    };

    /// The viewport has a document.
    LitPlacement(CLitViewport& viewport, const QPoint& pixel, Purpose purpose);

    CLitViewport& GetViewport() const { return m_viewport; }
    CLitVornic& GetCore() const;
    const QPoint& GetPixel() const { return m_pixel; }
    bool IsPreview() const { return m_nPurpose == PREVIEW; }
    /// What is seen at the pixel on the plane through `depth` that faces the viewer; on one farther
    /// away where the eye has passed that.
    sglVec3f GetPoint(const sglVec3f& depth) const;

    /// One anchor for each reference, numbered from 0.
    void Anchor(CLitActor& annotation, LitReferences references, bool draggable) const;
    /// An orange measurement between the references; its label is still to be placed.
    template <class Measurement>
    LitRef<Measurement> StartMeasurement(LitReferences references, LitAttachKind kind) const {
        const LitRef<Measurement> measurement = CreateMeasurement<Measurement>(&GetCore());
        CLitDrawText& label = *measurement->GetDrawText();
        label.SetBkColor(LIT_MEASUREMENT_BACKGROUND);
        label.m_nAttachKind = kind;
        label.m_bShowAttachLine = true;
        Anchor(*measurement, references, false);
        return measurement;
    }
    /// Puts the label on the pixel, as deep as that point, and gives the text its name and the
    /// document's style.
    void Finish(CLitText& text, const sglVec3f& depth, const QString& name) const;
    /// The same for a measurement.
    void Finish(CLitQuotation& measurement, const sglVec3f& depth, LitToolText word) const;

private:
    CLitViewport& m_viewport;
    QPoint m_pixel;
    Purpose m_nPurpose;
};

/// Moves the text, as deep as it stands, until it can be read.
void BringLabelIntoWindow(CLitText& text, const CLitViewport& viewport);

/// "Label Bearing ..."
QString MakeAnnotationName(LitToolText word, const QString& text);
/// Labels that are still called after their text get a name with the text that they are given.
void RenameAfterText(CLitPropertyMap& changes);
/// "Linear 3": the value isn't named, as it changes with the parts and the unit. `ahead` counts the
/// measurements that have got their names but aren't in the document yet.
QString MakeMeasurementName(const CLitVornic& core, LitToolText word, int ahead = 0);
/// Gives a new object the document's style without setting keys.
void ApplyCurrentStyle(CLitVornic& core, CLitActor& actor);

/// Appends the commands that put new actors into the document and fade them in at the present time.
/// Their present values become the neutral ones.
void AppendCreation(CLitCmdComposite& step, CLitVornic& core, std::span<CLitActor* const> actors);
LitRef<CLitCmdComposite> MakeCompositeStep(const CLitVornic& core);
/// Runs the command as one step to undo, with one redraw at its end.
void CommitStep(CLitVornic& core, const LitRef<CLitCommand>& step);
