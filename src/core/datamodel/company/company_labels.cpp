#include "core/datamodel/company/company_labels.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_PARFOR_GHR_TST.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/runtime/choice_tables.h"

#include <ranges>

namespace ravo {
namespace {

enum Table {
    Acomptes = 8,
    Langues = 25,
    Groupes = 36,
    ModesDePaiement = 65,
    TypesEvenement = 107,
    Affectations = 123,
    CriteresAffectation = 125,
    AutresAcomptes = 142,
    CalculsEnvers = 334,
    NiveauxDeCompetence = 339,
    Appreciations = 340,
    ClassementsEvenements = 5431,
};
constexpr int advancesInATable = 5;
constexpr int eventTypeCount = 10;

template <std::ranges::range Labels>
void rename(Table table, int code, Labels&& labels)
{
    for (const auto& label : labels)
        FixeLibelleCodeTable(table, code++, label.text());
}

// What the company gave no title keeps the table's own.
void renameTitled(Table table, int code, const auto& titles, const QString& prefix = {})
{
    for (const auto& title : titles) {
        if (!title.isBlank())
            FixeLibelleCodeTable(table, code, prefix + title.text());
        ++code;
    }
}

void renameEventTypes()
{
    F_PARFOR_GHR_TST type;
    for (int indice = 1; indice <= eventTypeCount; ++indice) {
        if (Get_PARFOR(indice, type))
            renameTitled(TypesEvenement, indice + 1, std::array{type.TT_.SousType.Libelle});
    }
}

// An entry with no label keeps the table's own, and is hidden; the first stays while all are so.
void renameScale(Table table, std::span<const ShortString<15>> labels)
{
    ChargeTableCodes(table);
    const bool anyLabel = !std::ranges::all_of(labels, &ShortString<15>::isEmpty);
    for (int code = 1; const ShortString<15>& label : labels) {
        if (!label.isEmpty())
            FixeLibelleCodeTable(table, code, label);
        if (code > 1 || anyLabel)
            MarqueCodeTable(table, code, label.isEmpty());
        ++code;
    }
}

} // namespace

void PARFOR_LibellesCompetences()
{
    if (!SocieteCourante)
        return;
    Class_Parfor_GCC_PG& parametres = SocieteCourante->DonneParforGCC();
    parametres.Charge();
    if (!parametres.EnregistrementPresent())
        return;
    renameScale(NiveauxDeCompetence, parametres->PGCC_.GCC_.Niveaux);
    renameScale(Appreciations, parametres->PGCC_.GCC_.Appreciations);
}

void ActualiseLibellesSociete()
{
    if (!SocieteCourante)
        return;
    applyCompanyFormats();
    // Afresh: the labels of another company go.
    for (const Table table :
         {Acomptes, Langues, Groupes, ModesDePaiement, TypesEvenement, Affectations,
          CriteresAffectation, AutresAcomptes, CalculsEnvers, ClassementsEvenements})
        ChargeTableCodes(table);

    const F_PAI& paie = parametresPaie();
    renameTitled(ModesDePaiement, 1, paie.PP_ModePAiement);
    renameTitled(Groupes, 1, std::array{paie.PP_GroupeAbsConges});
    renameTitled(Groupes, 2, paie.PP_Groupes);
    rename(Acomptes, 1, std::span(paie.PP_Tab_Acomptes).first(advancesInATable));
    rename(AutresAcomptes, 2, std::span(paie.PP_Tab_Acomptes).last(advancesInATable));
    rename(Langues, 2, paie.PP_Tab_Langue);
    renameEventTypes();
    PARFOR_LibellesCompetences();

    const auto& titres = SocieteCourante->DonneParforGHR().DonneTitresAffectations();
    renameTitled(Affectations, 4, titres);
    renameTitled(CriteresAffectation, 2, titres);
    renameTitled(CriteresAffectation, 6, titres, "N° ");
    renameTitled(ClassementsEvenements, 4, titres, "Par ");
    rename(CalculsEnvers, 1,
           paie.PP_CalculEnvers_.Modes |
               std::views::transform([](const auto& mode) { return mode.Intitule; }));
}

void CopieDefinitionZoneLibre(int zone, int slot)
{
    SocieteCourante->DonnePAI().DefinitMasqueSaisie(zone, slot);
}

} // namespace ravo
