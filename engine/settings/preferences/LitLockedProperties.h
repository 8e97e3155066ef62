#pragma once

#include "engine/settings/preferences/LitPreferences.h"
#include "Fennix/services/LitRegExp.h"

/// The properties that "DisableMatchingProperties" keeps from being edited, as it is now.
class LitLockedProperties {
public:
    bool Contains(const QString& name) const {
        // The one that unlocks the others again, unless the administrator has locked them.
        if (name == u"DisableMatchingProperties" &&
            CLitPreferences::GetDisableMatchingProperties().isEmpty())
            return false;
        return !m_strPattern.isEmpty() && m_expression.Matches(name.toLower());
    }

private:
    QString m_strPattern = CLitPreferences::GetInstance().GetEffectiveDisableMatchingProperties();
    LitRegExp m_expression{m_strPattern};
};
