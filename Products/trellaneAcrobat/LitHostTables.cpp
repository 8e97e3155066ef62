/*
 * Looks up the reader's function tables by name and version and keeps them in one shared struct,
 * which the plug-in reaches through Host(). The core pointer has to be set first, as each lookup
 * goes through it. The debug window is fetched apart and may stay null, so Trace checks for it.
 */
#include "Products/trellaneAcrobat/LitHostTables.h"

namespace pdf = platform::pdf;

namespace {

// What older readers offer, newest first.
constexpr std::uint32_t kOlderVersions[] = {0x50001, 0x50000, 0x40005, 0x40000,
                                            0x20003, 0x20002, 0x20001};

template <class Table>
bool ImportHostTable(const Table*& table) {
    // Bound before the lookup: for the core table, `table` is Host().core itself, which the
    // assignment below overwrites, possibly with null.
    const pdf::Core& core = *Host().core;
    const pdf::Atom name = core.atomOf(Table::kName);
    table = static_cast<const Table*>(core.findTable(name, Table::kVersion));
    // The list falls, so the first entry below Table::kVersion ends the search: with 0x40000
    // there, 0x20003 is not tried.
    for (const std::uint32_t version : kOlderVersions) {
        if (table || version < Table::kVersion) break;
        table = static_cast<const Table*>(core.findTable(name, version));
    }
    return table != nullptr;
}

} // namespace

CLitHostTables& Host() {
    static CLitHostTables tables;
    return tables;
}

bool CLitHostTables::ImportHostTables(const pdf::Core* readersCore) {
    core = readersCore;
    return ImportHostTable(support) && ImportHostTable(core) && ImportHostTable(cos) &&
           ImportHostTable(model) && ImportHostTable(view) && ImportHostTable(content) &&
           ImportHostTable(extra);
}

void CLitHostTables::ImportDebugWindow() {
    debug = static_cast<const pdf::DebugWindow*>(
        core->findTable(core->atomOf(pdf::DebugWindow::kName), pdf::DebugWindow::kVersion));
}

void Trace(const char* line) {
    if (Host().debug) Host().debug->write(line);
}
