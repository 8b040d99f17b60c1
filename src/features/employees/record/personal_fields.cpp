// The rules of the employee record's identity and address fields, and of the fields that only make
// sense with another.
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/identifiers.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/platform/switches.h"
#include "core/runtime/code_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/employees/record/employee_record.h"
#include "features/employees/record/field_numbers.h"
#include "features/parameters/constants/constant_codes.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/common/field_rules.h"

namespace ravo {
namespace {

constexpr int groupeLibelles = 200;
constexpr int dernierNiveau = 15;
constexpr int messageNiveauRefuse = 51;
constexpr int messageSalarieASupprimer = 163;
constexpr Byte civiliteMonsieur = 0;
constexpr Byte apte = 1;
constexpr Byte collegeNonInscrit = 2;

Answer atMost(FieldCall& call, int maximum)
{
    if (call.value.number() <= maximum)
        return redisplayIfChanged(call);
    MAIN_AfficheMessage(Boite::Information, MessageStandard::NombreTropGrand,
                        QString::number(maximum));
    return Answer::No;
}

// Only the rates, among the fields that share a handler.
Answer checkPercentage(FieldCall& call)
{
    return call.value.isReal() ? atMost(call, 100) : redisplayIfChanged(call);
}

// A social security number tells the sex, and when and where its holder was born.
void completeNIR(ShortString<13>& nir, const FieldCall& call)
{
    enum Champ { Civilite = 2, Naissance = 11, Departement = 12, Commune = 15 };
    const auto place = [&nir](int position, const QString& part) {
        nir = nir.text().leftJustified(position + part.size()).replace(position, part.size(), part);
    };
    switch (call.field.CodeChamp) {
    case Civilite:
        return place(0, call.value.integer() == civiliteMonsieur ? "1" : "2");
    case Naissance:
        if (const auto date = DayNumber(call.value.integer()); date != 0)
            place(1, FormateDate(date, DispositionDate::AAMMJJ).left(4));
        return;
    case Departement:
        return place(5, call.value.text().rightJustified(2, u'0'));
    case Commune:
        return place(7, call.value.text().rightJustified(3, u'0'));
    }
}

Byte etatComplementairePour(const F_RENSSAL& fiche)
{
    const DayNumber debut = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    return isBefore(fiche.FP_Societe_.DateDepart, debut) ? EtatComplementaire::EnCours
                                                         : EtatComplementaire::Demande;
}

} // namespace

// Merely looking at a record clears nothing, so that it is not taken for changed.
void FicheSalarie::dependant(int numero, std::function<bool()> condition,
                             std::function<void()> efface, FieldHandler valide)
{
    onField(numero, [=, this](FieldCall& call) {
        if (call.validating())
            return valide ? valide(call) : redisplayIfChanged(call);
        if (!condition || condition())
            return Answer::Yes;
        if (efface && edited())
            efface();
        return Answer::Disabled;
    });
}

void FicheSalarie::declareIdentite()
{
    F_RENSSAL& p = personnel_;
    dependant(ChampFiche::Garde, {});
    dependant(ChampFiche::Redessine, {});

    dependant(
        ChampFiche::NomDeNaissance, [&p] { return p.FP_Identite_.Civilite == civiliteMadame; },
        [&p] { p.FP_Identite_.NomJeuneFille.clear(); });
    onValidate(ChampFiche::Prenom, [this](FieldCall& call) {
        if (creating() && call.changed() && !call.value.text().isEmpty())
            personnel_.FP_InfosDADSU_.PrenomUsage = call.value.text();
        return redisplayIfChanged(call);
    });
    onValidate(ChampFiche::PartDuNumeroSecu, [this](FieldCall& call) {
        if (creating() && call.changed())
            completeNIR(personnel_.FP_Secu_.Numero, call);
        return redisplayIfChanged(call);
    });

    onValidate(ChampFiche::CleSecu, [&p](FieldCall& call) {
        QString cle = call.value.text();
        const QString nir = p.FP_Secu_.Numero;
        if (!call.changed() && !cle.isEmpty() && PRG_X_VerifieCleNIR(nir, cle))
            return Answer::Yes;
        if (!PRG_X_VerifieCleNIR(nir, cle) && proposeCleSecu(nir, cle))
            call.value.setText(cle);
        if (cle.isEmpty())
            return redisplayIfChanged(call);
        if (p.FP_IdentifiantEpargne.isBlank())
            p.FP_IdentifiantEpargne = nir;
        if (p.FP_CleIdentifiantEpargne.isBlank())
            p.FP_CleIdentifiantEpargne = cle.rightJustified(2, u'0');
        return Answer::YesRedisplay;
    });
    onValidate(ChampFiche::CleEpargne, [](FieldCall& call) {
        if (!call.value.text().isEmpty())
            call.value.setText(call.value.text().rightJustified(2, u'0'));
        return Answer::Yes;
    });

    const auto peutChangerDeNiveau = [this] {
        return UFILED_FonctionAutorisee(DroitSalarie::Confidentialite,
                                        creating() ? UnDroit : lue_.FP_Identite_.Confidentialite);
    };
    dependant(ChampFiche::Confidentialite, peutChangerDeNiveau, {}, [this](FieldCall& call) {
        const int niveau = int(call.value.integer());
        if (!call.changed() || niveau > dernierNiveau)
            return call.changed() ? atMost(call, dernierNiveau) : Answer::Yes;
        if (UFILED_FonctionAutorisee(DroitSalarie::Confidentialite, niveau) &&
            UFILED_FonctionAutorisee(creating() ? DroitSalarie::Creer : DroitSalarie::Modifier,
                                     niveau))
            return Answer::Yes;
        MAIN_AfficheMessage(Boite::Information, messageNiveauRefuse);
        return Answer::No;
    });
}

void FicheSalarie::declareAdresses()
{
    // The town gives its name to an empty post office.
    const auto commune = [this](int fonction, TAdresseCourte& adresse, bool toujours) {
        onValidate(fonction, [this, &adresse, toujours](FieldCall& call) {
            if ((toujours || creating()) && call.changed() && adresse.BureauDistributeur.isBlank())
                adresse.BureauDistributeur = call.value.text();
            return redisplayIfChanged(call);
        });
    };
    commune(ChampFiche::Commune, personnel_.FP_Adr_, false);
    commune(ChampFiche::SecondeCommune, personnel_.FP_Adr2_, false);
    commune(ChampFiche::CommuneSecu, personnel_.FP_Secu_.Adr_, false);
    commune(ChampFiche::CommuneDuLieu, personnel_.FP_Etab_.AL_, true);

    // The first address has a box of its own, the opposite of the stored one.
    constexpr int champPremiereAdresse = 56;
    bind(groupeLibelles, champPremiereAdresse, premiereAdresse_);
    onField(ChampFiche::ChoixAdresse, [this](FieldCall& call) {
        if (!call.validating())
            premiereAdresse_ = !personnel_.FP_ChoixAdresse;
        else if (call.changed() && call.field.CodeFile == groupeLibelles)
            personnel_.FP_ChoixAdresse = !call.value.integer();
        return Answer::Yes;
    });

    onValidate(ChampFiche::AutreLieu, [this](FieldCall& call) {
        if (call.changed()) {
            personnel_.FP_Etab_.AL_ = {};
            personnel_.FP_InfosDADSU_.SiretLieuDeTrav.clear();
        }
        return redisplayIfChanged(call);
    });
}

void FicheSalarie::declareDependances()
{
    F_RENSSAL& p = personnel_;
    const auto parti = [&p] { return p.FP_Societe_.DateDepart != 0; };

    dependant(ChampFiche::ASupprimer, parti, {}, [](FieldCall& call) {
        if (call.changed() && call.value.integer() != 0)
            MAIN_AfficheMessage(Boite::Information, messageSalarieASupprimer);
        return Answer::Yes;
    });
    enabledIf(ChampFiche::AttestationTransmise, [this, parti] {
        return parti() && etatComplementairePour(personnel_) != EtatComplementaire::EnCours;
    });
    // Portability (item 17) and the complementary payslip (item 18), which it implies and takes
    // back.
    onField(ChampFiche::ApresDepart, [this, parti, before = Byte(0)](FieldCall& call) mutable {
        constexpr int champPortabilite = 17;
        const bool portabilite = call.field.CodeChamp == champPortabilite;
        if (call.validating()) {
            if (call.changed() && portabilite && call.value.integer() == 0)
                personnel_.FP_EtatPaieComplementaire = before;
            if (call.changed() && call.value.integer() != 0) {
                before = personnel_.FP_EtatPaieComplementaire;
                personnel_.FP_EtatPaieComplementaire = etatComplementairePour(personnel_);
                call.value.setNumber(portabilite ? 1 : personnel_.FP_EtatPaieComplementaire);
                return Answer::YesRedisplay;
            }
            return redisplayIfChanged(call);
        }
        if (!parti() && edited())
            call.value.clear();
        const bool locked = !parti() || (portabilite && lue_.FP_EtatPaieComplementaire != 0);
        return locked ? Answer::Disabled : Answer::Yes;
    });

    dependant(
        ChampFiche::DateInaptitude, [&p] { return p.FP_Medecine_.Aptitude != apte; },
        [&p] { p.FP_Medecine_.Date = 0; });
    auto& accident = p.FP_AccidentT_;
    const auto accidente = [&accident] { return accident.ok != 0; };
    dependant(ChampFiche::TauxAccident, accidente, {}, checkPercentage);
    dependant(
        ChampFiche::AccidentMortel, [&accident] { return accident.ok && accident.Mortel; },
        [&accident] { accident.TypeMortel = 0; });
    dependant(ChampFiche::DetailAccident, accidente, [&accident] { accident = {}; });
    dependant(
        ChampFiche::DetailHandicap, [&p] { return p.FP_Handicape_.Travailleur != 0; },
        [&p] {
            p.FP_Handicape_ = {};
            p.FP_COTOREP_DateFin = 0;
            p.FP_COTOREP_Categorie.clear();
        },
        checkPercentage);

    dependant(ChampFiche::SituationMilitaire,
              [&p] { return p.FP_Identite_.Civilite == civiliteMonsieur; });
    dependant(
        ChampFiche::DebutService, [&p] { return serviceNationalEffectue(p); },
        [&p] { p.FP_Armee_.DateDebut = p.FP_Armee_.DateFin = 0; },
        [&p](FieldCall& call) {
            const auto debut = DayNumber(call.value.integer());
            if (debut != 0 && p.FP_Armee_.DateFin != 0 && isBefore(p.FP_Armee_.DateFin, debut))
                p.FP_Armee_.DateFin = debut;
            return redisplayIfChanged(call);
        });

    // A box that, when it changes, clears the field that it guards.
    const auto garde = [this](int fonction, int fonctionGardee, const Byte& coche,
                              ValueRef valeur) {
        enabledIf(fonctionGardee, [&coche] { return coche != 0; });
        onValidate(fonction, [valeur](FieldCall& call) {
            if (call.changed())
                valeur.clear();
            return redisplayIfChanged(call);
        });
    };
    garde(ChampFiche::QualificationGaz, ChampFiche::DateQualificationGaz,
          p.FP_PGNValidationQualigaz, p.FP_PGNDateObtention);
    garde(ChampFiche::CaisseConges, ChampFiche::NumeroCaisseConges, p.FP_CodeCaisseDeCongesPayes,
          p.FP_NoDeCaisseDeCongesPayes);
    onField(ChampFiche::EmploiAide, [&p](FieldCall& call) {
        if (call.validating())
            return redisplayIfChanged(call);
        const bool locked = call.value.isText() && p.FP_DateSignatureConvEmpAid == 0;
        return locked ? Answer::Disabled : Answer::Yes;
    });
}

void FicheSalarie::declareDeclarations()
{
    F_RENSSAL& p = personnel_;
    dependant(ChampFiche::RegimeUnique, {});
    dependant(ChampFiche::SectionElection,
              [&p] { return p.FP_Election_.College != collegeNonInscrit; });
    dependant(ChampFiche::OptionDeduction,
              [&p] { return p.FP_Fiscales_.DeductionSupp_.Taux != 0; });
    dependant(
        ChampFiche::ModaliteFrais, [&p] { return p.FP_Fiscales_.EnCharge_.FraisProf != 0; },
        [&p] { p.FP_Fiscales_.EnCharge_.Modalite = 0; });

    // Directors and executives, apprentices and the others, as the contribution returns count them.
    onValidate(ChampFiche::CategorieProfessionnelle, [&p](FieldCall& call) {
        constexpr std::array<Byte, 4> categoriesDUCS{3, 3, 0, 2};
        if (call.changed() && call.value.integer() < std::ssize(categoriesDUCS))
            p.FP_DUCS_CategorieEffectifs = categoriesDUCS[call.value.integer()];
        return redisplayIfChanged(call);
    });

    onField(ChampFiche::DateChangement, [this](FieldCall& call) {
        const bool applies = !personnel_.FP_AutresDADSU_.MotifChangSit.isBlank() &&
                             personnel_.FP_InfosDADSUBTP_.Activite == 1;
        if (edited() && (!applies || call.value.integer() == 0))
            call.value.setNumber(applies ? personnel_.FP_Salaire_.DateDeCloture.get() : 0);
        return applies || call.validating() ? Answer::Yes : Answer::Disabled;
    });

    for (const int fonction : {ChampFiche::DureeMaladie, ChampFiche::DureeTravail,
                               ChampFiche::DureeChomage, ChampFiche::SalaireMoyen})
        onValidate(fonction, [](FieldCall& call) { return yesIf(controleOperande(call)); });
    onValidate(ChampFiche::UniteDeDuree, [](FieldCall& call) {
        constexpr int unitesDeDuree = 750;
        return yesIf(!call.changed() || LibelleCodeC(unitesDeDuree).contains(call.value.text()));
    });

    // The twelve months of the payroll year; those that are past can be corrected.
    constexpr int groupeMois = 203;
    constexpr int tableMois = 193;
    constexpr int premierChampEffectif = 51;
    bindTexts(*this, groupeMois, [](int rang) {
        const int mois = (parametresPaie().PP_DebutAnnee + rang - 2) % 12 + 1;
        return LibelleCodeTable(tableMois, mois + 1);
    });
    onField(ChampFiche::MoisEffectif, [](FieldCall& call) {
        const F_PAI& paie = parametresPaie();
        const int passes =
            (paie.PP_MoisEnCours - paie.PP_DebutAnnee + 12) % 12 + !paie.PP_Mois_Ouvert;
        const bool past = call.field.CodeChamp - premierChampEffectif < passes;
        return past || call.validating() ? Answer::Yes : Answer::Disabled;
    });

    // Field 10 × period + column.
    constexpr int groupeIrcantec = 215;
    bindGroup(groupeIrcantec, [&p](int numero) {
        auto& periode = p.FP_ZIRCANTEC_.Per_.at(numero / 10 - 1);
        const std::array<ValueRef, 7> colonnes{
            periode.Debut,     periode.Fin,         periode.Duree,   periode.CTravail,
            periode.CFonction, periode.PlafondSecu, periode.Exercice};
        return colonnes.at(numero % 10 - 1);
    });
    onValidate(ChampFiche::DebutIrcantec, [&p](FieldCall& call) {
        Byte& periodes = p.FP_ZIRCANTEC_.NbPeriodes;
        const int periode = call.field.CodeChamp / 10;
        if (call.changed() && call.value.integer() != 0)
            periodes = Byte(std::max<int>(periodes, periode));
        else if (call.changed() && periode == periodes)
            --periodes;
        return Answer::Yes;
    });
}

void FicheSalarie::declareChampsAffiches()
{
    // Those who host the program for their customers know an employee by his internal number.
    onField(ChampFiche::NumeroInterne, [](FieldCall&) {
        return ParametrePresent(u"/ASP") ? Answer::Disabled : Answer::Hidden;
    });

    // The number of a field is that of a text VAL, which names a constant.
    constexpr int groupeValeurs = 230;
    constexpr int groupeCumuls = 231;
    const auto codeDe = [](int numero) { return programText(textKey(u"VAL", numero, 3)); };
    bindTexts(*this, groupeValeurs, codeDe);
    bindTexts(*this, groupeCumuls, [codeDe](int numero) {
        std::optional<F_CST> constante = litConstante(codeDe(numero));
        // A plan may give it under another name.
        if (constante && constante->CT_TypeCst == ConstanteValeur &&
            constante->CT_Constante1.isCode())
            constante = litConstante(constante->CT_Constante1.code().text());
        return constante && constante->CT_TypeCst == ConstanteCumul ? constante->CT_Code.text()
                                                                    : QString();
    });
    for (const int fonction : {ChampFiche::CodeDeCumul, ChampFiche::CodeDeValeur})
        onField(fonction, [](FieldCall&) { return Answer::Disabled; });
}

} // namespace ravo
