#pragma once

#include "platform/Automation.h"

#include <QJSEngine>
#include <QObject>

#include <functional>
#include <memory>
#include <vector>

/// A control as scripts see it. They get a proxy on top of this, on which the control's members are
/// properties and functions: `player.FileName = "gear.vrk"; player.Play()`.
class ScriptControl : public QObject, public platform::EventSink {
    Q_OBJECT

public:
    ScriptControl(QJSEngine& engine, const QString& id, std::shared_ptr<platform::Control> control);
    ~ScriptControl() override;

    Q_INVOKABLE bool isMethod(const QString& name) const;
    Q_INVOKABLE QVariant get(const QString& name);
    Q_INVOKABLE void put(const QString& name, const QVariant& value);
    Q_INVOKABLE QVariant call(const QString& name, const QVariantList& arguments);
    /// By the member's number.
    Q_INVOKABLE QVariant invoke(int id, const QVariantList& arguments);

    /// Calls the page's function of that name: `player_ChangePos(frame)` for the control "player".
    /// What it returns becomes the event's last argument.
    void onEvent(std::int32_t id, QVariantList& arguments) override;

private:
    QVariant finish(const platform::InvokeResult& result, const QString& member);

    QJSEngine& m_engine;
    QString m_id;
    std::shared_ptr<platform::Control> m_control;
    std::uint32_t m_subscription;
};

/// Runs the scripts of a page. They see its controls by their ids, `page` (PageWindow), and
/// `print`.
class Scripts {
public:
    /// The page isn't owned.
    explicit Scripts(QObject& page);

    void add(const QString& id, const std::shared_ptr<platform::Control>& control);
    void run(const QString& script);

private:
    QJSEngine m_engine;
    std::vector<std::unique_ptr<ScriptControl>> m_controls;
};

/// Reports a script's error, if that is what the value is, and makes the program end with 1.
void reportScriptError(const QJSValue& value);
bool hasScriptFailed();
