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

// A field of the page that its user types in and that no handler checks.
struct PlainField {
    FieldDescription field;
    ValueRef shown;
    int value; // the one that it is part of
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

std::vector<PlainField> plainFields(const TMyMDIChild& ecran, const TableDescription& table)
{
    constexpr int shortest = 10;
    const auto notes = companyDictionaryNotes();
    const auto own = std::ranges::find(notes, &table, [](auto* each) { return &each->table; });
    const auto heads = companyDictionaryValues()[std::size_t(own - notes.begin())];
    std::vector<PlainField> fields;
    for (const TEditChamps* shown : ecran.fields()) {
        const DescripteurChamp& champ = shown->descripteur();
        if (champ.TypeChamp != FieldKind::Text || champ.NoFonction != 0 || !shown->editable() ||
            recordOfName(champ.NomDonnee) != QString::fromLatin1(table.name))
            continue;
        const auto field = fieldOfName(table, champ.NomDonnee);
        if (!field || !isShortString(field->type) || field->size <= shortest)
            continue;
        const int rank =
            int(std::ranges::find(table.fields, field->offset, &FieldDescription::offset) -
                table.fields.begin());
        fields.push_back({*field, champ.donnee, heads.empty() ? rank : heads[rank]});
    }
    return fields;
}

// Of two fields that are values apart, one is changed underneath and the other in the window; then
// one of them on both sides.
bool tryScreen(TMyMDIChild& ecran, ContexteFiche& fiche, RecordedInteraction& user)
{
    OtherWindow other(fiche);
    const auto fields = plainFields(ecran, other.file.table());
    const auto second =
        std::ranges::find_if(fields, [&](const auto& f) { return f.value != fields[0].value; });
    if (!other.found || fields.empty() || second == fields.end())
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
    const PlainField& theirs = fields[0];
    const PlainField& mine = *second;
    other.write(theirs.field, "Ailleurs");
    mine.shown.setText(u"Ici");
    EXPECT_EQ(save(), 0);
    EXPECT_EQ(other.read(theirs.field), "Ailleurs");
    EXPECT_EQ(other.read(mine.field), "Ici");

    mine.shown.setText(u"Encore ici");
    other.write(mine.field, "Aussi");
    EXPECT_EQ(save(), 1);
    EXPECT_EQ(other.read(mine.field), "Encore ici");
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
