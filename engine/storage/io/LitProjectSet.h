#pragma once

#include "engine/document/core/LitProjectPropSet.h"
#include "engine/settings/profiles/LitProfileProperties.h"
#include "engine/storage/io/LitVersionHistory.h"

#include <functional>

/// A project: a document whose product, scenario and views are files of their own, and how much of
/// them is loaded. Its file ("vrkProj") names them relative to its folder.
class CLitProjectSet : public CLitProfileProperties, public CLitProjectPropSet {
public:
    CLitProjectSet();
    CLitProjectSet(const CLitProjectSet& other);

    /// What the user has chosen in the open dialog; null without. The next file that becomes a
    /// document takes it.
    static LitRef<CLitProjectSet>& Pending();

    CLitProjectSet* Clone() const override { return new CLitProjectSet(*this); }

    LIT_DECLARE_SETTING(Text, ProductRoot)
    LIT_DECLARE_SETTING(Text, ScenarioRoot)
    LIT_DECLARE_SETTING(Text, ViewRoot)
    CLitVersionHistoryList& GetVersionHistory() { return *m_history; }
    const CLitVersionHistoryList& GetVersionHistory() const { return *m_history; }
    /// Not null.
    void SetVersionHistory(const LitRef<CLitVersionHistoryList>& history) { m_history = history; }

    void ResetToDefaults();

    /// False when the file can't be read or written; the set, or the old file, is as it was.
    /// @{
    bool LoadFile(const QString& path);
    /// `replaceNamed` puts the files that the project names in their places, once the project
    /// itself is written and only has to take its own.
    bool SaveFile(
        const QString& path, const std::function<bool()>& replaceNamed = [] { return true; }) const;
    /// @}

private:
    LitRef<CLitVersionHistoryList> m_history = LitMake<CLitVersionHistoryList>();
};
