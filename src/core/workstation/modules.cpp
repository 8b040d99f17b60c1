#include "core/workstation/modules.h"

#include "core/platform/module_path.h"
#include "core/platform/paths.h"
#include "core/platform/switches.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/fatal_errors.h"
#include "core/runtime/program.h"
#include "core/runtime/trace.h"

#include <QCoreApplication>
#include <QFile>
#include <QVariant>

#include <dlfcn.h>

namespace ravo {

namespace {

// Qt's application object is the one thing that a module and its caller both see.
constexpr const char* folderProperty = "ravoProductFolder";
constexpr const char* switchesProperty = "ravoSwitches";

// Qt loads its SQL drivers only under an application object.
void requireApplication()
{
    static int count = 1;
    static char name[] = "Ravo";
    static char* words[] = {name, nullptr};
    static std::unique_ptr<QCoreApplication> own;
    if (!qApp)
        own = std::make_unique<QCoreApplication>(count, words);
}

void startModule()
{
    static bool started = false;
    if (std::exchange(started, true))
        return;
    setFatalEnding([](const FatalError& error) { throw error; });
    requireApplication();
    setArguments(qApp->property(switchesProperty).toStringList());
    DEBUGW_Initialise(true);
    if (const QVariant folder = qApp->property(folderProperty); folder.isValid())
        setProductFolder(folder.toString());
    else
        INITAPP();
}

// Nothing when `work` returned.
std::optional<std::int16_t> failureOf(const std::function<void()>& work)
{
    try {
        work();
        return std::nullopt;
    } catch (const FatalError&) {
        return ModuleFailure::Fatal;
    } catch (const std::exception& exception) {
        std::fprintf(stderr, "Erreur : %s\n", exception.what());
    } catch (...) {
    }
    return ModuleFailure::Exception;
}

} // namespace

Module::Module(const QString& fileName)
{
    if (qApp && !RepertoireDonnees().isEmpty()) {
        qApp->setProperty(folderProperty, RepertoireDonnees());
        qApp->setProperty(switchesProperty, arguments());
    }
    handle_ = dlopen(QFile::encodeName(modulePath(fileName)).constData(), RTLD_NOW | RTLD_LOCAL);
    if (!handle_)
        DEBUGW_EcritTrace(QString::fromLocal8Bit(dlerror()));
}

Module::~Module()
{
    if (handle_)
        dlclose(handle_);
}

void* Module::address(const char* name) const
{
    return handle_ ? dlsym(handle_, name) : nullptr;
}

std::int16_t moduleEntry(const std::function<int()>& body,
                         const std::function<void()>& abandon) noexcept
{
    int answer = 0;
    const std::optional<std::int16_t> failure = failureOf([&] {
        startModule();
        answer = body();
    });
    if (failure && abandon)
        failureOf(abandon);
    return failure.value_or(answer);
}

} // namespace ravo
