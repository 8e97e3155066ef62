#pragma once

#include <QString>

#include <cstdint>
#include <vector>

/// A sheet, upright, in millimetres.
struct SPaperFormat {
    std::int32_t id;
    /// Name of the format in documents.
    QString name;
    /// Number of the text that users read.
    std::int32_t textId;
    std::int32_t width;
    std::int32_t height;
};

/// The formats of paper that a document can have, in the order in which lists show them.
class CLitPaperServer {
public:
    /// The paper has the proportions of the viewport.
    static constexpr std::int32_t VIEWPORT = 0;
    /// Width and height are the user's.
    static constexpr std::int32_t CUSTOM = 1;

    static const CLitPaperServer& Instance();

    const std::vector<SPaperFormat>& GetFormats() const { return m_formats; }
    /// Null when there is none of that id.
    const SPaperFormat* Find(std::int32_t id) const;
    /// CUSTOM for a name that is no format's.
    std::int32_t GetIdByName(const QString& name) const;
    /// Of the place in the list; 0 where there is none.
    std::int32_t GetIdAtIndex(std::int32_t index) const;
    std::int32_t GetIndexOfId(std::int32_t id) const;

private:
    CLitPaperServer();

    std::vector<SPaperFormat> m_formats;
};
