#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "gui/controls/dialogs/LitFileDialog.h"

#include <QStringList>

class QComboBox;
class QDir;
class QLabel;

/// Composes a link from its kind and its target. It is the file dialog with a strip below it:
/// choosing a file makes a link to that file; other kinds offer the document's views or markers.
class CLitDlgLink : public CLitFileDialog, public CLitVornicHandler {
public:
    enum Control { ID_KIND = 13537, ID_LABEL = 13538, ID_TARGET = 13539, ID_LINK = 13540 };

    explicit CLitDlgLink(QWidget* owner = nullptr);

    bool DoModal() override;

    void SetLink(const QString& link);
    /// People paste whole addresses as targets.
    QString GetLink() const;
    /// Also when it is the one to which the link has led before.
    bool IsFileChosen() const { return m_bFileChosen; }

protected:
    void OnInitDialog(QFileDialog& dialog) override;

private:
    /// The file that the link leads to, else the folder of the document.
    QString FindStart() const;
    void AddStrip(QFileDialog& dialog);
    static void ReplaceOpenButton(QFileDialog& dialog);
    QStringList GetTargets() const;
    void OnKindChosen(const QString& kind);
    /// The name of a file in the folder, or an address.
    void OnNameTyped(const QDir& folder, const QString& text);
    void OnFileChosen(const QString& path);
    void ShowLink();

    /// A scheme with its "://"; empty for none.
    QString m_strKind;
    QString m_strTarget;
    bool m_bFileChosen = false;
    // The first letters of a name may be another's: what they have set is taken back.
    QString m_typedLink;
    QString m_linkBeforeTyping;
    bool m_bChosenBeforeTyping = false;
    // Children of the dialog, while it is open.
    QComboBox* m_pKinds = nullptr;
    QComboBox* m_pTargets = nullptr;
    QLabel* m_pLink = nullptr;
};
