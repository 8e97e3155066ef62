#pragma once

#include <QPageLayout>
#include <QPageSize>
#include <QPointer>
#include <QRectF>
#include <QString>
#include <QWidget>

#include <memory>
#include <optional>
#include <vector>

namespace platform {
enum class PrinterTask;
}

class QPainter;
class QPicture;
class QPrinter;

/// Previews and prints the pages that a derived class draws. A PDF file counts as a printer.
class CLitPrinter {
public:
    /// In place of the number of a page: what is shown now.
    static constexpr int CURRENT_PAGE = -1;

    /// An empty name stands for that of the product. The owner of the dialogs is the window that
    /// shows the document, or null. A file is proposed in the folder, unless the user has chosen
    /// another one before.
    CLitPrinter(const QString& documentName, QWidget* owner, const QString& folder = {});
    virtual ~CLitPrinter() = default;

    /// The page begins at the origin of the painter. It is measured in pixels of an ordinary
    /// screen, whatever the printer's resolution.
    virtual void DrawPage(QPainter& painter, const QRectF& pageRect, bool preview, int page) = 0;
    /// One more than the number of the last page; they count from 1.
    virtual int GetPageLimit() const = 0;
    /// How the pages lie until the user turns them.
    virtual QPageLayout::Orientation GetOrientation() const { return QPageLayout::Portrait; }
    /// In millimetres. A file has pages of that size until the user chooses a paper. Empty for
    /// pages that go by the paper.
    virtual QSizeF GetSheetSize() const { return {}; }

    virtual void PrintPreview();
    /// `direct` doesn't ask, where there is a printer. False when nothing was printed.
    virtual bool Print(bool direct, bool allPages);

    /// Lets the user choose the paper; false when they cancelled.
    bool PrintSetupCommand(QWidget* owner) const;
    /// The chosen paper, and the part of it between the margins, in the units of DrawPage.
    QSizeF GetPaperSize() const;
    QRectF GetPageRect() const;

private:
    /// Keeps the user's choices while the program runs. While somebody is asked or a job is made,
    /// that of another window may replace it.
    std::shared_ptr<QPrinter> GetPrinter() const;
    /// platform::askForPrinter
    bool Ask(platform::PrinterTask task, QWidget* owner, int pageCount = 1) const;
    /// Pages of another document go into another file.
    void NameJob(QPrinter& printer) const;
    QString GetFileName() const;
    /// Nothing when the user cancelled.
    std::optional<std::vector<QPicture>> RecordPages(const std::vector<int>& pages);

    QString m_strDocumentName;
    QWidget* m_pOwner;
    QString m_folder;
    /// The window of the document for which the user has turned the page of the printer.
    static inline QPointer<QWidget> s_turned;
    static inline bool s_isPaperChosen = false;
    /// Of files, before they went by a sheet.
    static inline std::optional<QPageSize> s_usualPaper;
    /// Where a file was proposed for the last job.
    static inline QString s_formerFolder;
};
