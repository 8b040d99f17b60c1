#include "support/core/sandbox.h"

#include "core/platform/paths.h"
#include "core/platform/switches.h"

#include <QDir>
#include <QSettings>
#include <QTemporaryDir>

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

    void OnTestEnd(const testing::TestInfo&) override
    {
        QDir::setCurrent(QDir::tempPath());
        root_.reset();
    }

    std::optional<QTemporaryDir> root_;
};

} // namespace

void prepareTestProgram(int& argc, char** argv)
{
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
