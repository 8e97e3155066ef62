#pragma once

#include "gui/pages/LitPageRegistrar.h"

class CLitIOManagerPropSet;
class CLitProjectPropSet;

/// The files that a project consists of, how much of a document is loaded, and how it starts. What
/// can be changed depends on the dialog around the page and on the kind of file.
class CLitPageProject : public CLitPageVornic {
public:
    enum Control {
        ID_PROJECT_HEADING = 14063,
        ID_NAME = 13756,
        ID_FOLDER = 13757,
        ID_BROWSE_FOLDER = 14046,
        ID_PATHS_HEADING = 14064,
        ID_PRODUCT = 14042,
        ID_SCENARIO = 13758,
        ID_VIEWS = 14043,
        ID_GEOMETRY_HEADING = 14065,
        ID_LOAD = 14039,
        ID_VISIBLE_ONLY = 14044,
        ID_DETAIL = 14067,
        ID_ON_VISIBILITY = 14047,
        ID_LAUNCH_HEADING = 14140,
        ID_VIEW_MODE = 14138,
        ID_OUTLINES = 14139
    };

    explicit CLitPageProject(const LitPageRequest& request);

    /// From the file dialog around it; the types of file count from 1.
    void SetChosenFile(const QString& path, int fileType);

    void LoadValues() override;
    void SaveValues() override;
    bool Validate(bool report) override;
    std::uint32_t GetHelpId() const override;

private:
    enum class Host { OpenDialog, SaveDialog, NewProjectDialog, Properties };

    static Host GetHostOf(const LitPageRequest& request);
    void AddPathRows(bool shown);
    void AddOptionRows();
    void DerivePaths();

    /// Of the file that the options are for, in lower case.
    QString GetExtension() const;
    /// True when options that only a project has are available.
    bool AreAllOptionsOpen() const;
    bool CanChooseLoad() const;
    bool CanChooseParts() const;
    bool CanChooseLaunch() const;

    /// Null in a document's dialog without a document.
    /// @{
    CLitProjectPropSet* FindLoadOptions() const;
    CLitIOManagerPropSet* FindLaunchOptions() const;
    /// @}

    Host m_host;
    QString m_strChosenFile;
    int m_nFileType = 1;
};
