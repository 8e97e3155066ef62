/*
 * Asks the user database by the real user id, with USER as fallback.
 */
#include "platform/UserName.h"

#include <QFile>

#include <pwd.h>
#include <unistd.h>

namespace platform {

QString userName() {
    const passwd* const user = getpwuid(getuid());
    return user ? QFile::decodeName(user->pw_name) : qEnvironmentVariable("USER");
}

} // namespace platform
