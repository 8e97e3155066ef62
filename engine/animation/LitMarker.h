#pragma once

#include "engine/document/core/LitForwardRef.h"

#include <QString>

class CLitBufferColor;
namespace platform {
class XmlElement;
}

/// A named whole frame of the timeline.
class CLitMarker : public CLitObject {
public:
    CLitMarker() = default;
    CLitMarker(std::int32_t time, const QString& label) : m_nTime(time), m_label(label) {}
    /// Shares the thumbnail.
    CLitMarker(const CLitMarker&) = default;
    CLitMarker& operator=(const CLitMarker&) = delete;

    std::size_t GetObjectSize() const override { return sizeof(CLitMarker); }
    CLitMarker* Clone() const override { return new CLitMarker(*this); }

    std::int32_t GetTime() const { return m_nTime; }
    /// A marker on a timeline is taken off it first.
    void SetTime(std::int32_t time) { m_nTime = time; }
    const QString& GetLabel() const { return m_label; }
    void SetLabel(const QString& label) { m_label = label; }
    /// 128 by 90 pixels; null until it is made.
    CLitBufferColor* GetThumbnail() const { return m_thumbnail.get(); }
    void SetThumbnail(const LitForwardRef<CLitBufferColor>& picture) { m_thumbnail = picture; }

    void WriteXml(const platform::XmlElement& parent) const;
    void ReadXml(const platform::XmlElement& element);

private:
    std::int32_t m_nTime = 0;
    QString m_label;
    LitForwardRef<CLitBufferColor> m_thumbnail;
};
