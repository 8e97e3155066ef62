// Precompiled for the foundations and the engine.
#include "cmake/CommonStd.h"

#include <QByteArray>
#include <QColor>
#include <QCoreApplication>
#include <QCursor>
#include <QDateTime>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QGuiApplication>
#include <QHash>
#include <QImage>
#include <QLocale>
#include <QObject>
#include <QPoint>
#include <QRect>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QScopeGuard>
#include <QString>
#include <QStringList>
#include <QTimer>
#include <QUrl>
#include <QVariant>
#include <QWindow>
