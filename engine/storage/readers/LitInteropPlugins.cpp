/*
 * Tells the scene graph which library serves which file extension, as listed in an XML file. A
 * list that can't be loaded or has another root element registers nothing and gives 0.
 */
#include "engine/storage/readers/LitInteropPlugins.h"

#include "sgl/io/sglPluginRegistry.h"

#include "platform/Folders.h"
#include "platform/Xml.h"

int RegisterInteropPlugins(const QString& path) {
    platform::XmlDocument document;
    if (!document.load(path)) return 0;
    const platform::XmlElement root = document.documentElement();
    if (root.name() != QLatin1String("InteropPlugins")) return 0;

    int count = 0;
    for (const platform::XmlElement& plugin : root.children("Plugin")) {
        const QString extension = plugin.attribute("Extension");
        const QString library = plugin.attribute("Library");
        // Libraries lie where the program does: a name that leads elsewhere isn't one of them.
        if (extension.isEmpty() || library.isEmpty() || library.contains('/') ||
            library.contains('\\'))
            continue;
        sglRegisterPluginExtension(extension.toStdString(), library.toStdString());
        // Counts entries passed on, not distinct extensions: one that is listed twice counts
        // twice, and skipped ones don't count.
        ++count;
    }
    return count;
}

int RegisterInteropPlugins() {
    return RegisterInteropPlugins(platform::programFolder() + "/InteropPlugins.xml");
}
