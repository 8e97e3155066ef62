/*
 * Builds a small assembly document, shows a tree control on it in a window, and lets tests drive
 * the tree by events and read it back as text. SetUp fills the document before the tree gets it.
 * Then Find turns a row's text into an index, Place turns that into a point and SendMouse delivers
 * an event there, while Press sends keys to the widget in focus. Find and Press call Settle, since
 * the tree follows the document with a delay, so an index is best looked up right before its use.
 */
#pragma once

#include "engine/commands/history/LitCommandManager.h"
#include "engine/selection/LitKSelectionManager.h"
#include "gui/controls/lists/LitColumnTreeWnd.h"
#include "gui/panels/trees/LitSelectionGroupsTreeCtrl.h"
#include "tests/engine/storage/DocumentFixture.h"
#include "tests/support/RealInput.h"

#include <QApplication>
#include <QLineEdit>
#include <QMouseEvent>

/// A tree in a window, on this document:
///
///     Root: Frame(Part10, Part2), Drive(Gear(Tooth), Shaft), Lid
template <class Tree>
class DocumentTreeTest : public testing::Test {
protected:
    using Part = CTreeCtrlEx::Part;

    void SetUp() override {
        m_core->GetSceneManager()->CreateScene();
        CLitKAssyRoot& root = *m_core->GetSceneManager()->GetAssyRoot();
        m_nodes["Root"] = &root;
        // Parents come before their children, because Node() throws for a name that isn't in the
        // map yet: Gear needs Drive.
        const std::pair<const char*, const char*> groups[] = {
            {"Frame", "Root"}, {"Drive", "Root"}, {"Gear", "Drive"}};
        for (const auto& [name, parent] : groups) {
            const auto group = LitMake<CLitKAssyGroup>(m_core.get());
            group->SetName(QString(name));
            group->SetDisplayName(name);
            Node(parent).AddChild(group.get());
            m_nodes[name] = group;
        }
        // Part10 stands before Part2 so that the order in the document differs from the sorted
        // one, which puts Part2 first.
        const std::pair<const char*, const char*> parts[] = {{"Part10", "Frame"},
                                                             {"Part2", "Frame"},
                                                             {"Tooth", "Gear"},
                                                             {"Shaft", "Drive"},
                                                             {"Lid", "Root"}};
        for (const auto& [name, parent] : parts)
            m_nodes[name] = AddPart(*m_core, Node(parent), name, name, 0);
        TakeInEverything(*m_core);
        History().SetUndoLimit(1000);

        m_tree.SetVornic(m_core.get());
        m_window.SetSortable(true);
        m_window.resize(400, 600);
        ASSERT_TRUE(showActive(m_window));
    }
    void TearDown() override { m_tree.SetVornic(nullptr); }

    CLitKAssyGroup& Node(const char* name) { return *m_nodes.at(name); }
    CLitKSelectionManager& Selecting() { return *m_core->GetSelectionManager(); }
    CLitCommandManager& History() { return *m_core->GetCommandManager(); }

    /// Lets a tree that can be seen follow the document.
    void Settle() {
        QApplication::processEvents();
        // A hidden tree leaves its update pending until it is shown, so the wait must not insist
        // on it.
        EXPECT_TRUE(waitFor([this] { return m_window.isHidden() || !m_tree.IsUpdateWanted(); }));
    }

    /// The first row on the screen with this text.
    QModelIndex Find(const QString& text) {
        Settle();
        QModelIndex item = m_tree.GetFirstItem();
        // Only open branches are walked, so a row in a closed one isn't found. Of several rows
        // with the same text the topmost wins. A miss fails the test but still returns an invalid
        // index.
        while (item.isValid() && item.data() != text)
            item = m_tree.indexBelow(item);
        EXPECT_TRUE(item.isValid()) << text.toStdString();
        return item;
    }

    /// The rows below an item as the user sees them: "A(B C)" is an open branch; "*" follows a
    /// marked row, "-" a hidden one and "~" one that is partly hidden.
    std::string Describe(const QModelIndex& parent) {
        QStringList rows;
        for (int row = 0; row < m_tree.model()->rowCount(parent); ++row) {
            const QModelIndex item = m_tree.model()->index(row, 0, parent);
            // The marks follow the text in a fixed order, colour, check box, branch: an open row
            // that is marked and partly hidden reads "A*~(B C)".
            QString text = item.data().toString();
            if (m_tree.GetRowColor(item).isValid()) text += u'*';
            if (const QVariant box = item.data(Qt::CheckStateRole); box.isValid())
                text += box == Qt::Unchecked ? "-" : box == Qt::PartiallyChecked ? "~" : "";
            if (m_tree.isExpanded(item) && m_tree.model()->hasChildren(item))
                text += u'(' + QString::fromStdString(Describe(item)) + u')';
            rows << text;
        }
        return rows.join(u' ').toStdString();
    }
    std::string Below(const QString& text) { return Describe(Find(text)); }

    std::string Selected() {
        QStringList names;
        for (const CLitModifiable* object : Selecting().GetSelection()->GetList())
            names << object->GetDisplayName();
        // Sorted character by character, so the order of selecting doesn't matter. "Part10" comes
        // before "Part2" here, unlike in a sorted tree.
        names.sort();
        return names.join(u' ').toStdString();
    }

    /// Places are where the style puts them, not where the tree looks for them.
    QPoint Place(const QModelIndex& item, Part part = Part::LABEL) {
        const QRect rect = m_tree.visualRect(item);
        // Distances from the edge where the row's content begins: the button lies 8 pixels before
        // it, the check box 9 and the label 60 pixels behind it.
        const int x = part == Part::BUTTON ? -8 : part == Part::CHECK_BOX ? 9 : 60;
        // From right to left they count from the other edge: if that is at 200, the check box is
        // at 191.
        return {m_tree.isRightToLeft() ? rect.right() - x : rect.left() + x, rect.center().y()};
    }
    void SendMouse(QEvent::Type type, const QPoint& point, Qt::KeyboardModifiers keys = {},
                   Qt::MouseButton button = Qt::LeftButton) {
        // A move has no button of its own but reports one as held, which makes it a drag; to
        // hover, the caller passes Qt::NoButton. A release reports none as held.
        QMouseEvent event(type, point, m_tree.viewport()->mapToGlobal(point),
                          type == QEvent::MouseMove ? Qt::NoButton : button,
                          type == QEvent::MouseButtonRelease ? Qt::NoButton : button, keys);
        QApplication::sendEvent(m_tree.viewport(), &event);
    }
    void Click(const QModelIndex& item, Qt::KeyboardModifiers keys = {}, Part part = Part::LABEL,
               Qt::MouseButton button = Qt::LeftButton) {
        const QPoint point = Place(item, part);
        SendMouse(QEvent::MouseButtonPress, point, keys, button);
        SendMouse(QEvent::MouseButtonRelease, point, keys, button);
    }
    void Drag(const QString& from, const QString& to, int keyBeforeDrop = 0) {
        const QPoint end = Place(Find(to));
        SendMouse(QEvent::MouseButtonPress, Place(Find(from)));
        SendMouse(QEvent::MouseMove, end + QPoint(30, 0));
        // Sent while the button is still down, as Escape has to be to call off a drag.
        if (keyBeforeDrop) Press(keyBeforeDrop);
        SendMouse(QEvent::MouseButtonRelease, end);
    }
    void Press(int key, Qt::KeyboardModifiers keys = {}) {
        QKeyEvent event(QEvent::KeyPress, key, keys);
        // Not sent straight to the tree, so that an open editor gets the key; Rename relies on
        // this.
        QApplication::sendEvent(m_window.focusWidget(), &event);
        Settle();
    }
    /// False when no editor opens.
    bool Rename(const QString& row, const QString& text, int lastKey = Qt::Key_Return) {
        Click(Find(row));
        Press(Qt::Key_F2);
        auto* const editor = qobject_cast<QLineEdit*>(m_window.focusWidget());
        if (!editor) return false;
        editor->setText(text);
        Press(lastKey);
        // The edit is over once the tree has the focus again, whether the key accepted or
        // discarded the text.
        return waitFor([this] { return m_window.focusWidget() == &m_tree; });
    }

    // Declared first and so destroyed last, after the window and the tree in it.
    const LitRef<CLitVornic> m_core = MakeDocument();
    // These references keep a node alive for Node() even after a test has deleted it from the
    // assembly.
    std::map<std::string, LitRef<CLitKAssyGroup>> m_nodes;
    Tree& m_tree = *new Tree; // the window's child
    CLitColumnTreeWnd m_window{&m_tree};
};
