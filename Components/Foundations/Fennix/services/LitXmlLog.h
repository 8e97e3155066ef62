#pragma once

#include <QFile>
#include <QString>
#include <QStringList>

/// The running log of the engine, an XML file: messages within nested blocks that say where and
/// when they were opened. Every entry is in the file when the call returns, so that a crash loses
/// nothing. While no file is open, everything but Open has no effect. For the user-interface
/// thread.
class CLitXmlLog {
public:
    static CLitXmlLog& Instance();

    CLitXmlLog() = default;
    /// Ends the file with its closing marker.
    ~CLitXmlLog();
    CLitXmlLog(const CLitXmlLog&) = delete;
    CLitXmlLog& operator=(const CLitXmlLog&) = delete;

    /// Starts a new file, or goes on with one that was closed without its trailer. While another
    /// program writes a log there, the name gets a number.
    void Open(const QString& path, bool append = false);
    bool IsOpen() const { return m_file.isOpen(); }
    QString GetPath() const { return m_file.fileName(); }
    /// The descriptor of the open file, else -1. Whoever inherits it keeps the file from being
    /// started anew.
    int GetDescriptor() const { return m_file.handle(); }

    /// A message, or with `raw` a piece of XML as it stands.
    void WriteMessage(const QString& text, bool raw = false);
    void OpenBlock(const QString& text, const QString& sourceFile, int line,
                   const QString& name = QStringLiteral("Block"));
    /// Closes the innermost block.
    void CloseBlock(const QString& text, int line);
    /// Without the trailer the blocks stay open, to be closed after the file was opened again.
    void Close(bool withTrailer = true);

private:
    void Write(const QString& text);
    void CloseElement();

    QFile m_file;
    // The root element first.
    QStringList m_openElements;
};
