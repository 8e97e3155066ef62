#pragma once

#include <QString>

class QPrinter;
class QWidget;

/// The prompts (platform/Prompts.h) of printing.
namespace platform {

enum class PrinterTask {
    /// The printer or the file, the copies, and which of the pages.
    Print,
    /// Paper, orientation and margins.
    SetUp
};

/// Changes the printer's settings; false when the user cancelled. The page ranges are empty when
/// what the user typed names no pages. A null owner stands for the active window. The file is the
/// one that is proposed when the user chooses a file in place of a printer.
bool askForPrinter(QPrinter& printer, PrinterTask task, QWidget* owner, int pageCount = 1,
                   const QString& file = {});

/// A PromptResponder that isn't one of these too cancels them.
class PrintResponder {
public:
    virtual ~PrintResponder() = default;
    virtual bool askForPrinter(QPrinter& printer, PrinterTask task) = 0;
};

} // namespace platform
