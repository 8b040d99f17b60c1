// The values and the rules of the history forms, which all share one set of handlers.
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/skills/posts.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "features/employees/declaration_codes.h"
#include "features/employees/histories/history_context.h"
#include "features/employees/provident/provident_screens.h"
#include "features/parameters/constants/constant_codes.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

enum Groupe {
    Identite = 81,
    Presence = 83,
    Affectation = 84,
    Conges = 87,
    Divers = 93,
    Saisie = 200,
    SaisiePrevoyance = 201,
    LibellesPrevoyance = 202,
    Libelles = 203,
    Ligne = 210,
    LignePrevoyance = 211,
    LibellesDeLigne = 213,
};

enum Fonction {
    Ordinaire = 12,
    CodeDeTable = 15,
    Etablissement = 16,
    Unite = 17,
    Poste = 18,
    ValeurSalaire = 23,
    Situation = 26,
    SelonNature = 45,
    DetailAccident = 49,
};

// The numbers of groups Saisie and Ligne.
enum Valeur {
    Debut = 4,
    Date = 5,
    Designation = 6,
    AvecFormulaire = 7,
    PremierCommentaire = 10,
    Activite = 16,
    SalaireAffiche = 20,
    SalaireMensuel = 24,
    SalaireHoraire = 25,
    CodeNationalite = 31,
    Motif = 61,
    Situation2 = 62,
    Situation3 = 63,
    Situation4 = 64,
};

// The numbers of the fields whose label is not that of a code table; a label has its field's.
enum ChampCode {
    CodeModele = 1,
    EtablissementAgglomerant = 5,
    CodeEtablissement = 11,
    CodeConvention = 12,
    CodePoste = 15,
    MatriculeSuperieur = 111,
    CodeEmploiType = 116,
    EtablissementBTP = 213,
    PaysDuLieuDeTravail = 240, // a label only: 79 is the home's
    PremiereUnite = 241,       // labels only: the units' own numbers are taken
};

constexpr int ecartDeLaSaisie = 50; // between the groups of a record and those of its edited copy
constexpr int messageAvantEmbauche = 466;

struct ChampDeTable {
    int groupe;
    int numero;
    int type;
};

constexpr ChampDeTable champsDeTable[] = {
    {Presence, 3, TypeTable::MotifDepart},
    {Presence, 13, TypeTable::TypeEntree},
    {Presence, 22, TypeTable::MotifAbsence},
    {Presence, 25, TypeTable::MotifAbsence},
    {Presence, 28, TypeTable::MotifAbsence},
    {Saisie, CodeNationalite, TypeTable::Nationalite},
    {Affectation, 33, TypeTable::NatureContrat},
    {Saisie, Motif, TypeTable::MotifPeriode},
    {Identite, 79, TypeTable::Pays},
    {Divers, 188, TypeTable::RegimeBase},
    {Divers, 189, TypeTable::StatutProfessionnel},
    {Divers, 195, TypeTable::MotifPeriode},
    {Divers, 210, TypeTable::PeriodeTravailBTP},
    {Divers, 212, TypeTable::QualificationBTP},
    {Divers, 221, TypeTable::Metier},
    {Divers, 228, TypeTable::RegimeBase},
    {Divers, 229, TypeTable::RegimeBase},
    {Divers, 230, TypeTable::RegimeBase},
    {Divers, 231, TypeTable::RegimeBase},
    {Divers, 238, TypeTable::Classification},
};

const ChampDeTable* champDeTable(int numero)
{
    const auto* champ = std::ranges::find(champsDeTable, numero, &ChampDeTable::numero);
    return champ == std::end(champsDeTable) ? nullptr : champ;
}

struct Periode {
    int groupe;
    int debut;
    int fin;
};

constexpr Periode periodes[] = {
    {Presence, 1, 2},   {Presence, 12, 14},         {Presence, 20, 21},    {Presence, 23, 24},
    {Presence, 26, 27}, {Affectation, 10, 11},      {Affectation, 30, 31}, {Affectation, 30, 34},
    {Conges, 8, 9},     {SaisiePrevoyance, 43, 44},
};

// Seniority and the last day paid.
constexpr std::pair<int, int> datesAvantLeDepart[] = {{Presence, 5}, {Affectation, 83}};

ValueRef valeurDeLigne(FicheHistorique& ligne, int numero)
{
    if (const int rang = numero - PremierCommentaire;
        rang >= 0 && rang < std::ssize(ligne.commentaires))
        return ligne.commentaires[rang];
    if (const int rang = numero - SalaireMensuel; rang >= 0 && rang < std::ssize(ligne.salaire))
        return ligne.salaire[rang];
    switch (numero) {
    case Debut:
        return ligne.debut;
    case Date:
        return ligne.date;
    case Activite:
        return ligne.changement.ACH_Activite;
    case Motif:
        return ligne.changement.ACH_CodeMotifDADSU;
    case Situation2:
        return ligne.changement.ACH_CodeMotifDADSU2;
    case Situation3:
        return ligne.changement.ACH_CodeMotifDADSU3;
    case Situation4:
        return ligne.changement.ACH_CodeMotifDADSU4;
    default:
        return {};
    }
}

// The field that holds the pay of this type of salary; 0 when there is none.
int champDuSalaire(const F_RENSSAL& fiche)
{
    if (fiche.FP_Salaire_.Type == TypeSalaire::Aucun)
        return 0;
    return fiche.FP_Salaire_.Type == TypeSalaire::Horaire ? SalaireHoraire : SalaireMensuel;
}

NatureCode natureDuPoste(int champ)
{
    return champ == CodePoste ? NatureCode::Poste : NatureCode::TypeEmploi;
}

bool withPostMask(FieldCall& call)
{
    definitMasqueDesPostes(call.field.CodeChamp == CodePoste ? GenrePoste::Poste
                                                             : GenrePoste::EmploiType);
    ReformateChamp(call.field);
    return true;
}

bool withTableMask(FieldCall& call)
{
    TABLE_DefinitMasqueCode(champDeTable(call.field.CodeChamp)->type);
    ReformateChamp(call.field);
    return true;
}

// Of the code that has this number, in the form or in a row of the list.
QString libelle(int numero, F_RENSSAL& fiche, FicheHistorique& ligne)
{
    const auto code = [&](int groupe, int champ) {
        if (groupe != Saisie)
            return ResoutChampFichePersonnel(fiche, groupe - ecartDeLaSaisie, champ)->text();
        return champ == CodeNationalite ? codeNationalite(fiche)
                                        : valeurDeLigne(ligne, champ).text();
    };
    if (const ChampDeTable* champ = champDeTable(numero))
        return libelleCode(NatureCode::CodeTable, code(champ->groupe, numero), champ->type);
    if (const int niveau = numero - PremiereUnite; niveau >= 0)
        return libelleCode(NatureCode::UniteOrganisation, code(Affectation, niveau + 1), niveau);
    switch (numero) {
    case CodeModele:
        return titreDuModele(fiche.FP_Salaire_.BulletinModele).value_or("");
    case CodeEtablissement:
        return libelleCode(NatureCode::Etablissement, fiche.FP_Etab_.Code);
    case EtablissementAgglomerant:
        return libelleCode(NatureCode::Etablissement, fiche.FP_Fiscales_.EtabAgglomerant);
    case EtablissementBTP:
        return libelleCode(NatureCode::Etablissement, fiche.FP_InfosBTP_.Etablissement);
    case CodeConvention:
        return libelleCode(NatureCode::ConventionCollective,
                           fiche.FP_Affectation2_Convention.Convention);
    case PaysDuLieuDeTravail:
        return libelleCode(NatureCode::CodeTable, fiche.FP_Etab_.AL_.Pays, TypeTable::Pays);
    case CodePoste:
    case CodeEmploiType:
        return libelleCode(natureDuPoste(numero), code(Affectation, numero));
    case MatriculeSuperieur:
        return nomDuSalarie(fiche.FP_MatriculeSuperieurHie).value_or("");
    default:
        return titreDuCodeDNA(code(Saisie, numero)).value_or("");
    }
}

} // namespace

// --- Values

void EcranHistorique::bindValues()
{
    bindRecord(colonnes_, "ligne");
    bind(Saisie, Designation, designation_);
    bind(Saisie, AvecFormulaire, avecFormulaire_);
    bindGroup(Saisie, [this](int numero) {
        if (numero != CodeNationalite)
            return valeurDeLigne(saisie_, numero);
        return ValueRef(nationalite_ = codeNationalite(fiche_));
    });
    bindGroup(Ligne, [this](int numero) {
        if (numero != SalaireAffiche)
            return valeurDeLigne(ligne_, numero);
        return valeurDeLigne(ligne_, std::max<int>(champDuSalaire(colonnes_), SalaireMensuel));
    });
    bindGroup(SaisiePrevoyance,
              [this](int n) { return HSTPREVOYANCE_ResoutChamp(saisie_.prevoyance, n); });
    bindGroup(LignePrevoyance,
              [this](int n) { return HSTPREVOYANCE_ResoutChamp(ligne_.prevoyance, n); });
    bindTexts(*this, Libelles, [this](int numero) { return libelle(numero, fiche_, saisie_); });
    bindTexts(*this, LibellesDeLigne,
              [this](int numero) { return libelle(numero, colonnes_, ligne_); });
}

ValueRef EcranHistorique::valeurDe(int groupe, int numero)
{
    DescripteurChamp champ;
    champ.CodeFile = groupe;
    champ.CodeChamp = numero;
    return resolve(champ);
}

// --- Rules

void EcranHistorique::champ(const FieldKey& valeur, FieldHandler valide,
                            std::function<bool(FieldCall&)> ouvert)
{
    onField(valeur, [=, this](FieldCall& call) {
        if (call.validating() && !enSaisie_)
            return Answer::No;
        if (call.validating())
            return valide ? valide(call) : enterDates(call);
        // Read-only rather than disabled, which would grey the labels of a row being read.
        call.field.EtatChamp &= ~FieldFlag::Input;
        call.field.EtatChamp |= enSaisie_ ? FieldFlag::Input : 0;
        if (ouvert && !ouvert(call))
            return Answer::Disabled;
        return yesIf(enSaisie_ || call.displaying());
    });
}

// A field that only makes sense with another loses its value with it, and finds it again with it.
void EcranHistorique::champDependant(const FieldKey& valeur, std::function<bool()> condition)
{
    champ(valeur, {}, [=, this](FieldCall& call) {
        const bool ouvert = condition();
        const std::span<Byte> place = call.value.bytes();
        if (enSaisie_ && !ouvert) {
            const std::vector<Byte> avant(place.begin(), place.end());
            call.value.clear();
            if (!std::ranges::equal(avant, place))
                retires_[place.data()] = avant;
        } else if (enSaisie_ && retires_.contains(place.data())) {
            std::ranges::copy(retires_.take(place.data()), place.begin());
        }
        return ouvert;
    });
}

// Any field: the end of a period never comes before its start.
Answer EcranHistorique::enterDates(FieldCall& call)
{
    if (!call.changed())
        return Answer::Yes;
    const std::pair<int, int> champ(call.field.CodeFile, call.field.CodeChamp);
    const auto date = [&] { return DayNumber(call.value.integer()); };
    for (const Periode& periode : periodes) {
        if (champ == std::pair(periode.groupe, periode.debut)) {
            const ValueRef fin = valeurDe(periode.groupe, periode.fin);
            const bool suit = fin.integer() == 0 ? periode.groupe == Conges
                                                 : isBefore(DayNumber(fin.integer()), date());
            if (suit || date() == 0)
                fin.setNumber(date());
        } else if (champ == std::pair(periode.groupe, periode.fin)) {
            const DayNumber debut = DayNumber(valeurDe(periode.groupe, periode.debut).integer());
            if (!dateInOrder(date(), debut))
                return Answer::No;
        }
    }
    if (std::ranges::count(datesAvantLeDepart, champ) != 0 &&
        !dateInOrder(date(), 0, fiche_.FP_Societe_.DateDepart))
        return Answer::No;
    return Answer::YesRedisplay;
}

Answer EcranHistorique::enterDateHistorique(FieldCall& call)
{
    const DayNumber date = DayNumber(call.value.integer());
    const DayNumber embauche = actuelle_.FP_Societe_.DateDEmbauche;
    if (!call.changed() || date == 0 || embauche == 0 || !isBefore(date, embauche))
        return Answer::Yes;
    return yesIf(MAIN_AfficheMessage(Boite::Question, messageAvantEmbauche,
                                     FormateDate(embauche)) == Reponse::Oui);
}

void EcranHistorique::declareChampsCommuns()
{
    champ(Ordinaire);
    champ(saisie_.date, [this](FieldCall& call) { return enterDateHistorique(call); });
    champDependant(fiche_.FP_Conges_.DateFinConges1,
                   [this] { return fiche_.FP_Conges_.DateDebutConges1 != 0; });
    champ(fiche_.FP_Identite_.NomJeuneFille);
    champ(fiche_.FP_Identite_.Civilite);
    champDependant(DetailAccident, [this] { return fiche_.FP_AccidentT_.ok != 0; });
    champDependant(fiche_.FP_Medecine_.Date,
                   [this] { return fiche_.FP_Medecine_.Aptitude != apteAuTravail; });
}

void EcranHistorique::declareCodes()
{
    const auto codeDeTable = [](FieldCall& call) {
        const int type = champDeTable(call.field.CodeChamp)->type;
        if (type == TypeTable::MotifPeriode && call.zoom())
            return hasCode(enterMotifDePeriode(call)) ? Answer::YesRedisplay : Answer::No;
        return controlCode(call, NatureCode::CodeTable, type);
    };
    champ(CodeDeTable, codeDeTable, withTableMask);
    champ(
        nationalite_,
        [=, this](FieldCall& call) {
            const Answer answer = codeDeTable(call);
            if (answer == Answer::YesRedisplay)
                fiche_.FP_.Nation = call.value.text().toInt();
            return answer;
        },
        withTableMask);
    champ(
        fiche_.FP_CodeClassification,
        [this](FieldCall& call) { return enterClassification(call, fiche_); }, withTableMask);

    champ(Etablissement,
          [](FieldCall& call) { return controlCode(call, NatureCode::Etablissement); });
    champ(fiche_.FP_Affectation2_Convention.Convention,
          [](FieldCall& call) { return controlCode(call, NatureCode::ConventionCollective); });
    champ(fiche_.FP_Salaire_.BulletinModele,
          [](FieldCall& call) { return controlCode(call, NatureCode::BulletinModele); });
    champ(fiche_.FP_MatriculeSuperieurHie,
          [](FieldCall& call) { return controlCode(call, NatureCode::Salarie); });
    champ(Unite, [](FieldCall& call) {
        return controlCode(call, NatureCode::UniteOrganisation, call.field.CodeChamp - 1);
    });
    champ(
        Poste,
        [](FieldCall& call) { return controlCode(call, natureDuPoste(call.field.CodeChamp)); },
        withPostMask);
    champ(fiche_.FP_DadsCRC_.DureeNombre,
          [](FieldCall& call) { return yesIf(checkOperande(call)); });
}

void EcranHistorique::declareSalaire()
{
    const auto valide = [this](FieldCall& call) {
        if (!checkOperande(call))
            return Answer::No;
        const Operand& valeur = *call.value.operand();
        if (call.changed() && call.field.CodeChamp == SalaireMensuel && !valeur.isCode() &&
            valeur.value() < actuelle_.FP_Affectation_.SalaireMinima)
            MAIN_AfficheMessage(Boite::Information, MessageStandard::SalaireSousLeMinimum);
        return Answer::Yes;
    };
    champ(ValeurSalaire, valide, [this](FieldCall& call) {
        return call.field.CodeChamp > SalaireHoraire ||
               call.field.CodeChamp == champDuSalaire(fiche_);
    });
}

void EcranHistorique::declarePrevoyance()
{
    F_HST_PREVOYANCE& termes = saisie_.prevoyance;
    bindContractLabels(*this, LibellesPrevoyance, [&termes]() -> TermesAffiches {
        return {termes.ACP_Prevoyance, termes.ACP_Caisse, termes.ACP_NatureDuContrat,
                termes.ACP_Base};
    });
    champ(termes.ACP_Prevoyance, [this, &termes](FieldCall& call) {
        if (!call.changed() && !call.zoom())
            return Answer::Yes;
        const std::optional<F_PREVOYANCE> contrat = saisieContratPrevoyance(call);
        if (contrat && call.changed() && !contrat->CP_Code.isBlank()) {
            retires_.clear();
            termes.ACP_FilerDebutContrat = contrat->CP_DebutContrat;
            termes.ACP_FillerFinContrat = contrat->CP_FinContrat;
            termes.ACP_Reference = contrat->CP_Reference;
            termes.ACP_Caisse = contrat->CP_Caisse;
            termes.ACP_Base = contrat->CP_Base;
            termes.ACP_CodeOption = contrat->CP_CodeOption;
            termes.ACP_CodePopulation = contrat->CP_CodePopulation;
            termes.ACP_Population = contrat->CP_Population;
            termes.ACP_UniteDeGestion = contrat->CP_UniteDeGestion;
            termes.ACP_NatureDuContrat = contrat->CP_NatureDuContrat;
        }
        return contrat ? Answer::YesRedisplay : Answer::No;
    });
    champ(termes.ACP_Caisse,
          [](FieldCall& call) { return saisieCaisse(call) ? Answer::YesRedisplay : Answer::No; });
    champ(termes.ACP_NatureDuContrat, [&termes](FieldCall& call) {
        if (call.changed())
            termes.ACP_Base = basePrevoyanceSelon(int(call.value.integer()));
        return Answer::YesRedisplay;
    });
    const auto base = [&termes](FieldCall& call) {
        return PREVOYANCE_ChampBase(call, termes.ACP_NatureDuContrat);
    };
    champ(termes.ACP_Base, base, [base](FieldCall& call) { return accepts(base(call)); });
    champDependant(SelonNature, [&termes] {
        return termes.ACP_NatureDuContrat != NatureRetraiteSupplementaire;
    });
}

void EcranHistorique::declareMotifs()
{
    champ(Situation, [](FieldCall& call) {
        QString libelle; // worked out again at each display
        return enterCodeDNA(call, libelle, "Liste des codes situations");
    });
}

} // namespace ravo
