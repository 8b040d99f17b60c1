#include "support/core/sandbox.h"

#include "core/platform/paths.h"
#include "core/platform/switches.h"

#include <QDir>
#include <QSettings>
#include <QTemporaryDir>

#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <optional>

void PrintTo(const QString& text, std::ostream* out)
{
    *out << '"' << text.toStdString() << '"';
}

void PrintTo(const QByteArray& bytes, std::ostream* out)
{
    *out << testing::PrintToString(bytes.toStdString());
}

namespace ravo::test {
namespace {

class Sandbox : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override
    {
        root_.emplace(QDir::tempPath() + "/ravo-test-XXXXXX");
        const QString work = root_->filePath("work");
        QDir().mkdir(work);
        QDir::setCurrent(work);
        setProductFolder(work);
        setArguments({});
        qputenv("XDG_CONFIG_HOME", root_->filePath("config").toLocal8Bit());
        qputenv("XDG_DATA_HOME", root_->filePath("data").toLocal8Bit());
        for (const auto format : {QSettings::NativeFormat, QSettings::IniFormat})
            QSettings::setPath(format, QSettings::UserScope, root_->filePath("config"));
    }

    // scripts/behaviour compares what the tests of two versions leave.
    void OnTestEnd(const testing::TestInfo& test) override
    {
        QDir::setCurrent(QDir::tempPath());
        if (const char* kept = std::getenv("RAVO_KEEP")) {
            namespace fs = std::filesystem;
            const fs::path folder = fs::path(kept) / test.test_suite_name() / test.name();
            std::error_code unreadable;
            fs::create_directories(folder);
            fs::copy(root_->filePath("work").toStdString(), folder,
                     fs::copy_options::recursive | fs::copy_options::skip_symlinks |
                         fs::copy_options::overwrite_existing,
                     unreadable);
        }
        root_.reset();
    }

    std::optional<QTemporaryDir> root_;
};

} // namespace

void prepareTestProgram(int& argc, char** argv)
{
    // Each step of a company waits for the disk: in memory most tests take a fifth of the time.
    if (constexpr const char* memory = "/dev/shm"; access(memory, W_OK) == 0)
        setenv("TMPDIR", memory, false);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("LC_ALL", "C.UTF-8");
    testing::InitGoogleTest(&argc, argv);
    testing::UnitTest::GetInstance()->listeners().Append(new Sandbox);
}

QString testFile(const QString& name)
{
    return QDir::cleanPath(dataFolder() + "../tests/" + name);
}

QString builtProgram(const QString& name)
{
    return QDir::cleanPath(programFolder() + "../bin/" + name);
}

QByteArray contentOf(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

void writeFile(const QString& path, const QByteArray& content)
{
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly)) << path.toStdString();
    ASSERT_EQ(file.write(content), content.size());
}

} // namespace ravo::test
