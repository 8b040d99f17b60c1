// The grid of an absence table.
#include "core/datamodel/tables/table_types.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/parameters/constants/constant_codes.h"
#include "features/payslips/entry/payslip_grids.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/refusals.h"
#include "toolkit/screens/standard/standard_context.h"

namespace ravo {

namespace {

// To which a hundred for each rank is added.
enum Champ { Validite = 21, Nature, Debut, Fin, Nombre, Motif, DemiJournee = 28, Valeur };
constexpr int requeteLigne = 50;
constexpr int commandeSupprimer = 51;

// A work stoppage has its own list: changed here, it would withhold these days again.
bool refuseLArret(const TTabABS& table, int row)
{
    const bool sien = table.vientDUnArret(row);
    if (sien)
        MAIN_AfficheBoite(Boite::Information, programText(u"BSARRE"));
    return sien;
}

void sayWhatIsPaid(TTabABS& table, int row)
{
    if (const Periode payes = table.joursPayes(row); payes.debut != 0)
        MAIN_AfficheBoite(Boite::Information, programText(u"TPSAPA").arg(FormateDate(payes.debut),
                                                                         FormateDate(payes.fin)));
}

void removeLigne(TTabABS& table, int row)
{
    if (refuseLArret(table, row))
        return;
    sayWhatIsPaid(table, row);
    table.TABABS_SupprimeLigne(row);
}

} // namespace

std::optional<F_GHR> chooseNature(const TTabABS& table, const QString& code)
{
    FileOwner apart;
    const auto nature = apart.files().add<F_GHR>();
    QString choisi = code;
    const IssueCode issue =
        ChoisitCodeParNature({.owner = apart,
                              .nature = NatureCode::NatureEvenement,
                              .code = choisi,
                              .liste = true,
                              .accepte = [&] { return table.accepte(*nature); }});
    return hasCode(issue) ? std::optional(*nature) : std::nullopt;
}

GrilleAbsences::GrilleAbsences(ContexteStandard& contexte, TTabABS& table, int rang)
    : table_(table), rows_(
                         contexte, 10 * rang + 5, [this] { return table_.count(); },
                         [this](int row) { load(row); })
{
    int numero = 0;
    for (const ValueRef value : std::initializer_list<ValueRef>{
             ligne_.NE_CodeNature, ligne_.EV_PeriodeDebut, ligne_.EV_ApresMidi,
             ligne_.EV_PeriodeFin, ligne_.EV_Matin, ligne_.TA_Motif, ligne_.CT_Nombre,
             ligne_.EV_Valeur, nature_, motif_, ligne_.EV_DateValidite})
        contexte.bind(224 + rang, ++numero, value);

    using Condition = bool (TTabABS::*)(int) const;
    const auto column = [&](Champ champ, Condition open, FieldHandler change) {
        contexte.onField(
            100 * rang + champ,
            {.display = [this](FieldCall&) { return yesIf(!ligne_.NE_CodeNature.isBlank()); },
             .enter = [=, this](FieldCall&) { return yesIf((table_.*open)(rows_.current())); },
             .validate =
                 [=, this](FieldCall& call) {
                     if (!call.changed() && !call.zoom())
                         return Answer::Yes;
                     const bool comments = champ == Motif;
                     return !comments && refuseLArret(table_, rows_.current()) ? Answer::No
                                                                               : change(call);
                 }});
    };
    const auto day = [](FieldCall& call) { return DayNumber(call.value.integer()); };

    contexte.onValidate(100 * rang + Nature,
                        [this](FieldCall& call) { return validateNature(call); });
    column(Debut, &TTabABS::datesModifiables, [=, this](FieldCall& call) {
        sayWhatIsPaid(table_, rows_.current());
        table_.setDebut(rows_.current(), day(call));
        return accepted(call);
    });
    column(Fin, &TTabABS::datesModifiables, [=, this](FieldCall& call) {
        if (!table_.setFin(rows_.current(), day(call)))
            return refuseAvec(call, programText(u"TPSFIN"));
        sayWhatIsPaid(table_, rows_.current());
        return accepted(call);
    });
    column(DemiJournee, &TTabABS::datesModifiables, [this](FieldCall& call) {
        call.field.donnee.setNumber(call.value.number());
        table_.setDemiJournees(rows_.current(), ligne_.EV_ApresMidi, ligne_.EV_Matin);
        return accepted(call);
    });
    column(Validite, &TTabABS::validiteModifiable, [=, this](FieldCall& call) {
        table_.setValidite(rows_.current(), day(call));
        return accepted(call);
    });
    column(Nombre, &TTabABS::nombreModifiable,
           [this](FieldCall& call) { return validateNombre(call); });
    column(Motif, &TTabABS::motifModifiable,
           [this](FieldCall& call) { return validateMotif(call); });

    // What its calculation found; nothing before.
    contexte.onField(100 * rang + Valeur,
                     {.display = [this](FieldCall&) { return yesIf(ligne_.EV_Valeur != 0); }});

    contexte.FIN_STD_DeclareCommande(100 * rang + requeteLigne, [this] {
        const bool grown = rows_.hasCurrent() && table_.TABABS_GenereSuites(rows_.current());
        return grown ? ScreenAnswer::Redisplay : ScreenAnswer::Nothing;
    });
    contexte.FIN_STD_DeclareCommande(100 * rang + commandeSupprimer, [this] {
        if (rows_.hasCurrent())
            removeLigne(table_, rows_.current());
        return ScreenAnswer::Redisplay;
    });
}

void GrilleAbsences::load(int row)
{
    ligne_ = table_.ligne(row);
    ligne_.CT_Nombre = table_.nombreAffiche(row);
    const std::optional<F_GHR> nature = table_.nature(ligne_.NE_CodeNature);
    nature_ = nature ? nature->NE_Intitule.text() : QString();
    motif_ = ligne_.TA_Motif.isBlank()
                 ? QString()
                 : libelleCode(NatureCode::CodeTable, ligne_.TA_Motif, TypeTable::MotifAbsence);
}

Answer GrilleAbsences::accepted(FieldCall& call)
{
    rows_.reload();
    ValueCopy(call.field.donnee).storeInto(call.value);
    return Answer::YesRedisplay;
}

Answer GrilleAbsences::validateNature(FieldCall& call)
{
    if (!call.changed() && !call.zoom())
        return Answer::Yes;
    const int row = rows_.current();
    const QString typed = call.value.text().trimmed();
    if (typed.isEmpty() && !call.zoom()) {
        removeLigne(table_, row);
        return accepted(call);
    }
    if (table_.estFigee(row)) {
        MAIN_AfficheBoite(Boite::Information, programText(u"TPSFIG"));
        return Answer::No;
    }

    const QString code = typed.rightJustified(ligne_.NE_CodeNature.capacity, '0');
    std::optional<F_GHR> nature = table_.nature(code);
    if (!nature || call.zoom())
        nature = chooseNature(table_, nature ? code : typed);
    if (!nature)
        return Answer::No;
    if (refuseLArret(table_, row))
        return Answer::No;
    table_.setNature(row, *nature);
    return accepted(call);
}

Answer GrilleAbsences::validateNombre(FieldCall& call)
{
    if (!accepts(CST_ControleCodeConstante(call)))
        return Answer::No;
    if (call.changed())
        table_.setNombre(rows_.current(), *call.value.operand());
    return accepted(call);
}

Answer GrilleAbsences::validateMotif(FieldCall& call)
{
    if (!accepts(controlCode(call, NatureCode::CodeTable, TypeTable::MotifAbsence)))
        return Answer::No;
    if (call.changed())
        table_.setMotif(rows_.current(), call.value.text());
    return accepted(call);
}

bool confirmeAbsences(BulletinEnSaisie& bulletin)
{
    const bool incomplete =
        bulletin.absences.hasIncompleteLine() || bulletin.absencesPrevues.hasIncompleteLine();
    if (incomplete && MAIN_AfficheBoite(Boite::Question, programText(u"BSINCA"),
                                        programText(u"BSINCB")) != Reponse::Oui)
        return false;
    return bulletin.absences.confirme();
}

} // namespace ravo
