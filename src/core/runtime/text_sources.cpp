#include "core/runtime/text_sources.h"

#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/runtime/exceptions.h"

#include <QDirIterator>
#include <QIODevice>
#include <QRegularExpression>

namespace ravo {
namespace {

constexpr int maxTextLength = 255; // a record of the message file
constexpr int maxBoxLineLength = 80;

class SourceReader {
public:
    explicit SourceReader(KeyedTexts& texts) : texts_(texts) {}

    void read(const QString& path)
    {
        path_ = path;
        lineNumber_ = 0;
        head_.clear();
        QFile file(path);
        if (!file.open(QIODevice::ReadOnly))
            fail(file.errorString());
        for (const QString& line : QString::fromUtf8(file.readAll()).split('\n')) {
            ++lineNumber_;
            const QString content = line.trimmed();
            if (content.isEmpty() || content.startsWith('#'))
                continue;
            if (line.front().isSpace())
                readLettered(content);
            else
                readHead(content);
        }
    }

private:
    void readHead(const QString& line)
    {
        const qsizetype equals = line.indexOf('=');
        head_ = unquoted(line.left(equals));
        nextLetter_ = u'A';
        if (equals >= 0)
            add(head_, unquoted(line.mid(equals + 1)));
    }

    void readLettered(const QString& line)
    {
        static const QRegularExpression form("^(?:([A-Z]) )?-(.*)$");
        const auto match = form.match(line);
        if (!match.hasMatch() || head_.isEmpty())
            fail("expected \"- text\" or \"X - text\" under a key");
        if (match.hasCaptured(1))
            nextLetter_ = match.captured(1).front().unicode();
        if (nextLetter_ > u'Z')
            fail("no letter after Z");
        add(head_ + QChar(nextLetter_++), unquoted(match.captured(2)));
    }

    void add(const QString& key, const QString& text)
    {
        if (key.isEmpty() || key.size() > textKeyLength)
            fail("a key has 1 to 6 characters: " + key);
        static const QRegularExpression boxLine(R"(^(AB|B\d{4}))");
        if (text.size() > (key.contains(boxLine) ? maxBoxLineLength : maxTextLength))
            fail("a text has at most 255 characters, a line of a box 80: " + key);
        if (toCp1252(text).count('?') != text.count('?'))
            fail("a character is not in code page 1252: " + key);
        const QString padded = key.leftJustified(textKeyLength);
        if (!texts_.emplace(padded, text).second)
            fail(key + " is already defined in " + origins_[padded]);
        origins_[padded] = path_;
    }

    static QString unquoted(const QString& raw)
    {
        const QString text = raw.trimmed();
        const bool quoted = text.size() >= 2 && text.startsWith('"') && text.endsWith('"');
        return quoted ? text.mid(1, text.size() - 2) : text;
    }

    [[noreturn]] void fail(const QString& reason) const
    {
        throw SourceError(path_, lineNumber_, reason);
    }

    KeyedTexts& texts_;
    std::map<QString, QString> origins_;
    QString path_;
    int lineNumber_ = 0;
    QString head_;
    char16_t nextLetter_ = u'A';
};

KeyedTexts readFolders(const QStringList& folders)
{
    KeyedTexts texts;
    SourceReader reader(texts);
    for (const QString& folder : folders) {
        QDirIterator files(folder, {"*.txt"}, QDir::Files, QDirIterator::Subdirectories);
        while (files.hasNext())
            reader.read(files.next());
    }
    return texts;
}

} // namespace

KeyedTexts readTextSources(const QString& folder)
{
    return readFolders({folder});
}

KeyedTexts readProgramTextSources()
{
    return readFolders({dataFolder() + "messages", dataFolder() + "menus"});
}

} // namespace ravo
