#include "toolkit/fields/displays/rtf_reader.h"

#include "core/platform/code_pages.h"

#include <QTextCursor>
#include <QTextDocument>

#include <algorithm>
#include <cctype>
#include <optional>
#include <vector>

namespace ravo {
namespace {

// The groups whose text is not part of the document.
constexpr std::string_view hiddenGroups[] = {"fonttbl", "colortbl", "stylesheet", "info",   "pict",
                                             "object",  "header",   "footer",     "fldinst"};

constexpr std::pair<std::string_view, char16_t> symbols[] = {
    {"tab", u'\t'},     {"cell", u'\t'},  {"line", QChar::LineSeparator},
    {"bullet", u'•'},   {"endash", u'–'}, {"emdash", u'—'},
    {"lquote", u'‘'},   {"rquote", u'’'}, {"ldblquote", u'“'},
    {"rdblquote", u'”'}};

constexpr std::pair<std::string_view, Qt::AlignmentFlag> alignments[] = {{"pard", Qt::AlignLeft},
                                                                         {"ql", Qt::AlignLeft},
                                                                         {"qc", Qt::AlignHCenter},
                                                                         {"qr", Qt::AlignRight},
                                                                         {"qj", Qt::AlignJustify}};

class RtfReader {
public:
    RtfReader(const QByteArray& bytes, QTextDocument& document)
        : rest_(bytesOf(bytes)), cursor_(&document)
    {
        cursor_.movePosition(QTextCursor::End);
    }

    void read()
    {
        while (!rest_.empty()) {
            const char c = take();
            if (c == '{')
                groups_.push_back(group());
            else if (c == '}' && groups_.size() > 1)
                groups_.pop_back();
            else if (c == '\\')
                readControl();
            else if (c == ';' && group().colourTable)
                colours_.push_back(std::exchange(colour_, QColor()));
            else if (c != '\r' && c != '\n' && c != '}' && c != '\0')
                write(fromCp1252(c));
        }
    }

private:
    struct Group {
        QTextCharFormat format;
        bool hidden = false;
        bool colourTable = false;
        int fallbackLength = 1; // characters that follow a Unicode one for older readers
    };

    Group& group() { return groups_.back(); }

    char take()
    {
        const std::string_view next = take(1);
        return next.empty() ? '\0' : next[0];
    }

    std::string_view take(std::size_t count)
    {
        const std::string_view taken = rest_.substr(0, count);
        rest_.remove_prefix(taken.size());
        return taken;
    }

    std::string_view takeWhile(int (*accepted)(int))
    {
        const auto end = std::ranges::find_if_not(rest_, [=](uchar c) { return accepted(c); });
        return take(end - rest_.begin());
    }

    void write(QChar character)
    {
        if (toSkip_ > 0)
            --toSkip_;
        else if (!group().hidden)
            cursor_.insertText(character, group().format);
    }

    void readControl()
    {
        const std::string_view word = takeWhile(std::isalpha);
        if (word.empty())
            return readSymbol(take());
        const int sign = rest_.starts_with('-') && take() ? -1 : 1;
        const std::string_view digits = takeWhile(std::isdigit);
        if (rest_.starts_with(' '))
            take();
        std::optional<int> parameter;
        if (!digits.empty())
            parameter = sign * QByteArrayView(digits).toInt();
        if (!applyFormat(word, parameter))
            applyWord(word, parameter.value_or(0));
    }

    void readSymbol(char symbol)
    {
        if (symbol == '\'')
            write(fromCp1252(char(QByteArrayView(take(2)).toInt(nullptr, 16))));
        else if (symbol == '*')
            group().hidden = true;
        else if (symbol == '~')
            write(QChar::Nbsp);
        else if (symbol == '\r' || symbol == '\n')
            applyWord("par", 0);
        else if (symbol == '\\' || symbol == '{' || symbol == '}')
            write(QLatin1Char(symbol));
    }

    bool applyFormat(std::string_view word, std::optional<int> parameter)
    {
        QTextCharFormat& format = group().format;
        const bool on = parameter != 0;
        if (word == "b")
            format.setFontWeight(on ? QFont::Bold : QFont::Normal);
        else if (word == "i")
            format.setFontItalic(on);
        else if (word == "ul" || word == "ulnone")
            format.setFontUnderline(on && word == "ul");
        else if (word == "strike")
            format.setFontStrikeOut(on);
        else if (word == "fs" && parameter > 0)
            format.setFontPointSize(std::min(*parameter, 400) / 2.0);
        else if (word == "cf")
            setColour(parameter.value_or(0));
        else if (word == "plain")
            format = {};
        else
            return false;
        return true;
    }

    void setColour(int index)
    {
        if (index >= 0 && index < int(colours_.size()) && colours_[index].isValid())
            group().format.setForeground(colours_[index]);
        else
            group().format.clearForeground();
    }

    void addColourComponent(std::string_view word, int level)
    {
        level = std::clamp(level, 0, 255);
        colour_.setRgb(word == "red" ? level : colour_.red(),
                       word == "green" ? level : colour_.green(),
                       word == "blue" ? level : colour_.blue());
    }

    void applyWord(std::string_view word, int parameter)
    {
        if (std::ranges::count(hiddenGroups, word) > 0) {
            group().hidden = true;
            group().colourTable = word == "colortbl";
        } else if (word == "red" || word == "green" || word == "blue") {
            addColourComponent(word, parameter);
        } else if (word == "uc") {
            group().fallbackLength = parameter;
        } else if (word == "u") {
            write(char16_t(parameter));
            toSkip_ = group().fallbackLength;
        } else if (word == "bin") {
            take(std::size_t(std::max(parameter, 0)));
        } else if (!group().hidden) {
            applyTextWord(word);
        }
    }

    void applyTextWord(std::string_view word)
    {
        if (word == "par" || word == "row")
            cursor_.insertBlock();
        for (const auto& [name, character] : symbols) {
            if (word == name)
                write(character);
        }
        for (const auto& [name, alignment] : alignments) {
            if (word != name)
                continue;
            QTextBlockFormat paragraph;
            paragraph.setAlignment(alignment);
            cursor_.setBlockFormat(paragraph);
        }
    }

    std::string_view rest_;
    QTextCursor cursor_;
    std::vector<Group> groups_{1};
    std::vector<QColor> colours_;
    QColor colour_;
    int toSkip_ = 0;
};

} // namespace

bool isRtf(const QByteArray& bytes)
{
    return bytes.startsWith("{\\rtf");
}

void readRtf(const QByteArray& bytes, QTextDocument& document)
{
    RtfReader(bytes, document).read();
}

} // namespace ravo
