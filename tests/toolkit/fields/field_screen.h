// A test screen whose fields are bound, in group 1, to values that the test owns.
#pragma once

#include "core/runtime/texts.h"
#include "support/ui/scenario.h"

namespace ravo::test {

class FieldScreen : public testing::Test {
protected:
    static constexpr int screenNumber = 9900;

    // Table 9901 skips the letter C.
    FieldScreen()
    {
        KeyedTexts texts = programTexts();
        texts.insert({{"S9901 ", "Périodicité;NL3;"},
                      {"S9901A", "Mois"},
                      {"S9901B", "Trimestre"},
                      {"S9901D", "Année"}});
        installProgramTexts(std::move(texts));
    }
    ~FieldScreen() override { installProgramTexts(textsBefore_); }

    // From number 1 on.
    void bind(std::initializer_list<ValueRef> values)
    {
        for (int number = 1; const ValueRef& value : values)
            context->bind(1, number++, value);
    }

    void open(Scenario& user, QByteArray fields)
    {
        fields.replace(" n=", " CodeFile='1' CodeChamp=");
        user.defineScreen(screenNumber, "<Ecran Title='Essai'>" + fields + "</Ecran>");
        user.open(screenNumber, context);
    }

    std::shared_ptr<ContexteEcran> context = std::make_shared<ContexteEcran>();

private:
    KeyedTexts textsBefore_ = programTexts();
};

} // namespace ravo::test
