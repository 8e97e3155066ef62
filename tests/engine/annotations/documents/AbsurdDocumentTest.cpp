/*
 * Pastes hand-made marks into the saved text of a plate model and checks that the engine still
 * loads, draws and, in the first test, saves the result. The fixture saves the plate once and
 * keeps its text; Open adds one object of each listed class to a copy of that text, writes the
 * file again and shows it. A test supplies only the fragment for each class, so that strange
 * numbers and shared attachments take the same path. The first test needs an opening without
 * fragments before the others, because the loaded objects tell it which values to write.
 */
#include "Fennix/property/LitModifier.h"
#include "Fennix/property/LitPropertySet.h"
#include "tests/engine/annotations/TextFixture.h"

#include <QFile>

namespace {

/// Every class that marks, writes on or measures a model.
constexpr std::array CLASSES{"CLitText",
                             "CLitTextMultiplePoints",
                             "CLitCallout",
                             "CLitCalloutMP",
                             "CLitActorCurvePolyline",
                             "CLitActorCurvePolylinePath",
                             "CLitActorCurvePolylinePathAssociative",
                             "CLitRedline",
                             "CLitRLCircle",
                             "CLitRLArrowLinear",
                             "CLitRLArrowCorner",
                             "CLitRLArrowCircular",
                             "CLitActorBBox",
                             "CLitQuotationAngle",
                             "CLitQuotationArc",
                             "CLitQuotationArea",
                             "CLitQuotationAreaMultiplePoints",
                             "CLitQuotationBetweenAxis",
                             "CLitQuotationBetweenCentres",
                             "CLitQuotationBetweenLines",
                             "CLitQuotationBetweenObjects",
                             "CLitQuotationBetweenPlanes",
                             "CLitQuotationBetweenPoints",
                             "CLitQuotationCoord",
                             "CLitQuotationDiameter",
                             "CLitQuotationGDT",
                             "CLitQuotationLinePoint",
                             "CLitQuotationLinear",
                             "CLitQuotationPipeLength",
                             "CLitQuotationPipeLengthMultiplePoints",
                             "CLitQuotationPlanePoint",
                             "CLitQuotationProjected",
                             "CLitQuotationRadius",
                             "CLitQuotationVolume",
                             "CLitQuotationVolumeMultiplePoints"};

/// Documents as another program, or an accident, may have written them.
class AbsurdDocumentTest : public TextFixture {
protected:
    // The plate goes through a real save, so that the marks are later added to a document in the
    // engine's own format. The base SetUp must run first, as the mesh and m_core are used right
    // after it.
    void SetUp() override {
        TextFixture::SetUp();
        AddMesh("Plate", 0, 0);
        const QString path = m_files.filePath("plate.vrkXml");
        ASSERT_TRUE(m_core->GetIOManager()->SaveByExtension({}, path, {}));
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        m_plate = QString::fromUtf8(file.readAll());
    }

    /// One object of each class, with three anchors and with what `describe` gives for the class.
    template <class Describe>
    void Open(Describe describe) {
        QString marks;
        for (const QString key : CLASSES) {
            QString anchors;
            // The anchors stand at (0, 0), (0.4, 0.3) and (0.8, 0). The middle one is off the line
            // through the others, so that angles and areas don't vanish from the start.
            for (int id = 0; id < 3; ++id)
                anchors +=
                    QStringLiteral("<Anchor.%1 AnchorId=\"%1\" DragAble=\"1\"><Frame><Origin "
                                   "X=\"%2\" Y=\"%3\" Z=\"0\"/></Frame></Anchor.%1>")
                        .arg(id)
                        .arg(0.4 * id)
                        .arg(id % 2 * 0.3);
            // The class name is also the Ident, by which the tests find the object again. The
            // three texts are put in by one call of arg, so a percent sign inside a fragment isn't
            // taken for a placeholder.
            marks += QStringLiteral("<%1 Ident=\"%1\"><Dynamic><Anchor>0#1#2#</Anchor></Dynamic>"
                                    "<Neutral>%3%2</Neutral><Tracks/></%1>")
                         .arg(key, anchors, describe(key));
        }
        // Works on a copy, so the marks of one call don't pile up in the next.
        QString text = m_plate;
        // The marks become the last children of the root. Without a closing tag the index is -1
        // and the assertion ends Open.
        const qsizetype end = text.lastIndexOf("</CLitAssyRoot>");
        ASSERT_GT(end, 0);
        const QString path = m_files.filePath("plate.vrkXml");
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(text.insert(end, marks).toUtf8());
        // Closing writes out what is still buffered; the document is read from disk on the next
        // line.
        file.close();
        ShowDocument(path);
    }

    QTemporaryDir m_files;
    // Text of the document with the plate alone, set once in SetUp and not changed by Open.
    QString m_plate;
};

} // namespace

TEST_F(AbsurdDocumentTest, IsLoadedDrawnAndSaved) {
    Open([](const QString&) { return QString(); });
    // Every value that an object of the class can have.
    std::map<QString, QStringList> names;
    for (const QString key : CLASSES) {
        CLitModifiable* const object = m_core->GetObjGlobalServer()->FindModifiable(key);
        ASSERT_TRUE(object) << key.toStdString();
        CLitModifierList modifiers;
        object->GetModifiers(modifiers, true);
        for (const LitRef<CLitIModifier>& modifier : modifiers)
            names[key] << modifier->GetProperty()->GetName();
        // Open writes the anchors itself, with frames instead of a Value, so their names are left
        // out here.
        names[key].removeIf([](const QString& name) { return name.startsWith("Anchor."); });
    }

    // These are zero, a negative number, one beyond short lists of choices, the largest signed
    // 32-bit integer, numbers that fit a float but overflow once squared, and one that fails each
    // comparison.
    for (const QString number : {"0", "-1", "77", "2147483647", "1e30", "-1e30", "nan"}) {
        SCOPED_TRACE(number.toStdString());
        Open([&](const QString& key) {
            QString values;
            for (const QString& name : names[key])
                // A fully transparent or hidden object wouldn't be drawn.
                if (!name.endsWith("Alpha") && !name.contains("Opacity"))
                    values += QStringLiteral("<%1 Value=\"%2\"/>").arg(name, number);
            return values;
        });
        // Only the size of the picture is compared, because there is no right look for such
        // values. What counts is that drawing comes to an end and yields a whole picture.
        EXPECT_EQ(Look().size(), SIZE);
        Click({300, 200});
        SaveAndReopen();
        // This time the document comes from the engine's own writer and not from the text put
        // together above.
        EXPECT_EQ(Look().size(), SIZE);
    }
}

// In each round anchor 0 of the other marks names the same owner by its Ident, once a text, once a
// circle and once a curve. The owner gets an empty fragment, so it isn't attached to itself.
TEST_F(AbsurdDocumentTest, MarksMayBeAttachedToAnyObject) {
    for (const QString owner : {"CLitText", "CLitRLCircle", "CLitActorCurvePolylinePath"}) {
        Open([&](const QString& key) {
            if (key == owner) return QString();
            return QStringLiteral("<Anchor.0 AnchorId=\"0\" AttachId=\"%1\"><Frame><Origin "
                                  "X=\"0.1\" Y=\"0.2\" Z=\"0\"/></Frame></Anchor.0>")
                .arg(owner);
        });
        const auto* const mark =
            m_core->GetObjGlobalServer()->FindModifiable("CLitActorCurvePolylinePathAssociative");
        // Without this check a document from which the marks were dropped would pass as well,
        // since the plate alone also gives a picture of the right size.
        ASSERT_TRUE(mark);
        EXPECT_EQ(Look().size(), SIZE);
    }
}
