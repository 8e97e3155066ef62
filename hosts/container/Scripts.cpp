/*
 * Lets a page's JavaScript use controls as if they were plain objects. Each control is wrapped in
 * a ScriptControl, and scripts hold a proxy that turns reads, assignments and calls into
 * invocations by name. A failed invocation becomes a JavaScript exception in finish. Events go the
 * other way: onEvent looks up a global function and hands back its result. Errors that scripts
 * leave uncaught end in reportScriptError, whose flag decides the program's exit code.
 */
#include "Scripts.h"

#include <QTextStream>

using platform::InvokeKind;
using platform::Status;

namespace {

// Symbols yield undefined, so the engine's own lookups don't reach the control. The name "invoke"
// is taken for calls by number and hides a method of that name. The set trap must return true, or
// assignments in strict code would throw.
constexpr const char* makeProxy = R"js(
(control => new Proxy({}, {
    get: (target, name) =>
        typeof name !== "string" ? undefined
        : name === "invoke" ? (id, ...values) => control.invoke(id, values)
        : control.isMethod(name) ? (...values) => control.call(name, values)
        : control.get(name),
    set: (target, name, value) => { control.put(name, value); return true; }
})))js";

bool scriptFailed = false;

QString describe(Status status) {
    switch (status) {
    case Status::MemberNotFound:
        return "There is no such member.";
    case Status::BadParameterCount:
        return "Wrong number of arguments.";
    case Status::TypeMismatch:
        return "Wrong type of argument.";
    default:
        return QString("Failed (%1).").arg(int(status));
    }
}

} // namespace

ScriptControl::ScriptControl(QJSEngine& engine, const QString& id,
                             std::shared_ptr<platform::Control> control)
    : m_engine(engine),
      m_id(id),
      m_control(std::move(control)),
      m_subscription(m_control->events().subscribe(*this)) {}

ScriptControl::~ScriptControl() { m_control->events().unsubscribe(m_subscription); }

// An unknown name is no method, so the proxy passes it on to get, where a failure is reported.
bool ScriptControl::isMethod(const QString& name) const {
    const auto id = m_control->idOfName(name);
    return id && m_control->typeInfo().members.at(*id).kind == platform::MemberInfo::Kind::Method;
}

QVariant ScriptControl::get(const QString& name) {
    return finish(m_control->invokeByName(name, InvokeKind::Get), name);
}

void ScriptControl::put(const QString& name, const QVariant& value) {
    finish(m_control->invokeByName(name, InvokeKind::Put, {value}), name);
}

QVariant ScriptControl::call(const QString& name, const QVariantList& arguments) {
    return finish(m_control->invokeByName(name, InvokeKind::Call, arguments), name);
}

QVariant ScriptControl::invoke(int id, const QVariantList& arguments) {
    return finish(m_control->invoke(id, InvokeKind::Call, arguments), QString::number(id));
}

QVariant ScriptControl::finish(const platform::InvokeResult& result, const QString& member) {
    // The exception is raised once this call returns to the script, so the return below still
    // runs.
    if (!platform::succeeded(result.status))
        m_engine.throwError(m_id + '.' + member + ": " + describe(result.status));
    return result.value;
}

void ScriptControl::onEvent(std::int32_t id, QVariantList& arguments) {
    const QString name = m_control->typeInfo().events.at(id).name;
    // Looked up at each event, so a script may define or replace its handler at any time.
    const QJSValue handler = m_engine.globalObject().property(m_id + '_' + name);
    if (!handler.isCallable()) return;
    QJSValueList values;
    for (const QVariant& argument : std::as_const(arguments))
        values << m_engine.toScriptValue(argument);
    const QJSValue result = handler.call(values);
    reportScriptError(result);
    // A handler that fails or returns nothing leaves the argument as it was.
    if (!result.isError() && !result.isUndefined() && !arguments.isEmpty())
        arguments.last() = result.toVariant();
}

Scripts::Scripts(QObject& page) {
    QJSEngine::setObjectOwnership(&page, QJSEngine::CppOwnership);
    m_engine.globalObject().setProperty("page", m_engine.newQObject(&page));
    m_engine.globalObject().setProperty(
        "print", m_engine.evaluate("(...values) => page.print(values.join(' '))"));
}

void Scripts::add(const QString& id, const std::shared_ptr<platform::Control>& control) {
    m_controls.push_back(std::make_unique<ScriptControl>(m_engine, id, control));
    // m_controls owns the object. Without this the engine's garbage collector could delete it as
    // well.
    QJSEngine::setObjectOwnership(m_controls.back().get(), QJSEngine::CppOwnership);
    m_engine.globalObject().setProperty(
        id, m_engine.evaluate(makeProxy).call({m_engine.newQObject(m_controls.back().get())}));
}

void Scripts::run(const QString& script) { reportScriptError(m_engine.evaluate(script)); }

void reportScriptError(const QJSValue& value) {
    if (!value.isError()) return;
    scriptFailed = true;
    QTextStream(stderr) << value.toString() << "\n" << value.property("stack").toString() << "\n";
}

bool hasScriptFailed() { return scriptFailed; }
