// The rules of the employee record's identity and address fields, and of the fields that only make
// sense with another.
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/identifiers.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/employees/late_departure.h"
#include "core/payroll/employees/new_employee.h"
#include "core/platform/switches.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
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

constexpr int dernierNiveau = 15;
constexpr int messageNiveauRefuse = 51;
constexpr int messageSalarieASupprimer = 163;
constexpr Byte civiliteMonsieur = 0;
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

} // namespace

// Merely looking at a record clears nothing, so that it is not taken for changed.
void FicheSalarie::dependant(const FieldKey& champ, std::function<bool()> condition,
                             std::function<void()> efface, FieldHandler valide)
{
    const int regle = nombreDeRegles_++;
    onField(champ, [=, this](FieldCall& call) {
        if (call.validating())
            return valide ? valide(call) : redisplayIfChanged(call);
        return applies(regle, !condition || condition(), efface) ? Answer::Yes : Answer::Disabled;
    });
}

bool FicheSalarie::applies(int regle, bool condition, const std::function<void()>& efface)
{
    if (condition)
        rends(regle);
    else if (efface && edited())
        retire(regle, efface);
    return condition;
}

void FicheSalarie::retire(int regle, const std::function<void()>& efface)
{
    const F_RENSSAL avant = personnel_;
    efface();
    if (personnel_ != avant)
        retires_.insert_or_assign(regle, std::pair(avant, personnel_));
}

void FicheSalarie::rends(int regle)
{
    if (const auto retire = retires_.extract(regle)) {
        const auto& [avant, apres] = retire.mapped();
        personnel_ = withChanges(personnel_, apres, avant);
    }
}

void FicheSalarie::guard(Byte& coche, std::function<void()> efface)
{
    onValidate(coche, [this, regle = nombreDeRegles_++, efface](FieldCall& call) {
        if (call.changed() && call.value.integer() != 0)
            rends(regle);
        else if (call.changed())
            retire(regle, efface);
        return redisplayIfChanged(call);
    });
}

void FicheSalarie::declareIdentite()
{
    F_RENSSAL& p = personnel_;
    dependant(ChampFiche::Redessine, {});

    onValidate(p.FP_Identite_.Prenom, [this](FieldCall& call) {
        if (creating() && call.changed() && !call.value.text().isEmpty())
            personnel_.FP_InfosDADSU_.PrenomUsage = call.value.text();
        return redisplayIfChanged(call);
    });

    // A social security number tells the sex, and when and where its holder was born.
    const auto partieDuNIR = [this](const FieldKey& champ, int position,
                                    std::function<QString(ValueRef)> partie) {
        onValidate(champ, [=, this](FieldCall& call) {
            const QString part = creating() && call.changed() ? partie(call.value) : QString();
            auto& nir = personnel_.FP_Secu_.Numero;
            if (!part.isEmpty())
                nir = nir.text()
                          .leftJustified(position + part.size())
                          .replace(position, part.size(), part);
            return redisplayIfChanged(call);
        });
    };
    partieDuNIR(p.FP_Identite_.Civilite, 0, [](ValueRef civilite) {
        return civilite.integer() == civiliteMonsieur ? "1" : "2";
    });
    partieDuNIR(p.FP_Naissance_.Date, 1, [](ValueRef date) {
        return date.integer() == 0
                   ? QString()
                   : FormateDate(DayNumber(date.integer()), DispositionDate::AAMMJJ).left(4);
    });
    partieDuNIR(p.FP_Naissance_.Departement, 5,
                [](ValueRef code) { return code.text().rightJustified(2, u'0'); });
    partieDuNIR(p.FP_Naissance_.CodeCommune, 7,
                [](ValueRef code) { return code.text().rightJustified(3, u'0'); });

    // His savings plan knows him by it, until another identifier is typed there.
    onValidate(p.FP_Secu_.Numero, [&p](FieldCall& call) {
        if (call.changed() && p.FP_IdentifiantEpargne == p.FP_Secu_.Numero) {
            p.FP_IdentifiantEpargne.clear();
            p.FP_CleIdentifiantEpargne.clear();
        }
        return redisplayIfChanged(call);
    });
    onValidate(p.FP_Secu_.Cle, [&p](FieldCall& call) {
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
    onValidate(p.FP_CleIdentifiantEpargne, [](FieldCall& call) {
        if (!call.value.text().isEmpty())
            call.value.setText(call.value.text().rightJustified(2, u'0'));
        return Answer::Yes;
    });

    const auto peutChangerDeNiveau = [this] {
        return UFILED_FonctionAutorisee(DroitSalarie::Confidentialite,
                                        creating() ? UnDroit : lue_.FP_Identite_.Confidentialite);
    };
    dependant(p.FP_Identite_.Confidentialite, peutChangerDeNiveau, {}, [this](FieldCall& call) {
        const int niveau = int(call.value.integer());
        if (!call.changed() || niveau > dernierNiveau)
            return call.changed() ? atMost(call, dernierNiveau) : Answer::Yes;
        if (niveauAutorise(niveau,
                           creating() ? std::optional<int>() : lue_.FP_Identite_.Confidentialite))
            return Answer::Yes;
        MAIN_AfficheMessage(Boite::Information, messageNiveauRefuse);
        return Answer::No;
    });
}

void FicheSalarie::declareAdresses()
{
    // The town gives its name to an empty post office, which then follows it.
    const auto commune = [this](TAdresseCourte& adresse, bool toujours) {
        onValidate(adresse.Commune, [this, &adresse, toujours](FieldCall& call) {
            auto& bureau = adresse.BureauDistributeur;
            const bool follows =
                bureau.isBlank() ? toujours || creating() : bureau == adresse.Commune;
            if (call.changed() && follows)
                bureau = call.value.text();
            return redisplayIfChanged(call);
        });
    };
    commune(personnel_.FP_Adr_, false);
    commune(personnel_.FP_Adr2_, false);
    commune(personnel_.FP_Secu_.Adr_, false);
    commune(personnel_.FP_Etab_.AL_, true);

    // The first address has a box of its own, the opposite of the stored one.
    bind("premiereAdresse", premiereAdresse_);
    onField(premiereAdresse_, [this](FieldCall& call) {
        if (!call.validating())
            premiereAdresse_ = !personnel_.FP_ChoixAdresse;
        else if (call.changed())
            personnel_.FP_ChoixAdresse = !call.value.integer();
        return Answer::Yes;
    });

    guard(personnel_.FP_Etab_.LieuDifferent, [this] {
        personnel_.FP_Etab_.AL_ = {};
        personnel_.FP_InfosDADSU_.SiretLieuDeTrav.clear();
    });
}

void FicheSalarie::declareDependances()
{
    F_RENSSAL& p = personnel_;
    const auto parti = [&p] { return p.FP_Societe_.DateDepart != 0; };

    dependant(p.FP_Societe_.SalarieASupprimer, parti, {}, [](FieldCall& call) {
        if (call.changed() && call.value.integer() != 0)
            MAIN_AfficheMessage(Boite::Information, messageSalarieASupprimer);
        return Answer::Yes;
    });
    enabledIf(p.FP_AEDTransmise, [this, parti] {
        return parti() && etatComplementairePour(personnel_) != EtatComplementaire::EnCours;
    });
    // Portability implies the complementary payslip, and takes it back.
    const auto apresDepart = [this, parti](Byte& champ, bool portabilite) {
        const int regle = nombreDeRegles_++;
        onField(champ, [=, this](FieldCall& call) {
            if (call.validating()) {
                if (call.changed() && portabilite && call.value.integer() == 0)
                    personnel_.FP_EtatPaieComplementaire = EtatComplementaire::Aucun;
                if (call.changed() && call.value.integer() != 0) {
                    personnel_.FP_EtatPaieComplementaire = etatComplementairePour(personnel_);
                    call.value.setNumber(portabilite ? 1 : personnel_.FP_EtatPaieComplementaire);
                    return Answer::YesRedisplay;
                }
                return redisplayIfChanged(call);
            }
            const bool open = applies(regle, parti(), [&call] { call.value.clear(); });
            const bool locked = !open || (portabilite && lue_.FP_EtatPaieComplementaire != 0);
            return locked ? Answer::Disabled : Answer::Yes;
        });
    };
    apresDepart(p.FP_PortabiliteCouverture, true);
    apresDepart(p.FP_EtatPaieComplementaire, false);

    dependant(
        p.FP_Medecine_.Date, [&p] { return p.FP_Medecine_.Aptitude != apteAuTravail; },
        [&p] { p.FP_Medecine_.Date = 0; });
    auto& accident = p.FP_AccidentT_;
    const auto accidente = [&accident] { return accident.ok != 0; };
    dependant(accident.TauxGravite, accidente, {}, checkPercentage);
    dependant(
        accident.TypeMortel, [&accident] { return accident.ok && accident.Mortel; },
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

    dependant(p.FP_Armee_.Situation, [&p] { return p.FP_Identite_.Civilite == civiliteMonsieur; });
    dependant(
        p.FP_Armee_.DateDebut, [&p] { return serviceNationalEffectue(p); },
        [&p] { p.FP_Armee_.DateDebut = p.FP_Armee_.DateFin = 0; },
        [&p](FieldCall& call) {
            const auto debut = DayNumber(call.value.integer());
            if (debut != 0 && p.FP_Armee_.DateFin != 0 && isBefore(p.FP_Armee_.DateFin, debut))
                p.FP_Armee_.DateFin = debut;
            return redisplayIfChanged(call);
        });

    const auto garde = [this](Byte& coche, ValueRef valeur) {
        enabledIf(FieldKey::value(valeur), [&coche] { return coche != 0; });
        guard(coche, [valeur] { valeur.clear(); });
    };
    garde(p.FP_PGNValidationQualigaz, p.FP_PGNDateObtention);
    garde(p.FP_CodeCaisseDeCongesPayes, p.FP_NoDeCaisseDeCongesPayes);
    enabledIf(p.FP_RefConvPourLesEmpAid, [&p] { return p.FP_DateSignatureConvEmpAid != 0; });
}

void FicheSalarie::declareDeclarations()
{
    F_RENSSAL& p = personnel_;
    dependant(p.FP_Election_.Section, [&p] { return p.FP_Election_.College != collegeNonInscrit; });
    dependant(p.FP_Fiscales_.DeductionSupp_.Opt,
              [&p] { return p.FP_Fiscales_.DeductionSupp_.Taux != 0; });
    dependant(
        p.FP_Fiscales_.EnCharge_.Modalite, [&p] { return p.FP_Fiscales_.EnCharge_.FraisProf != 0; },
        [&p] { p.FP_Fiscales_.EnCharge_.Modalite = 0; });

    // Directors and executives, apprentices and the others, as the contribution returns count them.
    onValidate(p.FP_DAS_.CategProfessionnelle, [&p](FieldCall& call) {
        constexpr std::array<Byte, 4> categoriesDUCS{3, 3, 0, 2};
        if (call.changed() && call.value.integer() < std::ssize(categoriesDUCS))
            p.FP_DUCS_CategorieEffectifs = categoriesDUCS[call.value.integer()];
        return redisplayIfChanged(call);
    });

    onField(p.FP_AutresDADSU_DateChangSit, [this](FieldCall& call) {
        const bool applies = !personnel_.FP_AutresDADSU_.MotifChangSit.isBlank() &&
                             personnel_.FP_InfosDADSUBTP_.Activite == 1;
        if (edited() && (!applies || call.value.integer() == 0))
            call.value.setNumber(applies ? personnel_.FP_Salaire_.DateDeCloture.get() : 0);
        return applies || call.validating() ? Answer::Yes : Answer::Disabled;
    });

    auto& retraite = p.FP_DadsCRC_;
    for (Operand* valeur : {&retraite.DureeMaladie, &retraite.DureeNombre,
                            &retraite.DureeChomagePart, &p.FP_InfosDADSU_.SalaireMoyen})
        onValidate(*valeur, [](FieldCall& call) { return yesIf(checkOperande(call)); });
    onValidate(retraite.DureeU, [](FieldCall& call) {
        constexpr int unitesDeDuree = 750;
        return yesIf(!call.changed() || LibelleCodeC(unitesDeDuree).contains(call.value.text()));
    });

    // The twelve months of the payroll year; those that are past can be corrected.
    constexpr int groupeMois = 203;
    constexpr int tableMois = 193;
    bindTexts(*this, groupeMois, [](int rang) {
        const int mois = (parametresPaie().PP_DebutAnnee + rang - 2) % 12 + 1;
        return LibelleCodeTable(tableMois, mois + 1);
    });
    auto& effectifs = p.FP_Salaire_.Effectifs;
    for (int mois = 0; mois < std::ssize(effectifs); ++mois) {
        onField(effectifs[mois], [mois](FieldCall& call) {
            const F_PAI& paie = parametresPaie();
            const int passes =
                (paie.PP_MoisEnCours - paie.PP_DebutAnnee + 12) % 12 + !paie.PP_Mois_Ouvert;
            return mois < passes || call.validating() ? Answer::Yes : Answer::Disabled;
        });
    }

    // Field 10 × period + column.
    constexpr int groupeIrcantec = 215;
    bindGroup(groupeIrcantec, [&p](int numero) {
        auto& periode = p.FP_ZIRCANTEC_.Per_.at(numero / 10 - 1);
        const std::array<ValueRef, 7> colonnes{
            periode.Debut,     periode.Fin,         periode.Duree,   periode.CTravail,
            periode.CFonction, periode.PlafondSecu, periode.Exercice};
        return colonnes.at(numero % 10 - 1);
    });
    auto& ircantec = p.FP_ZIRCANTEC_;
    for (int periode = 1; periode <= std::ssize(ircantec.Per_); ++periode) {
        onValidate(ircantec.Per_[periode - 1].Debut, [periode, &ircantec](FieldCall& call) {
            Byte& periodes = ircantec.NbPeriodes;
            if (call.changed() && call.value.integer() != 0)
                periodes = Byte(std::max<int>(periodes, periode));
            else if (call.changed() && periode == periodes)
                --periodes;
            return Answer::Yes;
        });
    }
}

void FicheSalarie::declareChampsAffiches()
{
    // Those who host the program for their customers know an employee by his internal number.
    onField(personnel_.SA_No_Salarie, [](FieldCall&) {
        return ParametrePresent(u"/ASP", Qt::CaseInsensitive) ? Answer::Disabled : Answer::Hidden;
    });

    // The number of a field is that of a text VAL, which names a constant.
    constexpr int groupeValeurs = 230;
    constexpr int groupeCumuls = 231;
    const auto codeDe = [](int numero) { return programText(textKey(u"VAL", numero, 3)); };
    bindTexts(*this, groupeValeurs, [this, codeDe](int numero) {
        return formatAmount(valeurDuCode(Operand::ofCode(codeDe(numero))));
    });
    bindTexts(*this, groupeCumuls, [codeDe](int numero) {
        std::optional<F_CST> constante = readConstante(codeDe(numero));
        // A plan may give it under another name.
        if (constante && constante->CT_TypeCst == ConstanteValeur &&
            constante->CT_Constante1.isCode())
            constante = readConstante(constante->CT_Constante1.code().text());
        return constante && constante->CT_TypeCst == ConstanteCumul ? constante->CT_Intitule.text()
                                                                    : QString();
    });
}

} // namespace ravo
