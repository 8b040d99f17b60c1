// Stands for the user in tests with no window: notes what he is told and gives prepared answers.
#pragma once

#include "core/runtime/interaction.h"
#include "support/core/dialog_check.h"

#include <QStringList>

#include <deque>
#include <vector>

namespace ravo::test {

// It is installed for its own lifetime.
class RecordedInteraction : public UserInteraction {
public:
    std::deque<int> answers; // to the next boxes; Non once there is none left
    std::optional<QString> file;
    std::optional<QString> password;

    std::vector<BoxMessage> messages;
    QStringList errors;
    int beeps = 0;

    std::vector<int> messageNumbers() const
    {
        std::vector<int> numbers;
        for (const BoxMessage& message : messages)
            numbers.push_back(message.number);
        return numbers;
    }

    int showMessage(const BoxMessage& message) override
    {
        expectNoTransaction(message.text());
        messages.push_back(message);
        if (answers.empty())
            return Reponse::Non;
        const int answer = answers.front();
        answers.pop_front();
        return answer;
    }
    void showError(const QString&, const QString& text) override
    {
        expectNoTransaction(text);
        errors << text;
    }
    void beep() override { ++beeps; }
    std::optional<QString> chooseFile(const FileRequest&) override { return file; }
    std::optional<QString> askPassword(const QString&) override { return password; }

private:
    InteractionScope scope_{*this};
};

} // namespace ravo::test
