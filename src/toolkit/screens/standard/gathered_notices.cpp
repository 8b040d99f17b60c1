#include "toolkit/screens/standard/gathered_notices.h"

#include "core/forms/screen_reader.h"
#include "core/runtime/texts.h"

#include <QStringList>

#include <algorithm>
#include <span>

namespace ravo {

namespace {

constexpr std::size_t mostNoticesShown = 10; // the box must fit on a small display

void collectButtons(const ScreenItem& item, std::vector<int>& buttons)
{
    if (item.champ.TypeChamp == FieldKind::Button)
        buttons.push_back(item.champ.Message);
    for (const ScreenItem& child : item.children)
        collectButtons(child, buttons);
}

// The answer of a box that has a single button.
std::optional<int> onlyAnswerOf(int box)
{
    std::vector<int> buttons;
    if (screenFiles().contains(box))
        collectButtons(readScreen(box).root, buttons);
    return buttons.size() == 1 ? std::optional(buttons.front()) : std::nullopt;
}

// A first line that several notices share is said once, above what sets them apart.
QString summaryOf(std::span<const BoxMessage> notices)
{
    QStringList headings;
    QStringList paragraphs;
    for (const BoxMessage& notice : notices) {
        if (!headings.contains(notice.lines[0])) {
            headings << notice.lines[0];
            paragraphs << notice.lines[0];
        }
        if (const QString detail = (notice.lines[1] + ' ' + notice.lines[2]).trimmed();
            !detail.isEmpty())
            paragraphs[headings.indexOf(notice.lines[0])] += "\n  • " + detail;
    }
    return paragraphs.join('\n');
}

} // namespace

void GatheredNotices::show()
{
    scope_.reset();
    const std::vector<BoxMessage> notices = std::exchange(notices_, {});
    if (notices.size() == 1)
        user_.showMessage(notices.front());
    if (notices.size() <= 1)
        return;
    const std::size_t shown = std::min(notices.size(), mostNoticesShown);
    const std::size_t others = notices.size() - shown;
    MAIN_AfficheBoite(Boite::Information, summaryOf(std::span(notices).first(shown)),
                      others > 0 ? programText(u"FSSAUT").arg(others) : QString());
}

int GatheredNotices::showMessage(const BoxMessage& message)
{
    const std::optional<int> answer = onlyAnswerOf(message.box);
    // A box that is given no line has its text in its own file, and cannot be summed up.
    if (!answer || message.text().isEmpty())
        return user_.showMessage(message);
    if (std::ranges::find(notices_, message.lines, &BoxMessage::lines) == notices_.end())
        notices_.push_back(message);
    return *answer;
}

void GatheredNotices::showError(const QString& caption, const QString& text)
{
    sawError_ = true;
    user_.showError(caption, text);
}

} // namespace ravo
