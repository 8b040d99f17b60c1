// Opens every screen of data/screens/ on the sample company, with its real context.
#include "app/shell/sample_session.h"
#include "core/database/company/bases.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/forms/screen_reader.h"
#include "core/report-objects/report_kinds.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/database/sql_server.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/screen_window.h"

#include <QDir>

#include <set>
#include <typeindex>

namespace ravo::test {
namespace {

// The handlers of a context, and the numbers that the fields of its screens call.
struct HandlerUse {
    std::set<int> screens;
    std::set<int> declared;
    std::set<int> called;
};

struct HandlerUses {
    // A line for each field that has a handler, for scripts/behaviour.
    QFile fields{"fields-with-handlers.txt"};
    std::map<std::type_index, HandlerUse> numbers;
    // Where the handler of a value is declared, and whether any field shows that value.
    std::map<std::string, bool> values;
};

void noteCalls(const ScreenItem& item, std::set<int>& called)
{
    called.insert(item.champ.NoFonction);
    for (const ScreenItem& child : item.children)
        noteCalls(child, called);
}

bool shows(TMyMDIChild& ecran, const ScreenItem& item, const FieldKey& value)
{
    DescripteurChamp champ = item.champ;
    return (ecran.bind(champ) && value.matches(champ)) ||
           std::ranges::any_of(item.children,
                               [&](const ScreenItem& child) { return shows(ecran, child, value); });
}

void noteValues(TMyMDIChild& ecran, std::map<std::string, bool>& values)
{
    for (const FieldKey& key : ecran.Contexte().ownHandlers().fieldKeys()) {
        if (key.number() != 0)
            continue;
        const std::source_location& declared = key.declared();
        bool& shown =
            values[QString("%1:%2").arg(declared.file_name()).arg(declared.line()).toStdString()];
        shown = shown || shows(ecran, ecran.description().root, key);
    }
}

void listFields(TMyMDIChild& ecran, const ScreenItem& item, QFile& fields)
{
    DescripteurChamp champ = item.champ;
    ecran.bind(champ);
    if (ecran.handlers().hasField(champ))
        fields.write(QString("%1 %2 %3 %4\n")
                         .arg(ecran.NumeroEcran())
                         .arg(item.text, champ.NomDonnee)
                         .arg(champ.Valeur)
                         .toUtf8());
    for (const ScreenItem& child : item.children)
        listFields(ecran, child, fields);
}

void noteNumbers(TMyMDIChild& ecran, std::map<std::type_index, HandlerUse>& uses)
{
    constexpr int highestHandler = 2000;
    const ContexteEcran& contexte = ecran.Contexte();
    HandlerUse& use = uses[typeid(contexte)];
    use.screens.insert(ecran.NumeroEcran());
    noteCalls(ecran.description().root, use.called);
    for (const DescripteurChamp& attached : contexte.attachedFields())
        use.called.insert(attached.NoFonction);
    for (const TEditChamps* field : ecran.fields())
        use.called.insert(field->descripteur().NoFonction);
    for (int number = 1; number <= highestHandler; ++number) {
        if (contexte.ownHandlers().hasField(number) && !HandlerTable::startup().hasField(number))
            use.declared.insert(number);
    }
}

// The masks of a report call most of its handlers.
bool isReport(int screen)
{
    constexpr int highestKind = 1000;
    for (int genre = 0; genre <= highestKind; ++genre) {
        if (const DescriptionEdition* report = descriptionEdition(genre);
            report && report->ecran == screen)
            return true;
    }
    return false;
}

// A handler whose number no field has never runs. Those that several contexts declare in vain come
// from a common base, which has them for its other screens.
void expectCalledHandlers(const HandlerUses& uses)
{
    for (const auto& [declared, shown] : uses.values)
        EXPECT_TRUE(shown) << "no field shows the value that has a handler at " << declared;
    const std::map<int, std::set<int>> calledOtherwise{
        {188, {14}},                                 // on the lists of employees that have trees
        {543, {151}},                                // on those that have a column for the state
        {567, {85, 86, 87}},                         // by a mask
        {885, {21, 22, 23, 25, 26, 27, 34, 35, 36}}, // by columns that the user's grid adds
        {1203, {5}},                                 // by a mask
        {1481, {1}}};                                // by the masks
    std::map<int, std::vector<int>> idle;
    for (const auto& [contexte, use] : uses.numbers) {
        for (const int number : use.declared) {
            if (!use.called.contains(number))
                idle[number].push_back(*use.screens.begin());
        }
    }
    for (const auto& [number, screens] : idle) {
        const auto known = calledOtherwise.find(screens.front());
        EXPECT_TRUE(screens.size() > 1 ||
                    (known != calledOtherwise.end() && known->second.contains(number)))
            << "no field of screen " << screens.front() << " has handler " << number;
    }
}

// A box needs no sample. The window of an employee shows around each of his pages.
bool needsSample(int screen)
{
    constexpr int employeeWindow = 1278;
    return screen != employeeWindow && !screenFiles().value(screen).contains("/boxes/");
}

void visitEveryScreen()
{
    RecordedInteraction user;
    HandlerUses handlers;
    ASSERT_TRUE(handlers.fields.open(QFile::WriteOnly));
    ASSERT_FALSE(screenFiles().isEmpty());
    for (const int numero : screenFiles().uniqueKeys()) {
        SCOPED_TRACE(screenFiles().values(numero).join(", ").toStdString());
        EXPECT_EQ(screenFiles().count(numero), 1);
        EXPECT_TRUE(hasScreenSample(numero) || !needsSample(numero))
            << "it needs a declareScreenSample";
        EXPECT_TRUE(visitScreen(numero, [&](TMyMDIChild& ecran, int page) {
            EXPECT_EQ(lookDefects(ecran).join("; "), "") << "page " << page;
            EXPECT_EQ(wiringDefects(ecran).join("; "), "") << "page " << page;
            if (page == 1) {
                noteValues(ecran, handlers.values);
                listFields(ecran, ecran.description().root, handlers.fields);
            }
            // Some show what belongs to the screen beneath.
            if (page == 1 && !isReport(ecran.Contexte().ecran().NumeroEcran()))
                noteNumbers(ecran, handlers.numbers);
        }));
        EXPECT_EQ(std::exchange(user.errors, {}).join("; "), "");
    }
    expectCalledHandlers(handlers);
}

TEST(EveryScreen, HasANumberOfItsOwnOpensAndLooksRight)
{
    const SampleSession session(QDir::currentPath());
    visitEveryScreen();
}

// Also in the families of fields that no sample shows.
TEST(EveryScreen, NamesOnlyFieldsThatExist)
{
    const std::function<void(const ScreenItem&)> check = [&](const ScreenItem& item) {
        EXPECT_FALSE(namedField(item.champ.NomDonnee).misspelt())
            << item.champ.NomDonnee.toStdString();
        std::ranges::for_each(item.children, check);
    };
    for (const int numero : screenFiles().uniqueKeys()) {
        SCOPED_TRACE(numero);
        check(readScreen(numero).root);
    }
}

TEST(EveryScreen, DoesTheSameOnAServer)
{
    const SqlServer server;
    const SampleSession session(QDir::currentPath());
    ASSERT_TRUE(GSOC_ModeSQL());
    visitEveryScreen();
}

} // namespace
} // namespace ravo::test
