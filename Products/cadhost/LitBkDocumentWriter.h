#pragma once

#include "engine/document/core/LitForwardRef.h"
#include "platform/CadInterface.h"
#include "Products/cadhost/LitBkOptions.h"

#include <functional>
#include <memory>

class CLitDBRoot;
class CLitFrame;
class CLitKAssyRoot;
class CLitSaveContext;
class CLitSmartVornic;
class CLitView;
namespace platform {
class XmlElement;
}

/// The comment of an export in the history of its document, with the CAD program's revision.
inline constexpr int TEXT_EXPORTED = 83308;

/// One export: what is converted, how, and what the converter finds out on the way.
struct LitBkExport {
    LitBkOptions m_options;
    /// Not owned; may be null.
    /// @{
    platform::cad::Document* m_pDocument = nullptr;
    platform::cad::StatusBar* m_pStatusBar = nullptr;
    /// @}
    /// "18.0.0"
    QString m_hostRevision;
    std::int32_t m_nHostMajorRevision = 0;
    /// Path of the model, or its title.
    QString m_location;
    /// Of the document that is replaced, which the new one keeps.
    QString m_password;
    /// Asked when everything is written: false keeps the files that were there.
    std::function<bool()> m_mayReplace = [] { return true; };

    /// Of the whole model, in metres; all 0 until it is known.
    platform::cad::Box m_box{};
    /// Null for a model that has no exploded state.
    LitForwardRef<CLitView> m_explodedView;

    void ShowStatus(const QString& text) const {
        if (m_pStatusBar) m_pStatusBar->setText(text);
    }
};

/// Writes the converted tree of a headless document.
class CLitBkDocumentWriter {
public:
    CLitBkDocumentWriter(CLitSmartVornic& core, const LitBkExport& task)
        : m_core(core), m_task(task) {}

    /// The document that is written for the path. Other extensions are followed by "vrk".
    static QString GetTarget(const QString& path);

    /// Finishes the tree and makes the document of it, in memory. Never null.
    std::unique_ptr<CLitDBRoot> WriteDocument(CLitKAssyRoot& root);
    /// A package; or with the extension "vrkXml" two files, the document and its geometry, whose
    /// former animation and views are emptied. False, and the files that were there stay, when not
    /// everything could be written.
    bool WriteFiles(const QString& path, const CLitDBRoot& document);

private:
    void AddHistory();
    void WriteSettings(const platform::XmlElement& document, CLitSaveContext& context);
    void WriteViewport(const platform::XmlElement& objects, CLitSaveContext& context);
    void PlaceCamera(CLitFrame frame, bool perspective);

    CLitSmartVornic& m_core;
    const LitBkExport& m_task;
};
