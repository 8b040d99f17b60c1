// The salary, bank and payroll-item pages of the employee record.
#include "datamodel/lines/cumuls.h"
#include "datamodel/lines/payslip_lines.h"
#include "datamodel/records/F_BMOD.h"
#include "datamodel/records/F_CPX.h"
#include "datamodel/records/F_RIB.h"
#include "datamodel/tables/code_masks.h"
#include "datamodel/tables/table_types.h"
#include "forms/lists/list_descriptor.h"
#include "payroll/calculation/payslip_line.h"
#include "payroll/constants/cumul_numbers.h"
#include "payroll/constants/payroll_data.h"
#include "runtime/interaction.h"
#include "runtime/texts.h"
#include "screens/company/establishments/banks.h"
#include "screens/employees/record/employee_record.h"
#include "screens/payroll-parameters/constants/constant_codes.h"
#include "session/choosers.h"
#include "ui/windows/screen_services.h"

namespace ravo {
namespace {

constexpr int typeConstanteCumul = 6;
constexpr int messageSousLeMinimum = 128;
constexpr int messageReporterHoraire = 395;
constexpr int messagePeriodesPayees = 912;
constexpr int groupePremierCompte = 228;
constexpr Byte deuxComptes = 2;

bool sameValue(const Operand& one, const Operand& other)
{
    return one.isCode() == other.isCode() &&
           (one.isCode() ? one.code() == other.code() : one.value() == other.value());
}

bool isZero(const Operand& operand)
{
    return !operand.isCode() && operand.value() == 0;
}

// The employee's active payslip lines and his base values, as two grids.
class PageRubriques {
public:
    PageRubriques(FicheSalarie& fiche, const F_RENSSAL& personnel, bool& modifiee)
        : fiche_(fiche), personnel_(personnel), modifiee_(modifiee)
    {
    }

    // The lists count their rows when they are asked for the current one.
    RowAnswer ligneRubrique(RowRequest request)
    {
        if (request == RowRequest::Current)
            litRubriques();
        if (request != RowRequest::Load || LigneCouranteMemoire > std::ssize(rubriques_))
            return RowAnswer::Accept;
        rubrique_ = *rubriques_[LigneCouranteMemoire - 1];
        for (std::size_t element = 0; element < elements_.size(); ++element)
            elements_[element] = valeurRetenue(Element(element));
        return RowAnswer::Accept;
    }

    RowAnswer ligneCumul(RowRequest request)
    {
        if (request == RowRequest::Current)
            litCumuls();
        if (request != RowRequest::Load || LigneCouranteMemoire > std::ssize(constantes_))
            return RowAnswer::Accept;
        constante_ = *constantes_[LigneCouranteMemoire - 1];
        code_ = constante_.CT_Code.text();
        const F_CUMSAL* cumul =
            CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(fiche_), constante_.CT_Operande1);
        cumul_ = cumul ? *cumul : F_CUMSAL();
        return RowAnswer::Accept;
    }

    Answer element(FieldCall& call, Element element)
    {
        const LigneBulletin ligne(Get_PBulletinSalarie(fiche_), rubrique_);
        const bool used = ligne && ligne.has(element) && formulaUses(rubrique_.RU_Formule, element);
        if (!call.validating()) {
            if (!used)
                return call.entering() ? Answer::No : Answer::Hidden;
            const bool own = ligne.operande(element).isEntered();
            const bool amount =
                element == Element::MontantSalarial || element == Element::MontantPatronal;
            if (call.entering())
                return Answer::Yes;
            if (amount && !own && rubrique_.RU_Formule != FormuleMontant)
                return Answer::No; // it is calculated
            return own ? Answer::Highlighted : Answer::Yes;
        }
        if (!used || !controleOperande(call))
            return Answer::No;
        if (!call.changed())
            return Answer::Yes;
        Operand& operande = ligne.operande(element);
        const Byte flags = operande.flags | Operand::Entered;
        operande = *call.value.operand();
        operande.flags = flags;
        modifiee_ = true;
        return ligne.store() ? Answer::YesRedisplay : Answer::No;
    }

    Answer valeurDeBase(FieldCall& call)
    {
        if (!controleOperande(call))
            return Answer::No;
        if (!call.changed())
            return Answer::Yes;
        Class_CumulSalarie& cumuls = Get_PCumulSalarie(fiche_);
        F_CUMSAL* cumul = CSAL_X_Free_Cum_sal(cumuls, constante_.CT_Operande1);
        if (!cumul)
            return Answer::No;
        cumul->VB_.ElementCum = *call.value.operand();
        modifiee_ = true;
        return yesIf(CSAL_X_Ecr_Cum_Sal(cumuls, *cumul));
    }

    void bindColumns()
    {
        enum Groupe { Elements = 213, Rubrique = 214, ValeurDeBase = 217 };
        fiche_.bindGroup(Elements, [this](int element) { return ValueRef(elements_.at(element)); });
        fiche_.bind(Rubrique, 1, rubrique_.RU_Rubrique);
        fiche_.bind(Rubrique, 2, rubrique_.RU_Intitule);
        fiche_.bind(ValeurDeBase, 1, code_);
        fiche_.bind(ValeurDeBase, 2, constante_.CT_Intitule);
        fiche_.bind(ValeurDeBase, 3, cumul_.VB_.ElementCum);
        fiche_.bind(ValeurDeBase, 4, cumul_.VB_.ValeurCum_.Mois);
        fiche_.bind(ValeurDeBase, 5, cumul_.VB_.ValeurCum_.Annee);
    }

    static constexpr int listeRubriques = 21;
    static constexpr int listeCumuls = 22;
    static constexpr int nombreElements = 6;

private:
    void litRubriques()
    {
        rubriques_.clear();
        for (const F_RUB* rubrique : donnees_.rubriquesActives()) {
            if (LigneBulletin(Get_PBulletinSalarie(fiche_), *rubrique).estActive())
                rubriques_.push_back(rubrique);
        }
        SAISVARS_FixeNbLignesListe(listeRubriques, int(rubriques_.size()));
    }

    // Those that have a default are meant to be entered; the pay and the hours have their own page.
    void litCumuls()
    {
        constantes_.clear();
        for (const auto& [numero, constante] : donnees_.constantesDesCumuls()) {
            if (constante.CT_Constante1.isEntered() && !ValeursDuContrat().operande(numero) &&
                &cumulTable(numero) == &F_CUMSAL::table())
                constantes_.push_back(&constante);
        }
        SAISVARS_FixeNbLignesListe(listeCumuls, int(constantes_.size()));
    }

    // His own value, else his model's, else the item's.
    Operand valeurRetenue(Element element)
    {
        const LigneBulletin ligne(Get_PBulletinSalarie(fiche_), rubrique_);
        if (!ligne || !ligne.has(element))
            return {};
        if (ligne.operande(element).isEntered())
            return ligne.operande(element);
        const auto* modele = donnees_.modele(personnel_.FP_Salaire_.BulletinModele);
        const Operand* duModele =
            modele ? operandeDeModele(modele->lignes, rubrique_, element) : nullptr;
        return duModele && duModele->isEntered() ? *duModele
                                                 : operandeDeRubrique(rubrique_, element);
    }

    FicheSalarie& fiche_;
    const F_RENSSAL& personnel_;
    bool& modifiee_;
    DonneesDePaie donnees_;
    std::vector<const F_RUB*> rubriques_;
    std::vector<const F_CST*> constantes_;

    // The rows being shown.
    F_RUB rubrique_;
    std::array<Operand, nombreElements> elements_;
    F_CST constante_;
    QString code_;
    F_CUMSAL cumul_;
};

} // namespace

bool controleOperande(FieldCall& call)
{
    return (!call.zoom() && !call.changed()) || accepts(CST_ControleCodeConstante(call));
}

// --- Salary

void FicheSalarie::declareSalaire()
{
    enum Groupe { Codes = 201, Valeurs = 202 };
    enum Fonction { Modele = 53, Compte = 81, Salaire = 151, Horaire = 155, Periodes = 203 };
    constexpr int champBrutConges = 99;
    constexpr int premierTexteDeCumul = 1000;

    // The number of a field is that of its cumul.
    bind(Valeurs, champBrutConges, valeurs_.brutConges);
    bindGroup(Valeurs, [this](int cumul) {
        Operand* operande = valeurs_.operande(cumul);
        return operande ? ValueRef(*operande) : ValueRef();
    });
    for (const int fonction : {Salaire, Horaire, Periodes})
        onField(fonction, [this](FieldCall& call) { return saisitValeur(call); });

    const File<F_BMOD> modeles = files().add<F_BMOD>();
    libelle(Modele, [this, modeles] {
        PrepareCleBulletinModele(modeles, personnel_.FP_Salaire_.BulletinModele);
        return found(SCHERCHER(modeles, 1)) ? modeles->BM_Intitule.text() : QString();
    });
    onValidate(Modele, [this, modeles](FieldCall& call) {
        const auto existe = [&] {
            PrepareCleBulletinModele(modeles, int(call.value.integer()));
            return found(SCHERCHER(modeles, 1));
        };
        return saisitCodeSansListe(call, NatureCode::BulletinModele, 0, existe, [&] {
            if (!creating())
                return;
            personnel_.FP_Salaire_.Type = modeles->BM_Type;
            valeurs_.salaire.HoraireBase = valeurs_.horaireReference = modeles->BM_HoraireStandard;
        });
    });

    const auto intitule = [this](const QString& compte) {
        const File<F_CPX> comptes = files().add<F_CPX>();
        PrepareCleCompte(comptes, compte);
        return found(SCHERCHER(comptes, 1)) ? std::optional(comptes->CX_Intitule.text())
                                            : std::nullopt;
    };
    libelle(Compte,
            [=, this] { return intitule(personnel_.FP_Salaire_.CompteAuxiliaire).value_or(""); });
    onValidate(Compte, [=, this](FieldCall& call) {
        return saisitCodeSansListe(call, NatureCode::CompteAuxiliaire, 0,
                                   [&] { return intitule(call.value.text()).has_value(); });
    });

    // What a formula calls each value.
    bindGroup(Codes, [this](int cumul) {
        const File<F_CST> constantes = files().add<F_CST>();
        BSEL_D_PoseCleTypeNumero(constantes, typeConstanteCumul, cumul);
        const bool known = found(SCHERCHER(constantes, 2));
        return ValueRef(textes_[premierTexteDeCumul + cumul] =
                            known ? constantes->CT_Code.text() : QString());
    });
}

Answer FicheSalarie::saisitValeur(FieldCall& call)
{
    const int cumul = call.field.CodeChamp;
    if (!call.validating()) {
        const bool isPay = cumul == Cumul::SalaireMensuel || cumul == Cumul::SalaireHoraire;
        return isPay && cumul != cumulDuSalaire(personnel_.FP_Salaire_.Type) ? Answer::Disabled
                                                                             : Answer::Yes;
    }
    if (!controleOperande(call))
        return Answer::No;

    Operand& valeur = *call.value.operand();
    const Operand precedente = *valeurs_.operande(cumul);
    const Operand& lue = *valeursLues_.operande(cumul);
    // Typing the same value again is no raise.
    if (sameValue(valeur, precedente) || sameValue(valeur, lue))
        valeur = sameValue(valeur, precedente) ? precedente : lue;
    if (sameValue(valeur, precedente))
        return Answer::Yes;

    if (cumul == Cumul::PeriodesPayees && !valeur.isCode() && valeur.value() > 1) {
        MAIN_AfficheMessage(Boite::Information, messagePeriodesPayees);
        return Answer::No;
    }
    if (cumul == Cumul::SalaireMensuel) {
        personnel_.FP_InfosDADSU_.SalaireMoyen = valeur;
        const double minimum = personnel_.FP_Affectation_.SalaireMinima;
        if (!valeur.isCode() && minimum > 0 && valeur.value() < minimum)
            MAIN_AfficheMessage(Boite::Information, messageSousLeMinimum);
    }
    if (cumul == Cumul::HoraireContrat &&
        (isZero(valeurs_.horaireReference) ||
         MAIN_AfficheMessage(Boite::Question, messageReporterHoraire) == Reponse::Oui))
        valeurs_.horaireReference = valeur;
    return Answer::YesRedisplay;
}

// --- Banks

void FicheSalarie::declareBanques()
{
    enum Fonction {
        Format = 86,
        ZoneRIB = 87,
        CleRIB = 88,
        Titulaire = 201,
        Pays = 252,
        IBAN = 253,
        BIC = 254
    };
    for (int rang = 0; rang < std::ssize(comptes_); ++rang) {
        bindGroup(groupePremierCompte + rang,
                  [this, rang](int zone) { return comptes_[rang].DonneZone(zone); });
        libelle(Pays + rang, [this, rang] {
            return libelleDeTable(TypeTable::Pays, personnel_.FP_Banque_.Sal_[rang].CodePays);
        });
    }
    const auto onAccount = [this](int fonction,
                                  std::function<Answer(FieldCall&, TIBANClass&)> handler) {
        onField(fonction, [this, handler](FieldCall& call) {
            return handler(call, comptes_.at(call.field.CodeFile - groupePremierCompte));
        });
    };

    onAccount(Format, [](FieldCall& call, TIBANClass& compte) {
        if (!call.validating() || !call.changed())
            return Answer::Yes;
        compte.RecomposeIBAN(call.value.integer() != 0);
        compte.FixeFormatIBAN(call.value.integer() != 0);
        compte.DecomposeIBAN();
        return Answer::YesRedisplay;
    });
    onAccount(ZoneRIB, [](FieldCall& call, TIBANClass& compte) {
        return compte.DonneFormatIBAN() && !call.validating() ? Answer::Disabled
                                                              : compte.ControleZoneIBAN(call);
    });
    onAccount(CleRIB, [](FieldCall& call, TIBANClass& compte) {
        return compte.DonneFormatIBAN() && !call.validating() ? Answer::Disabled
                                                              : compte.GereChampRIB(call);
    });
    const auto aControler = std::make_shared<const TIBANClass*>();
    onAccount(IBAN, [aControler](FieldCall& call, TIBANClass& compte) {
        if (!call.validating())
            return compte.DonneFormatIBAN() ? Answer::Yes : Answer::Disabled;
        if (!call.changed())
            return Answer::Yes;
        compte.FixeIBANTexte(call.value.text().toUpper());
        compte.DecomposeIBAN();
        call.value.setText(compte.DonneIBANFormate());
        *aControler = compte.DonneIBAN().isEmpty() ? nullptr : &compte;
        return Answer::YesRedisplay;
    });
    // Passing through the field checks it once for each IBAN that was typed.
    onAccount(BIC, [aControler](FieldCall& call, TIBANClass& compte) {
        if (!call.validating() || !(call.changed() || *aControler == &compte))
            return Answer::Yes;
        if (!ControleCoherenceIBAN(compte, call.value.text()))
            return Answer::No;
        *aControler = nullptr;
        return Answer::Yes;
    });
    onAccount(Pays, [this](FieldCall& call, TIBANClass& compte) {
        if (!call.validating()) {
            TABLE_DefinitMasqueCode(TypeTable::Pays);
            ReformateChamp(call.field);
            return Answer::Yes;
        }
        const Answer answer = saisitCode(call, NatureCode::CodeTable, TypeTable::Pays);
        if (answer == Answer::YesRedisplay) {
            call.field.donnee.setText(call.value.text());
            compte.ChargeCodePays(*this);
            compte.DecomposeIBAN();
        }
        return answer;
    });
    onField(Titulaire, {.display = [this](FieldCall&) {
                SAL_G_CompleteLibelleCompte();
                return Answer::Yes;
            }});

    // The share that goes to one of two accounts.
    const auto partage = [this] { return personnel_.FP_Banque._SalChoixPaiement == deuxComptes; };
    enabledIf(169, partage);
    enabledIf(170, partage);
    dependant(604, partage, {}, [](FieldCall& call) { return yesIf(controleOperande(call)); });
    onValidate(172, [this](FieldCall& call) {
        if (call.changed() && call.value.integer() != deuxComptes) {
            personnel_.FP_PaiementBanque = {};
            personnel_.FP_PaiementBanqueEnTaux = 0;
        }
        return Answer::YesRedisplay;
    });

    const auto banquePayeuse = [this](int fonction, const Byte& numero) {
        onValidate(fonction, [this](FieldCall& call) {
            if (!call.zoom())
                return call.changed() ? Answer::YesRedisplay : Answer::Yes;
            const auto banque =
                BANQUE_L_ChoisitBanque(personnel_.FP_Etab_.Code, int(call.value.integer()));
            return banque && call.value.setNumber(banque->RI_Numero) ? Answer::YesRedisplay
                                                                     : Answer::No;
        });
        libelle(fonction, [this, &numero] {
            const File<F_RIB> banques = files().add<F_RIB>();
            PrepareCleRib(banques, 0, personnel_.FP_Etab_.Code, numero);
            if (!found(SCHERCHER(banques, 1)))
                return programText(u"SALBNQ");
            return (banques->RI_NomBanque.text() + ' ' + banques->RI_CFONB_.NumeroCompte.text())
                .trimmed();
        });
    };
    banquePayeuse(82, personnel_.FP_Banque._Etablissement_1);
    banquePayeuse(83, personnel_.FP_Banque._Choix_Etab_2);
}

// --- Payroll items

void FicheSalarie::declareRubriques()
{
    constexpr int fonctionPremierElement = 901;
    constexpr int fonctionValeurDeBase = 950;
    const auto page = std::make_shared<PageRubriques>(*this, personnel_, lignesModifiees_);
    page->bindColumns();
    for (int element = 0; element < PageRubriques::nombreElements; ++element) {
        onField(fonctionPremierElement + element,
                [page, element](FieldCall& call) { return page->element(call, Element(element)); });
    }
    onValidate(fonctionValeurDeBase, [page](FieldCall& call) { return page->valeurDeBase(call); });

    const HandlerScope scope(handlers());
    SAISVARS_DeclareListe(
        {.numero = PageRubriques::listeRubriques,
         .nbLignes = 0,
         .procLigne = [page](RowRequest request) { return page->ligneRubrique(request); }});
    SAISVARS_DeclareListe(
        {.numero = PageRubriques::listeCumuls,
         .nbLignes = 0,
         .procLigne = [page](RowRequest request) { return page->ligneCumul(request); }});
}

} // namespace ravo
