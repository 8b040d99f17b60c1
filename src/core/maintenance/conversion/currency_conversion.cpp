#include "core/maintenance/conversion/currency_conversion.h"

#include "core/database/company/bases.h"
#include "core/database/company/whole_copy.h"
#include "core/database/engine/engine_database.h"
#include "core/database/engine_errors.h"
#include "core/database/own-format/own_files.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/company/company_labels.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/records/F_AMORTIS.h"
#include "core/datamodel/records/F_BIL.h"
#include "core/datamodel/records/F_BILCUM.h"
#include "core/datamodel/records/F_BILSAL.h"
#include "core/datamodel/records/F_CRC.h"
#include "core/datamodel/records/F_CRC2.h"
#include "core/datamodel/records/F_CSTBMOD.h"
#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/records/F_DAS2.h"
#include "core/datamodel/records/F_DASHONO.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/records/F_FORMNATURESCOUTS.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_HONO.h"
#include "core/datamodel/records/F_HST_AFFECTATION.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/datamodel/records/F_HVAN.h"
#include "core/datamodel/records/F_IRCA.h"
#include "core/datamodel/records/F_IRCA2.h"
#include "core/datamodel/records/F_MUL.h"
#include "core/datamodel/records/F_PARCAL.h"
#include "core/datamodel/records/F_PARFOR_GHR_CCTRL.h"
#include "core/datamodel/records/F_PARFOR_GHR_TST.h"
#include "core/datamodel/records/F_PARFOR_PER.h"
#include "core/datamodel/records/F_PARTICNATURESCOUTS.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_REPONSE.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/datamodel/records/F_STAGENATURESCOUTS.h"
#include "core/datamodel/records/F_TABGRH.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/forms/decimals.h"
#include "core/maintenance/company/company_lists.h"
#include "core/payroll/calculation/item_elements.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/calculation/payslip_line.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/predefined_codes.h"
#include "core/payroll/entry/question_kinds.h"
#include "core/payroll/payslips/cumul_check.h"
#include "core/payroll/periods/period_totals.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/file_names.h"
#include "core/runtime/files.h"
#include "core/runtime/program.h"
#include "core/runtime/texts.h"
#include "core/runtime/trace.h"
#include "core/session/run_mode.h"

#include <QFileInfo>

#include <cmath>

namespace ravo {
namespace {

using enum Element;

constexpr int toutOperande = -1;
constexpr double tauxDuFranc = 6.55957;
constexpr int sansDecimale = 0, deuxDecimales = 2, decimalesDuTaux = 5;

// Thrown by a pass: the transaction is then left without a commit.
struct Arret {
    ResultatConversion resultat;
};

int genreDe(Element element)
{
    using namespace GenreDecimales;
    switch (element) {
    case Nombre:
        return Nombres;
    case Base:
        return Bases;
    case TauxSalarial:
    case TauxPatronal:
        return Taux;
    case MontantSalarial:
    case MontantPatronal:
        return Montants;
    default:
        return Constantes;
    }
}

bool estMonetaire(const Operand& operande)
{
    return operande.flags & OperandeMonetaire;
}

// A file of older versions, beside the company. It is converted in a copy, which takes its place
// once the company is converted.
QString ancienneDAS2()
{
    return DonneRepertoireSociete() + PrefixeProgramme() + "DAS2.SOC";
}
const QString enCours = ".conversion";

class Conversion {
public:
    Conversion(const MonnaiesDeConversion& monnaies,
               const std::function<bool(const AvancementConversion&)>& avancement)
        : monnaies_(monnaies), avancement_(avancement)
    {
        chargeIndicateurs();
    }

    void B_EURO_ConvertitBase()
    {
        convertitParametrage();
        convertitFichiers();
        convertitSalaries();
        convertitBulletins();
        convertitDeclarations();
    }

private:
    // Each is a step of the screen.
    void convertitParametrage();
    void convertitFichiers();
    void convertitSalaries();
    void convertitBulletins();
    void convertitDeclarations();
    void convertitAncienneDAS2() const;

    // --- One amount: true when it has changed

    bool convertit(Real& montant, int genre) const
    {
        const double before = montant;
        montant = monnaies_.converti(before, genre);
        return montant != before;
    }

    bool convertit(Real4& montant, int genre) const
    {
        Real wide = montant.get();
        const bool converted = convertit(wide, genre);
        if (converted)
            montant = float(wide);
        return converted;
    }

    bool convertit(Operand& operande, int genre) const
    {
        Real value = operande.isCode() ? 0 : operande.value();
        const bool converted = convertit(value, genre);
        if (converted)
            operande.setValue(value);
        return converted;
    }

    // An amount that somebody typed in a text field, with a comma or a point.
    template <std::size_t N>
    bool convertit(ShortString<N>& champ, int genre) const
    {
        const QString before = champ.text();
        const bool comma = before.contains(u',');
        bool isNumber = false;
        Real value = QString(before).replace(u',', u'.').toDouble(&isNumber);
        if (!isNumber || !std::isfinite(value) || !convertit(value, genre))
            return false;
        QString text = QString::number(value, 'f', SAISVARS_NbDecimales(genre));
        if (text.section(u'.', 0, 0).size() > int(N))
            throw Arret{{ResultatConversion::TexteTropLong, nomDuSalarie()}};
        text.truncate(N);
        if (text.endsWith(u'.'))
            text.chop(1);
        champ = comma ? text.replace(u'.', u',') : text;
        return true;
    }

    template <typename T, std::size_t N>
    bool convertit(std::array<T, N>& champs, int genre) const
    {
        bool converted = false;
        for (T& champ : champs)
            converted |= convertit(champ, genre);
        return converted;
    }

    template <typename... Champs>
    bool montants(int genre, Champs&... champs) const
    {
        return (int(convertit(champs, genre)) | ...);
    }

    // --- Passes

    // Walks a file. `change` answers whether the record is to be written.
    template <DictionaryRecord R, typename Change>
    void passe(const Change& change)
    {
        commencePasse(0);
        parcourt<R>(change);
    }

    // The same for a file that goes with that of the pass.
    template <DictionaryRecord R, typename Change>
    void parcourt(const Change& change)
    {
        const File<R> file = openFile<R>();
        const Arret failure{{ResultatConversion::Echec, QString::fromUtf8(R::table().title)}};
        if (!file)
            throw failure;
        etat_.total += SFINFO(file).used;
        for (R& record : records(file, 1)) {
            if constexpr (requires { record.SA_Matricule; })
                matricule_ = record.SA_Matricule;
            if (change(record) && !written(SMODIFIER(file)))
                throw failure;
            avance();
        }
    }

    void commencePasse(int total)
    {
        ++etat_.passe;
        etat_.faits = 0;
        etat_.total = total;
        montre();
    }

    void avance()
    {
        ++etat_.faits;
        montre();
    }

    void montre() const
    {
        if (avancement_ && !avancement_(etat_))
            throw Arret{{ResultatConversion::Interrompue}};
    }

    void finEtape() { ++etat_.etapes; }

    // --- What is money

    void chargeIndicateurs();
    // Whether a flagged constant reads that field of the employee's record.
    bool designe(int code, int operande = toutOperande) const
    {
        return champsMonetaires_.contains({code, operande});
    }
    template <typename Champ>
    bool champ(int code, Champ& valeur, int genre = GenreDecimales::Constantes) const
    {
        return designe(code) && convertit(valeur, genre);
    }
    bool cumulMonetaire(int numero)
    {
        const F_CST* definition = donnees_.constanteDuCumul(numero);
        return definition && estMonetaire(definition->CT_Constante1);
    }
    bool elementMonetaire(int rubrique, Element element)
    {
        const F_RUB* fiche = donnees_.rubrique(rubrique);
        return fiche && estMonetaire(operandeDeRubrique(*fiche, element));
    }
    bool natureMonetaire(const ShortString<4>& code)
    {
        const F_GHR* nature = donnees_.nature(code);
        return nature && estMonetaire(nature->NE_NombreDefaut);
    }

    // --- Records of several files

    void convertitDefauts(const CodeConstante& cumul);
    template <typename R>
    bool ventilation(R& part);
    template <typename R>
    bool historique(R& bulletin, int rubrique);
    template <typename OperandeDe>
    bool saisies(const F_RUB& rubrique, const OperandeDe& operandeDe) const;
    bool classification(TAffectation& poste) const;
    bool zonesLibres(F_RENSSAL& fiche) const;
    bool fichePersonnel(F_RENSSAL& fiche) const;
    void lignes(SalarieEnPaie& salarie);
    void cumuls(SalarieEnPaie& salarie);

    QString nomDuSalarie() const
    {
        const auto salaries = openFile<F_SAL>();
        return found(ChercheSalarie(salaries, matricule_))
                   ? QString("%1 %2 (%3)")
                         .arg(salaries->SA_Nom.text(), salaries->SA_Prenom.text(),
                              matricule_.text().trimmed())
                   : matricule_.text();
    }

    const MonnaiesDeConversion& monnaies_;
    const std::function<bool(const AvancementConversion&)>& avancement_;
    AvancementConversion etat_;
    ShortString<10> matricule_;
    DonneesDePaie donnees_;
    std::set<std::pair<int, int>> champsMonetaires_;
    std::set<QString> indicateursMonetaires_;
};

void Conversion::chargeIndicateurs()
{
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleTypeNumero(*constantes, ConstantePredefinie, 0);
    for (const F_CST& constante : recordsFromKey(constantes, 2)) {
        if (constante.CT_TypeCst != ConstantePredefinie)
            break;
        if (!estMonetaire(constante.CT_Constante1))
            continue;
        const int code = lowByte(constante.CT_CodeOperateur);
        champsMonetaires_.insert({code, toutOperande});
        champsMonetaires_.insert({code, lowByte(constante.CT_Operande1)});
    }
    for (const F_BIL& indicateur : records(openFile<F_BIL>(), 1)) {
        if (estMonetaire(indicateur.IB_Valeur))
            indicateursMonetaires_.insert(indicateur.IB_Code);
    }
}

void Conversion::convertitParametrage()
{
    using namespace GenreDecimales;
    passe<F_RUB>([this](F_RUB& rubrique) {
        bool converted = false;
        for (const Element element : elementsDUneRubrique) {
            Operand& operande = operandeDeRubrique(rubrique, element);
            const bool limit = element == RapportTB || element == RapportTC;
            if (!hasElement(rubrique.RU_type, rubrique.RU_Formule, element) ||
                !(limit ? rubrique.RU_RapportsTBTC != 0 : estMonetaire(operande)))
                continue;
            converted |= convertit(operande, genreDe(element));
        }
        return converted;
    });
    passe<F_CST>([this](F_CST& constante) {
        if (constante.CT_TypeCst == ConstanteCumul && estMonetaire(constante.CT_Constante1))
            convertitDefauts(constante.CT_Code);
        bool converted = false;
        for (Operand* valeur : {&constante.CT_Constante1, &constante.CT_Constante2,
                                &constante.CT_Constante3, &constante.CT_Constante4})
            converted |= estMonetaire(*valeur) && convertit(*valeur, Constantes);
        return converted;
    });
    passe<F_ETC>([this](F_ETC& organisme) {
        return montants(Constantes, organisme.EC_AcomptesVerses, organisme.EC_Regularisation);
    });
    std::set<std::pair<int, int>> sousTypes;
    passe<F_GHR>([&](F_GHR& nature) {
        if (!estMonetaire(nature.NE_NombreDefaut))
            return false;
        constexpr int highest = 10;
        if (nature.NE_TypeNombre > highest || nature.NE_SousType > highest)
            DEBUGW_EcritTraceEntiers(u"B_EURO > 10", nature.NE_TypeNombre, nature.NE_SousType);
        else
            sousTypes.insert({nature.NE_TypeNombre, nature.NE_SousType});
        return convertit(nature.NE_NombreDefaut, Constantes);
    });
    passe<F_PARFOR_GHR_TST>([&](F_PARFOR_GHR_TST& type) {
        bool converted = false;
        int numero = 0;
        for (auto& sousType : type.TT_.SousType.SousTypes) {
            if (sousTypes.contains({type.TT_IndiceFiche, ++numero}))
                converted |= montants(Constantes, sousType.ControleJour, sousType.ControlePeriode);
        }
        return converted;
    });

    Class_PAI& pai = SocieteCourante->DonnePAI();
    Class_PSC& psc = SocieteCourante->DonnePSC();
    commencePasse(1);
    if (convertit(pai->PP_Plafond_Abat, Constantes) && !pai.Sauve())
        throw Arret{{ResultatConversion::Echec, programText(u"EURPAI")}};
    commencePasse(1);
    if (convertit(psc->PS_Capital, sansDecimale) && !psc.Sauve())
        throw Arret{{ResultatConversion::Echec, programText(u"EURPSC")}};
    finEtape();
}

// A cumul may have another default value for each payslip model.
void Conversion::convertitDefauts(const CodeConstante& cumul)
{
    const auto defauts = donnees_.file<F_CSTBMOD>();
    PoseCleCodeEtNumero(*defauts, cumul, 0);
    for (F_CSTBMOD& defaut : recordsFromKey(defauts, 1)) {
        if (!(defaut.CBM_CodeConstante == cumul))
            break;
        if (convertit(defaut.CBM_Defaut, GenreDecimales::Constantes) &&
            !written(SMODIFIER(defauts)))
            throw Arret{{ResultatConversion::Echec, cumul.text()}};
    }
}

template <typename R>
bool Conversion::ventilation(R& part)
{
    constexpr int deRubrique = 11, deCumul = 12;
    constexpr std::array elements{Nombre, Base, MontantSalarial, MontantPatronal};
    const int type = part.VA_TypeVentilation;
    const bool money =
        part.VA_Ventilation == deRubrique
            ? type >= 1 && type <= std::ssize(elements) &&
                  elementMonetaire(part.RU_Rubrique, elements[type - 1])
            : part.VA_Ventilation == deCumul && type != 0 && cumulMonetaire(part.RU_Rubrique);
    return money && convertit(part.VA_Valeur, GenreDecimales::Constantes);
}

void Conversion::convertitFichiers()
{
    using namespace GenreDecimales;
    commencePasse(0); // training plans, which hold no amount
    passe<F_HONO>([this](F_HONO& h) {
        return montants(Montants, h.HO_Vacations, h.HO_Commissions, h.HO_Courtages, h.HO_Ristournes,
                        h.HO_JetonDePresence, h.HO_DroitAuteur, h.HO_DroitInventeur,
                        h.HO_AutreRemuneration, h.HO_Indemnite, h.HO_AvantageEnNature,
                        h.HO_Retenueimpots, h.HO_TVANette);
    });
    passe<F_HVAN>([this](F_HVAN& part) { return ventilation(part); });
    passe<F_PARCAL>([this](F_PARCAL& p) {
        return montants(deuxDecimales, p.FC_TauxSal_Budgete, p.FC_TauxSal_Deductible,
                        p.FC_TauxPat_Budgete, p.FC_TauxPat_Deductible);
    });
    passe<F_PARFOR_GHR_CCTRL>([this](F_PARFOR_GHR_CCTRL& fiche) {
        auto& controles = fiche.GC_.CumulControle_;
        bool converted = false;
        for (std::size_t numero = 0; numero + 1 < controles.Seuil.size(); ++numero) {
            const auto constantes = donnees_.file<F_CST>();
            BSEL_D_PoseCleTypeNumero(*constantes, ConstanteCumulControle, int(numero));
            if (found(SCHERCHER(constantes, 2)) && estMonetaire(constantes->CT_Constante1))
                converted |=
                    montants(Constantes, controles.Cumul[numero].Cumul, controles.Seuil[numero]);
        }
        return converted;
    });
    passe<F_PARFOR_PER>([this](F_PARFOR_PER& periode) {
        constexpr int periodeDeFormation = 2;
        return periode.FT_TypeFiche == periodeDeFormation &&
               convertit(periode.FT_.FORM_.MinimumGaranti, deuxDecimales);
    });
    commencePasse(0); // participants, who have no amount
    passe<F_REPONSE>([this](F_REPONSE& reponse) {
        const auto questions = donnees_.file<F_QUESTION>();
        PrepareCleQuestion(*questions, reponse.QUEST_Code);
        return found(SCHERCHER(questions, 2)) && questions->QUEST_FlagMonetaire &&
               questions->QUEST_TypeDeLaQuestion == TypeReponse::Valeur &&
               convertit(reponse.REP_REPONSE, Constantes);
    });
    passe<F_STAGE>([this](F_STAGE& stage) {
        return montants(Montants, stage.ST_CoutPedagogiqueDeduct, stage.ST_CoutPedagogiqueB,
                        stage.ST_FraisDeplacementD, stage.ST_FraisDeplacementB);
    });
    parcourt<F_STAGENATURESCOUTS>([this](F_STAGENATURESCOUTS& cout) {
        return montants(Montants, cout.SNC_MontantBudgete, cout.SNC_MontantDeductible);
    });
    parcourt<F_FORMNATURESCOUTS>([this](F_FORMNATURESCOUTS& cout) {
        return montants(Montants, cout.FNC_MontantBudgete, cout.FNC_MontantBudgeteDeductible,
                        cout.FNC_MontantReel, cout.FNC_MontantReelDeductible,
                        cout.FNC_MontantIndReel, cout.FNC_MontantIndReelDeductible);
    });
    parcourt<F_PARTICNATURESCOUTS>([this](F_PARTICNATURESCOUTS& cout) {
        return montants(Montants, cout.PNC_MontantReel, cout.PNC_MontantReelDeductible);
    });
    passe<F_TABGRH>([this](F_TABGRH& code) {
        auto& infos = code.TG_;
        return montants(Montants, infos.MontantInfPal, infos.MontantSupPal, infos.MontantInfBar,
                        infos.MontantSupBar, infos.MontantGarant);
    });
    passe<F_VAN>([this](F_VAN& part) { return ventilation(part); });
    finEtape();
}

void Conversion::convertitSalaries()
{
    using namespace GenreDecimales;
    passe<F_AMORTIS>([this](F_AMORTIS& echeance) {
        return montants(Montants, echeance.AP_MontantCapitalDu, echeance.AP_MontantDesInterets,
                        echeance.AP_InteretsIntercalaires, echeance.AP_Annuite,
                        echeance.AP_CapitalAmorti, echeance.AP_EcartArrondiSurEcheance);
    });
    passe<F_BIL>([this](F_BIL& indicateur) {
        return estMonetaire(indicateur.IB_Valeur) && convertit(indicateur.IB_Valeur, Constantes);
    });
    passe<F_BILCUM>([this](F_BILCUM& cumul) {
        return indicateursMonetaires_.contains(cumul.IB_Code) &&
               convertit(cumul.BC_CalculValeur, Constantes);
    });
    passe<F_BILSAL>([this](F_BILSAL& valeur) {
        return indicateursMonetaires_.contains(valeur.IB_Code) &&
               convertit(valeur.BS_Valeur, Constantes);
    });
    passe<F_EVTPOS>([this](F_EVTPOS& prevu) {
        return natureMonetaire(prevu.PO_Code) &&
               montants(Constantes, prevu.PO_Nombre, prevu.PO_Valeur);
    });
    passe<F_GHRSAL>([this](F_GHRSAL& evenement) {
        return natureMonetaire(evenement.NE_CodeNature) &&
               montants(Constantes, evenement.CT_Nombre, evenement.EV_Valeur);
    });
    passe<F_HST_AFFECTATION>(
        [this](F_HST_AFFECTATION& poste) { return classification(poste.AO_affectation_); });
    passe<F_HST_SALAIRE>([this](F_HST_SALAIRE& salaire) {
        const auto cumul = [this](int numero, Operand& valeur) {
            return cumulMonetaire(numero) && convertit(valeur, Constantes);
        };
        return cumul(Cumul::SalaireHoraire, salaire.AR_SalaireHoraire) |
               cumul(Cumul::SalaireMensuel, salaire.AR_SalaireBase) |
               cumul(Cumul::HoraireContrat, salaire.AR_HoraireBase) |
               champ(Predefinie::SalaireAnnuel, salaire.AR_Salaire_.BaseAnnuel);
    });
    passe<F_MUL>([this](F_MUL& employeur) {
        return champ(Predefinie::FirstBrutEmployeur - 1 + employeur.MU_Numero,
                     employeur.MU_MontantBrut);
    });
    passe<F_PRET>([this](F_PRET& pret) {
        return montants(
            Montants, pret.PR_MontantPret, pret.PR_MontantEcheance, pret.PR_DifferentielMontant,
            pret.PR_MontantContentieux, pret.PR_MontantAmortissement, pret.PR_MontantRestant,
            pret.PR_MontantGarantie, pret.PR_MontantRemboursePartiel, pret.PR_MontantRembourseTotal,
            pret.PR_MontantPalier, pret.PR_MontantinfPalier, pret.PR_MontantsupPalier);
    });
    passe<F_RENSSAL>([this](F_RENSSAL& fiche) { return fichePersonnel(fiche); });
    finEtape();
}

bool Conversion::classification(TAffectation& poste) const
{
    return champ(Predefinie::Niveau, poste.Niveau) | champ(Predefinie::Indice, poste.Indice) |
           champ(Predefinie::Coefficient, poste.Coefficient) |
           champ(Predefinie::SalaireMinimum, poste.SalaireMinima);
}

bool Conversion::zonesLibres(F_RENSSAL& fiche) const
{
    auto& libres = fiche.FP_Libres;
    // What the constant's operand calls them.
    constexpr int premierMontant = 58, premierTaux = 62, premierTexte = 65;
    bool converted = false;
    const auto zones = [&](int numero, int genre, auto&... valeurs) {
        ((converted |= designe(Predefinie::ZoneLibre, numero++) && convertit(valeurs, genre)), ...);
    };
    zones(premierMontant, GenreDecimales::Constantes, libres.Montant1, libres.Montant2);
    zones(premierTaux, GenreDecimales::Constantes, libres.Taux1, libres.Taux2, libres.Taux3);
    zones(premierTexte, GenreDecimales::Montants, libres.Texte20_1, libres.Texte20_2,
          libres.Texte20_3, libres.Texte10_1, libres.Texte10_2, libres.Texte10_3, libres.Texte10_4,
          libres.Texte10_5, libres.Commentaire1);
    return converted;
}

bool Conversion::fichePersonnel(F_RENSSAL& fiche) const
{
    using namespace GenreDecimales;
    using namespace Predefinie;
    auto& conges = fiche.FP_Conges_;
    auto& rompu = fiche.FP_RompuBilletage_;
    const auto paiement = [this](int operande, auto& valeur) {
        return designe(Paiement, operande) && convertit(valeur, Constantes);
    };
    return champ(BrutCongesPrecedent, conges.CumulsBrutPrecedent) |
           champ(CongesRestants, conges.ResteAPrendre) | champ(CongesAcquis, conges.AcquisEnCours) |
           champ(SoldeRepos, conges.CumulsRC) |
           champ(CongesAcquisPrecedents, conges.AcquisPrecedent) |
           champ(CongesSupplementaires, conges.DroitSupp) | classification(fiche.FP_Affectation_) |
           champ(SalaireAnnuel, fiche.FP_Salaire_.BaseAnnuel) |
           champ(NombreDeMois, fiche.FP_Salaire_.NbMois, deuxDecimales) | zonesLibres(fiche) |
           paiement(0, rompu.Precedent) | paiement(1, rompu.Courant) |
           (!fiche.FP_PaiementBanqueEnTaux && paiement(2, fiche.FP_PaiementBanque));
}

// What is typed on a line of a payslip or of a model. Where the amount itself is typed, the line
// has no use for what would give it, which is left alone.
template <typename OperandeDe>
bool Conversion::saisies(const F_RUB& rubrique, const OperandeDe& operandeDe) const
{
    const auto entered = [&](Element element) {
        const Operand* operande = operandeDe(element);
        return operande && operande->isEntered();
    };
    const bool cotisation = rubrique.RU_type == RubriqueCotisation;
    const bool salarial = entered(MontantSalarial);
    const bool patronal = !cotisation || entered(MontantPatronal);
    bool converted = false;
    for (const Element element : elementsDUneRubrique) {
        const bool useless = element == TauxSalarial   ? salarial
                             : element == TauxPatronal ? patronal
                             : element <= Base         ? salarial && patronal
                             : element == RapportTB || element == RapportTC
                                 ? rubrique.RU_RapportsTBTC == 0
                                 : false;
        if (!useless && entered(element) &&
            hasElement(rubrique.RU_type, rubrique.RU_Formule, element) &&
            estMonetaire(operandeDeRubrique(rubrique, element)))
            converted |= convertit(*operandeDe(element), genreDe(element));
    }
    return converted;
}

template <typename R>
bool Conversion::historique(R& bulletin, int rubrique)
{
    bool converted = false;
    for (const Element element : elementsDUneRubrique) {
        Real* valeur = valeurHistorique(bulletin, element);
        if (valeur && elementMonetaire(rubrique, element))
            converted |= convertit(*valeur, genreDe(element));
    }
    return converted;
}

void Conversion::convertitBulletins()
{
    using namespace GenreDecimales;
    Class_BulletinModele modele;
    passe<F_BMOD>([&](const F_BMOD& fiche) {
        const int compteur = BMOD_DonneCompteurNumero(fiche);
        if (!modele.LireFichier(compteur))
            throw Arret{{ResultatConversion::Echec, fiche.BM_Intitule}};
        bool converted = false;
        for (const int code : rubriquesDuModele(modele)) {
            if (const F_RUB* rubrique = donnees_.rubrique(code))
                converted |= saisies(*rubrique, [&](Element element) {
                    return operandeDeModele(modele, *rubrique, element);
                });
        }
        modele.markAllModified();
        if (converted && !modele.EcrireFichier(compteur))
            throw Arret{{ResultatConversion::Echec, fiche.BM_Intitule}};
        return false;
    });
    passe<F_HBNS>([this](F_HBNS& ligne) { return historique(ligne, ligne.HB_Rubrique); });
    passe<F_HCOT>([this](F_HCOT& ligne) { return historique(ligne, ligne.HC_Rubrique); });
    passe<F_HCUM>([this](F_HCUM& ligne) {
        return cumulMonetaire(ligne.HU_Constante) && convertit(ligne.HU_ValeurCumul, Constantes);
    });

    FileOwner owner;
    SalarieEnPaie salarie(owner, donnees_);
    commencePasse(SFINFO(salarie.salarie).used);
    for (const F_SAL& courant : records(salarie.salarie, 1)) {
        matricule_ = courant.SA_Matricule;
        if (!salarie.lit())
            throw Arret{{ResultatConversion::Echec, nomDuSalarie()}};
        lignes(salarie);
        cumuls(salarie);
        // The history has just been converted: the totals are its sums, to the cent.
        const Byte etat = salarie.fiche.FP_Salaire_.EtaPaie;
        if (etat == EtatPaie::Calcule || etat == EtatPaie::ACloturer)
            salarie.fixeEtat(EtatPaie::ACalculer);
        if (!VERIFCUM_RegulariseSalarie(salarie) || !salarie.ecrit())
            throw Arret{{ResultatConversion::Echec, nomDuSalarie()}};
        avance();
    }

    passe<F_HAFF>([this](F_HAFF& bulletin) {
        constexpr Byte converti = 0x02;
        bulletin.HA_FlagsBulletin |= converti;
        bulletin.HA_Devise = monnaies_.equivalence.Code;
        return true;
    });
    finEtape();
}

// The open payslip is cleared, but for the rates, which a closing keeps too: it is calculated again
// in the new currency. Totals that no history
// explains, since they were typed or imported, are converted as they are.
void Conversion::lignes(SalarieEnPaie& salarie)
{
    for (const F_RUB* rubrique : salarie.rubriques()) {
        const LigneBulletin ligne(salarie.bulletin, *rubrique);
        saisies(*rubrique, [&](Element element) {
            return ligne.has(element) ? &ligne.operande(element) : nullptr;
        });
        for (const Element element : elementsDUneRubrique) {
            if (ligne.has(element) && element != TauxSalarial && element != TauxPatronal)
                ligne.valeur(element) = ligne.valeurEvenement(element) = 0;
        }
        const auto totaux = [&](Element element, auto&... values) {
            if (estMonetaire(operandeDeRubrique(*rubrique, element)))
                montants(genreDe(element), values...);
        };
        if (F_COTSAL* cotisation = ligne.cotisation()) {
            auto& rub = cotisation->CB_Rub_;
            const auto periodes = [&](Element element, auto& values) {
                totaux(element, values.Mois, values.Trimestre, values.Annee);
            };
            periodes(Base, rub.Basecal_);
            periodes(MontantSalarial, rub.Montantsal_);
            periodes(MontantPatronal, rub.Montantpar_);
            periodes(Plafond, rub.Plafond_);
            periodes(Plancher, rub.Plancher_);
            periodes(RapportTB, rub.RapportTB_);
            periodes(RapportTC, rub.RapportTC_);
            totaux(BaseCotisation, rub.AssietteMens, rub.Assiette);
        } else {
            auto& rub = salarie.bulletin.LireLigne<F_BNSSAL>(rubrique->RU_Rubrique)->RB_Rub_;
            totaux(MontantSalarial, rub.Val_Monsal_Mois, rub.Val_Monsal_Trim, rub.Val_Monsal_annee);
        }
        ligne.store();
    }
}

void Conversion::cumuls(SalarieEnPaie& salarie)
{
    using namespace GenreDecimales;
    Class_CumulSalarie& cumuls = salarie.cumuls;
    for (F_CUMSAL* ligne : cumuls.lignes<F_CUMSAL>()) {
        if (!cumulMonetaire(ligne->VB_Numero))
            continue;
        auto& values = ligne->VB_.ValeurCum_;
        values.Intermediaire = ligne->VB_.ValeurEvt = 0;
        montants(Constantes, ligne->VB_.ElementCum, values.Mois, values.Trimestre, values.Annee);
        cumuls.MarqueModifiee(*ligne);
    }
    for (F_CUM2SAL* ligne : cumuls.lignes<F_CUM2SAL>()) {
        auto& acompte = ligne->VC_Cumul_;
        if (montants(Constantes, acompte.ElementAcompte, acompte.ElementAVerser,
                     acompte.ValeurAVerser))
            cumuls.MarqueModifiee(*ligne);
    }
    for (F_CUMCOMPTEURSAL* ligne : cumuls.lignes<F_CUMCOMPTEURSAL>()) {
        const int rang = ligne->VL_Numero - NumeroCumul::PremierCompteur;
        auto& compteur = ligne->VL_Cumul_;
        if (cumulMonetaire(CompteurLibre::PremierAcquis + rang) &&
            cumulMonetaire(CompteurLibre::PremierPris + rang) &&
            montants(Constantes, compteur.AcquisAnneeEnCours, compteur.AcquisAnneePrec,
                     compteur.ResteAPrendre))
            cumuls.MarqueModifiee(*ligne);
    }
    for (F_CUMPARTSAL* ligne : cumuls.lignes<F_CUMPARTSAL>()) {
        using namespace Predefinie;
        auto& part = ligne->PB_Cumul_;
        montants(Constantes, part.ElementPlafond, part.ElementPlancher, part.ElementRepartition);
        champ(MontantParticipation, part.ValeurRepartition);
        if (designe(SalaireParticipation) && designe(SalaireParticipationBorne))
            convertit(part.ValeurSalaire, Constantes);
        cumuls.MarqueModifiee(*ligne);
    }
}

void Conversion::convertitDeclarations()
{
    using namespace GenreDecimales;
    passe<F_CRC>([this](F_CRC& crc) {
        auto& sommes = crc.RS_;
        return montants(sansDecimale, sommes.SalaireTotal, sommes.TrancheA, sommes.TrancheB,
                        sommes.TrancheC, sommes.SommesIsolees, sommes.SalaireReconstitue,
                        sommes.AssietteForfaitaire, sommes.AvenantA49AGIRC,
                        sommes.IndemnitesPrevoyance);
    });
    passe<F_CRC2>([this](F_CRC2& e) {
        return montants(sansDecimale, e.RE_BaseTA_Cours, e.RE_BaseTA_Anterieur, e.RE_BaseTB_Cours,
                        e.RE_BaseTB_Anterieur, e.ZR_RE_MontantTA_Cours, e.ZR_RE_MontantTA_Anterieur,
                        e.ZR_RE_MontantTB_Cours, e.ZR_RE_MontantTB_Anterieur,
                        e.ZR_RE_CotisationVersee);
    });
    passe<F_DAS>([this](F_DAS& das) {
        bool converted =
            montants(sansDecimale, das.DS_BaseDAS, das.DS_Assiette, das.DS_NonDeduites,
                     das.DS_Deduites, das.DS_Expatriation, das.DS_VAvantagesNature,
                     das.DS_FraisProfessionnels, das.DS_ChequesVacances, das.DS_TotalImposable,
                     das.DS_BaseImposableTaux1, das.DS_BaseImposableTaux2, das.DS_RetenueSource,
                     das.DS_BaseCsg, das.DS_RetenueSurSalaire);
        for (auto& cas : das.DS_CasPart_)
            converted |= convertit(cas.RemPlafonne, sansDecimale);
        return converted;
    });
    passe<F_DAS2>([this](F_DAS2& das) {
        bool converted = convertit(das.DE_TaxeSalaire, sansDecimale);
        for (TGroupeRisque& groupe : das.DE_Code_)
            converted |= montants(sansDecimale, groupe.BaseDAS2, groupe.Assiette);
        return converted;
    });
    commencePasse(0);
    convertitAncienneDAS2();
    passe<F_DASHONO>([this](F_DASHONO& h) {
        return montants(sansDecimale, h.DH_Vacations, h.DH_Commissions, h.DH_Courtages,
                        h.DH_Ristournes, h.DH_JetonDePresence, h.DH_DroitAuteur,
                        h.DH_DroitInventeur, h.DH_AutreRemuneration, h.DH_Indemnite,
                        h.DH_AvantageEnNature, h.DH_Retenueimpots, h.DH_TVANette);
    });
    passe<F_IRCA>([this](F_IRCA& salarie) {
        return montants(sansDecimale, salarie.IS_TrancheA, salarie.IS_TrancheB,
                        salarie.IS_RemunerationTotale);
    });
    passe<F_IRCA2>([this](F_IRCA2& e) {
        return montants(sansDecimale, e.IE_BaseTA_Cours, e.IE_BaseTA_Anterieur, e.IE_BaseTB_Cours,
                        e.IE_BaseTB_Anterieur) |
               montants(deuxDecimales, e.IE_MontantTA_Cours, e.IE_MontantTA_Anterieur,
                        e.IE_MontantTB_Cours, e.IE_MontantTBAnterieur, e.IE_CotisationVerseeP);
    });
    finEtape();
}

// Its records begin as those of F_DAS2 do, but have ten risk groups.
void Conversion::convertitAncienneDAS2() const
{
    const QString name = ancienneDAS2();
    const RecordFile file;
    if (!QFileInfo::exists(name))
        return;
    if (!VARINST_CopieFichier(name, name + enCours))
        throw Arret{{ResultatConversion::Echec, name}};
    if (!opened(SOUVRIR(file, name + enCours)))
        return;
    bool converted = false;
    const auto montant = [&](std::size_t offset) {
        if (offset + sizeof(Real) <= file.data().size())
            converted |= convertit(*reinterpret_cast<Real*>(&file.data()[offset]), sansDecimale);
    };
    for (SPREMIERE(file, 0); hasRecord(file.status()); SAVANCER(file, 0)) {
        converted = false;
        montant(offsetof(F_DAS2, DE_TaxeSalaire) - sizeof(RecordPosition));
        for (int groupe = 0; groupe < 10; ++groupe) {
            const std::size_t start = offsetof(F_DAS2, DE_Code_) - sizeof(RecordPosition) +
                                      groupe * sizeof(TGroupeRisque);
            montant(start + offsetof(TGroupeRisque, BaseDAS2));
            montant(start + offsetof(TGroupeRisque, Assiette));
        }
        if (converted && !written(SMODIFIER(file)))
            throw Arret{{ResultatConversion::Echec, name}};
    }
}

bool metsParametresAJour(const MonnaiesDeConversion& monnaies)
{
    Class_PAI& pai = SocieteCourante->DonnePAI();
    pai->PP_InfosBasculeEuro = {.TraitEff = 1,
                                .MoisEnCours = Byte(pai->PP_MoisEnCours),
                                .AnneeCours = pai->PP_AnneeEnCours,
                                .MoisOuvert = Byte(pai->PP_Mois_Ouvert),
                                .DateTrait = DonneDateDuJour()};
    pai->PP_MonnaieTenuePaie = monnaies.equivalence;
    pai->PP_MonnaieEquivalence = monnaies.tenue;
    pai->PP_CentiemeMonnaie = monnaies.centimeEquivalence;
    pai->PP_CentiemeDEquivalence = monnaies.centimeTenue;
    pai->PP_TauxdeConversion = float(monnaies.taux);
    pai->PP_MonnaieDeCotation = monnaies.cotation;
    return pai.Sauve();
}

bool reprendMarque(Operand& operande, bool monetaire)
{
    const Byte before = operande.flags;
    fixeIndicateurElement(operande, OperandeMonetaire, monetaire);
    return operande.flags != before;
}

bool marqueSelonFormule(F_RUB& rubrique)
{
    // A number times a rate is not money.
    const bool quantity = rubrique.RU_Formule == 2 || rubrique.RU_Formule == 6;
    bool changed = false;
    for (const Element element : elementsDUneRubrique) {
        const bool ofItsType = element <= MontantSalarial || rubrique.RU_type == RubriqueCotisation;
        const bool money = element == Base     ? formulaUses(rubrique.RU_Formule, Base)
                           : isAmount(element) ? !quantity
                                               : element > MontantPatronal;
        if (ofItsType && money)
            changed |= reprendMarque(operandeDeRubrique(rubrique, element), true);
    }
    return changed;
}

// The company's item that comes from one of the plan.
bool trouveRubriqueDuPlan(const File<F_RUB>& rubriques, const F_RUB& duPlan)
{
    PrepareCleRubriqueCodeKelm(*rubriques, duPlan.RU_Rubrique);
    if (found(SCHERCHER(rubriques, 5)))
        return true;
    PrepareCleRubrique(*rubriques,
                       duPlan.RU_CodeKELM != 0 ? duPlan.RU_CodeKELM : duPlan.RU_Rubrique);
    return found(SCHERCHER(rubriques, 2));
}

// A program killed just after its commit has left the copy under its first name. Unlike that of a
// conversion that failed, this copy is in the other currency.
void nommeCopieOubliee(const QString& sauvegarde)
{
    const QString aside = CopieDeSociete::aside(sauvegarde);
    std::shared_ptr<EngineDatabase> base;
    const File<F_PAI> pai;
    const bool forgotten =
        QFileInfo::exists(aside) && EngineDatabase::open(aside, *GSOC_Dictionnaire(), base) == 0 &&
        opened(SOUVRIRSTRUCTURE(pai, F_PAI::table(), *base)) && hasRecord(SPREMIERE(pai, 0)) &&
        !(pai->PP_MonnaieTenuePaie.Code == parametresPaie().PP_MonnaieTenuePaie.Code);
    if (base)
        base->close();
    if (forgotten)
        TIREX_ControleRetour(EngineDatabase::rename(aside, sauvegarde));
}

} // namespace

MonnaiesDeConversion MonnaiesDeConversion::deLaSociete()
{
    const F_PAI& pai = parametresPaie();
    const auto either = [](const auto& stored, int label) -> QString {
        return stored.isBlank() ? LibelleCodeC(label) : stored.text();
    };
    const auto monnaie = [&](const TMonnaie& stored, int code, int intitule) {
        if (!stored.Code.isBlank())
            return stored;
        return TMonnaie{.Code = LibelleCodeC(code), .Intitule = LibelleCodeC(intitule)};
    };
    MonnaiesDeConversion monnaies{
        .tenue = monnaie(pai.PP_MonnaieTenuePaie, 225, 222),
        .equivalence = monnaie(pai.PP_MonnaieEquivalence, 224, 223),
        .taux = pai.PP_TauxdeConversion != 0 ? pai.PP_TauxdeConversion.get() : tauxDuFranc,
        .centimeTenue = either(pai.PP_CentiemeMonnaie, 227),
        .centimeEquivalence = either(pai.PP_CentiemeDEquivalence, 228),
    };
    monnaies.cotation =
        pai.PP_MonnaieDeCotation.isBlank() ? monnaies.equivalence.Code : pai.PP_MonnaieDeCotation;
    return monnaies;
}

double MonnaiesDeConversion::converti(double montant, int genre) const
{
    const double rounded = PRG_X_ArrondiFormat(genre, montant);
    const double rate = ArrondiDecimales(decimalesDuTaux, taux);
    if (rounded == 0 || rate == 0)
        return montant;
    return PRG_X_ArrondiFormat(genre,
                               cotation == equivalence.Code ? rounded / rate : rounded * rate);
}

QString cheminSauvegardeAvantConversion()
{
    const QString path = GSOC_CheminBase();
    const QString base = withoutExtension(path);
    return base + LibelleCodeC(597) + path.mid(base.size());
}

ResultatConversion
convertitMonnaie(const MonnaiesDeConversion& monnaies,
                 const std::function<bool(const AvancementConversion&)>& avancement)
{
    if (ArrondiDecimales(decimalesDuTaux, monnaies.taux) <= 0 ||
        monnaies.tenue.Code == monnaies.equivalence.Code)
        return {ResultatConversion::MonnaiesInvalides};
    const QString sauvegarde = cheminSauvegardeAvantConversion();
    nommeCopieOubliee(sauvegarde);
    if (QFileInfo::exists(sauvegarde))
        return {ResultatConversion::DejaFaite, sauvegarde};

    DonneesDePaie donnees;
    const F_CST* net = donnees.constanteDuCumul(Cumul::NetAPayer);
    if (net && !estMonetaire(net->CT_Constante1))
        return {ResultatConversion::SansMarques};

    ResultatConversion resultat;
    Transaction transaction;
    CopieDeSociete copie(sauvegarde);
    if (!copie)
        return {ResultatConversion::SauvegardeImpossible, sauvegarde};
    SocieteCourante->ChargeParametres();
    const F_PAI pai = parametresPaie();
    const F_PSC psc = parametresSociete();
    try {
        Conversion(monnaies, avancement).B_EURO_ConvertitBase();
        if (!metsParametresAJour(monnaies) || !transaction.commit())
            resultat = {ResultatConversion::Echec, programText(u"EURENR")};
    } catch (const Arret& arret) {
        resultat = arret.resultat;
        transaction.rollback();
    }
    const bool converted = resultat.issue == ResultatConversion::Faite;
    if (!converted) {
        SocieteCourante->DonnePAI().fiche() = pai;
        SocieteCourante->DonnePSC().fiche() = psc;
    }
    const QString ancienne = ancienneDAS2();
    if (converted && QFileInfo::exists(ancienne + enCours))
        RenameF(ancienne + enCours, ancienne, true);
    else
        QFile::remove(ancienne + enCours);
    if (converted && !copie.publish())
        resultat = {ResultatConversion::FaiteSansCopie, sauvegarde};
    ActualiseLibellesSociete();
    return resultat;
}

ReprisePlan B_EURO_RecopieIndicateursConstantes()
{
    ScopedBases plan(FileType::StandardPlan);
    if (!ouvrePlanStandard(plan))
        return ReprisePlan::PlanAbsent;
    const auto constantes = openFile<F_CST>();
    Transaction transaction;
    for (const F_CST& duPlan : records(openFile<F_CST>(&plan), 1)) {
        BSEL_D_PoseCleConstante(*constantes, duPlan.CT_Code, duPlan.CT_NoOrdre);
        if (!found(SCHERCHER(constantes, 1))) {
            // Nothing else would say that this field of the employee's record is money.
            *constantes = duPlan;
            if (duPlan.CT_TypeCst == ConstantePredefinie && estMonetaire(duPlan.CT_Constante1) &&
                !written(SCREER(constantes)))
                return ReprisePlan::Refusee;
            continue;
        }
        if (constantes->CT_TypeCst != duPlan.CT_TypeCst)
            continue;
        bool changed = false;
        for (const auto valeur : {&F_CST::CT_Constante1, &F_CST::CT_Constante2,
                                  &F_CST::CT_Constante3, &F_CST::CT_Constante4})
            changed |= reprendMarque((*constantes).*valeur, estMonetaire(duPlan.*valeur));
        if (changed && !written(SMODIFIER(constantes)))
            return ReprisePlan::Refusee;
    }
    return transaction.commit() ? ReprisePlan::Faite : ReprisePlan::Refusee;
}

ReprisePlan B_EURO_RecopieIndicateursRubriques()
{
    const auto rubriques = openFile<F_RUB>();
    Transaction transaction;
    for (F_RUB& rubrique : records(rubriques, 1)) {
        if (marqueSelonFormule(rubrique) && !written(SMODIFIER(rubriques)))
            return ReprisePlan::Refusee;
    }
    ScopedBases plan(FileType::StandardPlan);
    const bool isPlan = modeExecution() == ModeExecution::PlanStandard;
    const bool hasPlan = !isPlan && ouvrePlanStandard(plan);
    if (hasPlan) {
        for (const F_RUB& duPlan : records(openFile<F_RUB>(&plan), 1)) {
            if (!trouveRubriqueDuPlan(rubriques, duPlan) || rubriques->RU_type != duPlan.RU_type ||
                rubriques->RU_Formule != duPlan.RU_Formule)
                continue;
            bool changed = false;
            for (const Element element : elementsDUneRubrique)
                changed |= reprendMarque(operandeDeRubrique(*rubriques, element),
                                         estMonetaire(operandeDeRubrique(duPlan, element)));
            if (changed && !written(SMODIFIER(rubriques)))
                return ReprisePlan::Refusee;
        }
    }
    if (!transaction.commit())
        return ReprisePlan::Refusee;
    return hasPlan || isPlan ? ReprisePlan::Faite : ReprisePlan::PlanAbsent;
}

} // namespace ravo
