#pragma once

#include "engine/geometry/math/LitPropFrame.h"
#include "platform/Xml.h"

#include <utility>
#include <vector>

/// The text of scenario files.
namespace scenario {

/// The element that moves an object along X; the keys are pairs of frame and place.
inline QByteArray Moves(const QString& identifier, const std::vector<std::pair<int, float>>& keys) {
    const platform::XmlDocument document;
    const platform::XmlElement object = document.root().appendElement("CLitAssyGroup");
    object.setAttribute("NetGuid", identifier);
    const platform::XmlElement track = object.appendElement("Tracks").appendElement("Track");
    for (const auto& [time, x] : keys) {
        CLitLocation place;
        CLitFrame frame;
        frame.SetOrigin({x, 0, 0});
        const auto location = LitMake<CLitPropLocation>(u"Actor.Location");
        place.SetFrame(frame, false);
        location->SetValue(place);
        const platform::XmlElement key = track.appendElement("Key");
        key.setAttribute("Time", QString::number(time));
        location->WriteXml(key);
    }
    const QByteArray text = document.toUtf8();
    return text.mid(text.indexOf("<CLitAssyGroup"));
}

inline QByteArray Child(int priority, const QByteArray& file, const QByteArray& attributes = {}) {
    const QByteArray number = QByteArray::number(priority);
    return "<Child Priority='" + number + "' Ident='c" + number + "' IsInstanceOf='" + file + "' " +
           attributes + "/>";
}

inline QByteArray File(const QByteArray& children, const QByteArray& objects = {}) {
    return "<ScenarioVRK Version='6.9'><ScenarioChilds>" + children +
           "</ScenarioChilds><Server Type='CLitServerModifiable'>" + objects +
           "</Server></ScenarioVRK>";
}

} // namespace scenario
