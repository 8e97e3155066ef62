#include "platform/Embedding.h"

#include <QGuiApplication>
#include <QWindow>

#include <cmath>
#include <cstdlib>

#include <xcb/xcb.h>

namespace platform {
namespace {

QRect toWidgetUnits(const QRect& pixels, double ratio) {
    const auto scale = [ratio](int value) { return int(std::lround(value / ratio)); };
    return {scale(pixels.x()), scale(pixels.y()), scale(pixels.width()), scale(pixels.height())};
}

xcb_connection_t* connection() {
    const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

} // namespace

Embedding::Embedding(QWidget& widget) : m_widget(&widget) {}

std::unique_ptr<Embedding> Embedding::create(QWidget& widget, std::uintptr_t host,
                                             const QRect& place) {
    std::unique_ptr<Embedding> embedding(new Embedding(widget));
    if (QWidget* const parent = QWidget::find(WId(host))) {
        widget.setParent(parent, Qt::Widget);
    } else {
        if (!sizeOf(host)) return nullptr;
        embedding->m_host.reset(QWindow::fromWinId(WId(host)));
        if (!embedding->m_host) return nullptr;
        widget.winId();
        widget.windowHandle()->setParent(embedding->m_host.get());
    }
    embedding->setPlace(place);
    widget.show();
    return embedding;
}

Embedding::~Embedding() {
    if (!m_widget) return;
    m_widget->hide();
    if (m_host && m_widget->windowHandle())
        m_widget->windowHandle()->setParent(nullptr);
    else
        m_widget->setParent(nullptr);
}

void Embedding::setPlace(const QRect& place) {
    if (m_widget) m_widget->setGeometry(toWidgetUnits(place, m_widget->devicePixelRatio()));
}

std::optional<QSize> Embedding::sizeOf(std::uintptr_t host) {
    if (const QWidget* const widget = QWidget::find(WId(host)))
        return (QSizeF(widget->size()) * widget->devicePixelRatio()).toSize();
    xcb_connection_t* const server = connection();
    if (!server) return {};
    const std::unique_ptr<xcb_get_geometry_reply_t, decltype(&std::free)> reply(
        xcb_get_geometry_reply(server, xcb_get_geometry(server, xcb_drawable_t(host)), nullptr),
        &std::free);
    if (!reply) return {};
    return QSize(reply->width, reply->height);
}

} // namespace platform
