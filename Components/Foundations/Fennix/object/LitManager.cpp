#include "Fennix/object/LitManager.h"

CLitManager::CLitManager() = default;

CLitManager::~CLitManager() = default;

void CLitManager::WriteXml(const platform::XmlElement& element, CLitSaveContext*) const {
    WriteXml(element);
}
