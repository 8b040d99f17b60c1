// What one window saves, another one that is open on the same record doesn't undo.
#include "app/shell/sample_session.h"
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/dictionary.h"
#include "core/forms/lists/file_position.h"
#include "core/forms/screen_reader.h"
#include "support/core/recorded_interaction.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/screen_window.h"

#include <QDir>
#include <QTimer>

namespace ravo::test {
namespace {

constexpr int boxOfBothValues = 1381;

// A text that somebody may type, and the value that it is part of.
struct PlainText {
    FieldDescription field;
    int value;
    ValueRef shown = {}; // on the screen
};

// The record behind the fields, as the base has it: a cursor of another window.
struct OtherWindow {
    explicit OtherWindow(const ContexteFiche& fiche)
    {
        const bool employee = fiche.recordFile().table().name == F_SAL::table().name;
        file = owner.files().add(employee ? F_RENSSAL::table().number()
                                          : fiche.recordFile().table().number());
        found = readAt(file, fiche.position());
        if (employee) {
            const auto salaries = openFile<F_SAL>();
            readAt(salaries, fiche.position());
            PrepareCleFichePersonnel(*file.as<F_RENSSAL>(), salaries->SA_No_Salarie);
            found = ravo::found(SCHERCHER(file, 1));
        }
        number = file.recordNumber();
    }

    QString read(const FieldDescription& field)
    {
        EXPECT_TRUE(readAt(file, number));
        return fieldValue(file.buffer(), field).text();
    }
    void write(const FieldDescription& field, const QString& text)
    {
        EXPECT_TRUE(readAt(file, number));
        fieldValue(file.buffer(), field).setText(text);
        EXPECT_TRUE(written(SMODIFIER(file)));
    }

    FileOwner owner;
    RecordFile file;
    RecordNumber number = 0;
    bool found = false;
};

// Those that are in no key, nor a code of something else.
std::vector<PlainText> plainTexts(const TableDescription& table)
{
    constexpr int shortest = 16;
    const auto notes = companyDictionaryNotes();
    const auto own = std::ranges::find(notes, &table, [](auto* each) { return &each->table; });
    const auto heads = companyDictionaryValues()[std::size_t(own - notes.begin())];
    std::vector<PlainText> texts;
    for (int rank = 0; rank < int(table.fields.size()); ++rank) {
        const bool isKey = std::ranges::any_of(table.indexes, [=](const IndexDescription& index) {
            return std::ranges::count(index.segments, rank, &KeySegment::field) != 0;
        });
        const FieldDescription& field = table.fields[rank];
        if (!isKey && isShortString(field.type) && field.size > shortest)
            texts.push_back({field, heads.empty() ? rank : heads[rank]});
    }
    return texts;
}

// What its user types in a field of the page that no handler checks.
std::optional<PlainText> typedText(const TMyMDIChild& ecran, const TableDescription& table,
                                   const std::vector<PlainText>& texts)
{
    for (const TEditChamps* shown : ecran.fields()) {
        const DescripteurChamp& champ = shown->descripteur();
        if (champ.TypeChamp != FieldKind::Text || champ.NoFonction != 0 || !shown->editable() ||
            recordOfName(champ.NomDonnee) != QString::fromLatin1(table.name))
            continue;
        const auto field = fieldOfName(table, champ.NomDonnee);
        const auto text = std::ranges::find_if(
            texts, [&](const PlainText& t) { return field && t.field.offset == field->offset; });
        if (text != texts.end())
            return PlainText{text->field, text->value, champ.donnee};
    }
    return std::nullopt;
}

// One value is changed underneath and another in the window, then one on both sides.
bool tryScreen(TMyMDIChild& ecran, ContexteFiche& fiche, RecordedInteraction& user)
{
    OtherWindow other(fiche);
    const std::vector<PlainText> texts = plainTexts(other.file.table());
    const auto mine = typedText(ecran, other.file.table(), texts);
    const auto theirs =
        std::ranges::find_if(texts, [&](const auto& t) { return mine && t.value != mine->value; });
    if (!other.found || theirs == texts.end())
        return false;
    const auto save = [&] {
        user.messages.clear();
        // A save may show a screen of its own, such as that of the histories.
        QTimer accept;
        QObject::connect(&accept, &QTimer::timeout, [&] {
            if (TMyMDIChild* front = TMyMDIChild::active(); front && front != &ecran)
                front->FermeEcran(Commande::Valider);
        });
        accept.start(0);
        ecran.run([&] {
            ScreenCall call{Commande::Valider};
            fiche.FIN_STD_ExecuteCommande(call);
        });
        return std::ranges::count(user.messages, boxOfBothValues, &BoxMessage::box);
    };
    other.write(theirs->field, "Ailleurs");
    mine->shown.setText(u"Ici");
    EXPECT_EQ(save(), 0);
    EXPECT_EQ(other.read(theirs->field), "Ailleurs");
    EXPECT_EQ(other.read(mine->field), "Ici");

    mine->shown.setText(u"Encore ici");
    other.write(mine->field, "Aussi");
    EXPECT_EQ(save(), 1);
    EXPECT_EQ(other.read(mine->field), "Encore ici");
    return true;
}

TEST(SharedRecords, EveryRecordScreenKeepsWhatOthersSavedAndAsksWhereBothDid)
{
    const SampleSession session(QDir::currentPath());
    RecordedInteraction user;
    QStringList tried, untried;
    for (const int numero : screenFiles().uniqueKeys()) {
        if (!hasScreenSample(numero))
            continue;
        SCOPED_TRACE(screenFiles().values(numero).join(", ").toStdString());
        bool done = false;
        bool isRecord = false;
        visitScreen(numero, [&](TMyMDIChild& ecran, int) {
            auto* fiche = dynamic_cast<ContexteFiche*>(&ecran.Contexte());
            if (done || !fiche || fiche->creating() || fiche->position() == 0 ||
                !fiche->FIN_STD_FicheModifiable())
                return;
            isRecord = true;
            done = tryScreen(ecran, *fiche, user);
        });
        if (isRecord)
            (done ? tried : untried) << QString::number(numero);
        EXPECT_EQ(std::exchange(user.errors, {}).join("; "), "");
    }
    RecordProperty("without two plain texts", untried.join(' ').toStdString());
    EXPECT_GT(tried.size(), 15) << "not tried: " << untried.join(' ').toStdString();
}

} // namespace
} // namespace ravo::test
