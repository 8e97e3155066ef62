#pragma once

#include <QTextBrowser>

/// Shows an HTML text in a dialog. It runs no scripts and follows no link by itself.
class CLitHtmlCtrl : public QTextBrowser {
public:
    explicit CLitHtmlCtrl(QWidget* parent = nullptr) : QTextBrowser(parent) { setOpenLinks(false); }
};
