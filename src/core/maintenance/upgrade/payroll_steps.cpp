// Payroll parameters, items, constants, cumuls and their groups.
#include "core/database/sql/sql_verbs.h"
#include "core/datamodel/helpers/record_creation.h"
#include "core/datamodel/records/F_ACUMULERGHR.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_CST_CUMUL.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_CUMSAL.h"
#include "core/datamodel/records/F_DAS0.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_GROUPEBMOD.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/datamodel/records/F_OPTOVP.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_SALIV_A.h"
#include "core/datamodel/tables/user_amounts.h"
#include "core/maintenance/upgrade/operations.h"
#include "core/maintenance/upgrade/steps.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/runtime/calendar.h"

#include <bit>

namespace ravo::upgrade {
namespace {

constexpr int GroupeParDefaut = 132; // flags of the program's own groups
constexpr int SaisiDansLeBulletin = 0x80;

Byte basse(int valeur)
{
    return Byte(valeur & 0xFF);
}

// The elements of the employees' cumuls: which constant feeds each.
class Elements {
public:
    std::optional<Operand> read(int salarie, int cumul)
    {
        if (!find(salarie, cumul))
            return std::nullopt;
        return fichier_->VB_.ElementCum;
    }
    bool write(int salarie, int cumul, const Operand& element)
    {
        const bool existe = find(salarie, cumul);
        if (!existe)
            put(salarie, cumul);
        fichier_->VB_.ElementCum = element;
        return written(existe ? SMODIFIER(fichier_) : SCREER(fichier_)) ||
               journalMiseAJour().refuse(fichier_);
    }

private:
    void put(int salarie, int cumul)
    {
        *fichier_ = {};
        fichier_->SA_No_Salarie = salarie;
        fichier_->VB_Numero = cumul;
    }
    bool find(int salarie, int cumul)
    {
        put(salarie, cumul);
        return found(SCHERCHER(fichier_, 1));
    }

    File<F_CUMSAL> fichier_ = openFile<F_CUMSAL>();
};

template <typename Change>
bool chaqueSalarie(Change change)
{
    Elements elements;
    return each<F_SAL>([&](F_SAL& salarie) { return change(elements, salarie.SA_No_Salarie); });
}

bool addOption(int type, const QString& code, int option)
{
    const auto options = openFile<F_OPTOVP>();
    const auto pose = [&] {
        *options = {};
        options->OV_Type = Byte(type);
        options->OV_Code = code;
    };
    pose();
    const bool existe = found(SCHERCHER(options, 1));
    if (!existe)
        pose();
    options->OV_Options.set(option);
    return written(existe ? SMODIFIER(options) : SCREER(options)) ||
           journalMiseAJour().refuse(options);
}

// Two of the flags of a constant or of a nature become options.
bool moveOptions(Byte& flags, int type, const QString& code)
{
    for (const auto& [bit, option] : {std::pair{0x40, 17}, {0x80, 16}}) {
        if ((flags & bit) && !addOption(type, code, option))
            return false;
    }
    flags &= 0x3F;
    return true;
}

// Sets of 128 cumuls become the first of three sets of 256.
BitSet<32> etend(const BitSet<16>& ancien)
{
    BitSet<32> ensemble;
    std::ranges::copy(ancien.bytes, ensemble.bytes);
    return ensemble;
}

// The cumuls were renumbered: k became k + 80.
BitSet<32> shift(const BitSet<32>& ancien)
{
    constexpr int decalage = 80;
    BitSet<32> ensemble;
    for (int cumul = 0; cumul + decalage < BitSet<32>::capacity; ++cumul)
        ensemble.set(cumul + decalage, ancien.test(cumul));
    return ensemble;
}

template <typename Definition, typename Ancienne>
void takeOverDefinition(Definition& definition, const Ancienne& ancienne)
{
    definition = {};
    definition[0].Plus = shift(etend(ancienne.Plus));
    definition[0].Moins = shift(etend(ancienne.Moins));
}

// The flags that a cumul constant of that number receives.
int optionsDuCumul(int n)
{
    const auto parmi = [n](std::initializer_list<std::pair<int, int>> plages) {
        return std::ranges::any_of(
            plages, [n](auto plage) { return n >= plage.first && n <= plage.second; });
    };
    if (parmi({{1, 48},
               {50, 50},
               {55, 55},
               {59, 64},
               {80, 80},
               {83, 89},
               {120, 121},
               {160, 191},
               {224, 231}}))
        return 24;
    if (parmi({{52, 53}, {56, 58}, {65, 65}, {244, 255}}))
        return 16;
    return n == 81 ? 8 : 0;
}

template <typename Change>
bool constanteCumul(int numero, Change change)
{
    return each<F_CST>([&](F_CST& constante) {
        if (constante.CT_TypeCst == ConstanteCumul && constante.CT_Operande1 == numero)
            change(constante);
    });
}

bool creeGroupe(const QString& code, const QString& intitule, const EnsembleCumuls& cumuls = {},
                int flags = GroupeParDefaut)
{
    F_GROUPE groupe;
    groupe.GRP_Code = code;
    groupe.GRP_Intitule = intitule;
    groupe.GRP_EnsConstantes.Ensembles = cumuls;
    groupe.ZR_GRP_FlagInfosGenerales = Byte(flags);
    const auto groupes = openFile<F_GROUPE>();
    return createIfMissing(groupes, groupe) || journalMiseAJour().refuse(groupes);
}

bool groupeExiste(const QString& code)
{
    const auto groupes = openFile<F_GROUPE>();
    PrepareCleGroupe(groupes, code);
    return found(SCHERCHER(groupes, 1));
}

template <typename Test>
EnsembleCumuls cumulsOu(const std::vector<F_CST>& constantes, Test test)
{
    EnsembleCumuls ensemble{};
    for (const F_CST& constante : constantes) {
        if (test(constante))
            BSEL_D_AjouteCumulEnsemble(ensemble, constante.CT_Operande1);
    }
    return ensemble;
}

EnsembleCumuls plages(std::initializer_list<std::pair<int, int>> bornes)
{
    EnsembleCumuls ensemble{};
    for (const auto& [debut, fin] : bornes) {
        for (int numero = debut; numero <= fin; ++numero)
            ensemble[0].set(numero);
    }
    return ensemble;
}

// The nine groups of the user, as the payroll parameters held them.
struct GroupesUtilisateur {
    explicit GroupesUtilisateur(const F_PAI& paie)
    {
        const auto& variables = paie.PP_VarPaie_;
        int position = 0;
        for (std::size_t i = 0; i < variables.NbItems.size(); ++i) {
            const bool nomme = !paie.PP_Groupes[i].isEmpty();
            for (int n = 0; n < variables.NbItems[i] && position < 256; ++n, ++position) {
                const int item = variables.Items.bytes[position];
                ensembles[i].set(item);
                (nomme ? dansUnGroupeNomme : dansUnGroupeSansNom).set(item);
            }
        }
    }
    std::array<BitSet<32>, 9> ensembles{};
    BitSet<32> dansUnGroupeNomme, dansUnGroupeSansNom;
};

} // namespace

Depart& depart()
{
    static Depart depart;
    return depart;
}

bool constantesDeCumulEtDeRubrique()
{
    constexpr int operateurDates = 5;
    return each<F_CST>([](F_CST& constante) {
        if (constante.CT_TypeCst != ConstanteSommeCumuls &&
            constante.CT_TypeCst != ConstanteSommeRubriques)
            return;
        Operand& deuxieme = constante.CT_Constante2;
        deuxieme.kind = Operand::Code;
        for (int i = 0; i < 10; ++i)
            deuxieme.data[i] = i < 2 ? char(deuxieme.data[i] + 'A') : ' ';
        for (Operand* date : {&constante.CT_Constante3, &constante.CT_Constante4}) {
            if (constante.CT_CodeOperateur == 0) {
                *date = {};
            } else if (constante.CT_CodeOperateur == operateurDates) {
                DayNumber jour;
                std::memcpy(&jour, date->data, sizeof jour);
                const double nombre = dateNumber(jour, true);
                std::memcpy(date->data, &nombre, sizeof nombre);
            }
        }
    });
}

bool VER_X_CopieCumul81Vers121()
{
    constexpr int optionHoraires = 0x200;
    const bool seulementVides = premier<F_PAI>().PP_OptionsActives & optionHoraires;
    return chaqueSalarie([&](Elements& elements, int salarie) {
        const auto horaire = elements.read(salarie, Cumul::HoraireContrat);
        const auto reference = elements.read(salarie, Cumul::HoraireDeReference);
        const bool vide = reference && !reference->isCode() && reference->value() == 0;
        return !horaire || !reference || (seulementVides && !vide) ||
               elements.write(salarie, Cumul::HoraireDeReference, *horaire);
    });
}

bool VER_X_CumulsNetsP_NET()
{
    return chaqueSalarie([](Elements& elements, int salarie) {
        return elements.write(salarie, Cumul::NetBanque1, Operand::ofCode(u"P_NET1")) &&
               elements.write(salarie, Cumul::NetBanque2, Operand::ofCode(u"P_NET2"));
    });
}

bool VER_XKQ_Cumul68()
{
    return chaqueSalarie([](Elements& elements, int salarie) {
        return elements.write(salarie, Cumul::PeriodesPayees, Operand::ofValue(1));
    });
}

bool VER_X_DernierNumeroOrdreAssedic()
{
    int dernier = 0;
    for (const F_SALIV_A& attestation : records(openFile<F_SALIV_A>(), 0))
        dernier = std::max<int>(dernier, attestation.FA_.NoOrdre);
    return each<F_PAI>([&](F_PAI& paie) { paie.PP_DerNoOrdreAssedic = dernier; });
}

bool VER_X_MaxiRubriquesBulletins()
{
    if (GSOC_TypeBases() != int(FileType::UserPlan))
        return true;
    return each<F_PAI>([](F_PAI& paie) {
        constexpr std::int16_t plancher = 50;
        paie.PP_MaxiBNSMod = std::max(paie.PP_MaxiBNSMod.get(), plancher);
        paie.PP_MaxiBNSSal = std::max(paie.PP_MaxiBNSSal.get(), paie.PP_MaxiBNSMod.get());
        paie.PP_MaxiCOTMod = std::max(paie.PP_MaxiCOTMod.get(), plancher);
        paie.PP_MaxiCOTSal = std::max(paie.PP_MaxiCOTSal.get(), paie.PP_MaxiCOTMod.get());
    });
}

bool VER_X_TypeBulletinParametres()
{
    constexpr int selonLaSociete = 24;
    constexpr int personnalise = 25;
    constexpr int premierType = 3;
    constexpr int typeParDefaut = 12;
    if (!each<F_PAI>([](F_PAI& paie) {
            if (paie.PP_TypeBulletin < premierType)
                paie.PP_TypeBulletin = typeParDefaut;
        }))
        return false;
    const F_PAI paie = premier<F_PAI>();
    return each<F_BMOD>([&](F_BMOD& modele) {
        Byte& type = modele.BM_ChoixTypeBulletin;
        if (type >= premierType && type != selonLaSociete)
            return;
        if (type == selonLaSociete)
            modele.BM_CodeBulletinPerso = paie.PP_TypeBulletin == personnalise
                                              ? paie.PP_DefautBulletinPersonnalise
                                              : decltype(paie.PP_DefautBulletinPersonnalise)();
        type = paie.PP_TypeBulletin;
    });
}

bool VER_X_OptionsConstantesNatures()
{
    constexpr int fichierConstantes = 12;
    constexpr int fichierNatures = 62;
    return each<F_CST>([](F_CST& constante) {
               return moveOptions(constante.ZR_CT_FlagInfosGenerales, fichierConstantes,
                                  constante.CT_Code.text());
           }) &&
           each<F_GHR>([](F_GHR& nature) {
               return moveOptions(nature.ZR_NE_FlagInfosGenerales, fichierNatures, nature.NE_Code);
           });
}

bool VER_X_DrapeauxAffectations()
{
    const F_PAI paie = premier<F_PAI>();
    const DayNumber debut = JourDepuisDate(1, paie.PP_MoisEnCours, paie.PP_AnneeEnCours);
    const DayNumber fin = DonneFinDeMois(debut);
    return each<F_HAFF>([&](F_HAFF& affectation) {
        const bool paye = isBefore(affectation.HA_Date, debut) ||
                          (paie.PP_Mois_Ouvert == 0 && !isBefore(fin, affectation.HA_Date));
        affectation.HA_DateEnregistrementHeures = 0;
        affectation.HA_FlagsBulletin = Byte(paye);
        affectation.HA_Devise = paie.PP_MonnaieTenuePaie.Code;
    });
}

// There were five groups, whose labels filled what is now the end of PP_VarPaie_.
bool groupesDesParametres()
{
    return each<F_PAI>([](F_PAI& paie) {
        constexpr int libelles = 261;
        constexpr int nombreDeGroupes = 5;
        auto& variables = paie.PP_VarPaie_;
        std::array<ShortString<15>, nombreDeGroupes> anciens;
        std::memcpy(anciens.data(), reinterpret_cast<const Byte*>(&variables) + libelles,
                    sizeof anciens);
        variables.NbItems = {};
        variables.ZR_Filler2 = {};
        for (int i = 0; i < nombreDeGroupes; ++i)
            variables.NbItems[i] = std::exchange(variables.ZR_Filler.bytes[i], Byte(0));
        paie.PP_Groupes = {};
        std::ranges::copy(anciens, paie.PP_Groupes.begin());
        paie.PP_NumAutoSal = 0;
        paie.PP_CalculEnvers_ = {};
        paie.ZR_PP2_Filler = {};
    });
}

bool VER_XKQ_ConstantesRubrique()
{
    const auto details = openFile<F_CST_RUBRIQUE>();
    return each<F_CST>([&](F_CST& constante) {
        if (constante.CT_TypeCst != ConstanteSommeRubriques)
            return true;
        F_CST_RUBRIQUE detail;
        detail.CRB_CodeConstante = constante.CT_Code;
        detail.CRB_CodeRubrique = std::int16_t(constante.CT_Constante1.value());
        detail.CRB_Element = basse(constante.CT_Operande1);
        detail.CRB_Operation = 1;
        detail.CRB_MontantsACumuler = basse(constante.CT_Operande2);
        return createIfMissing(details, detail) || journalMiseAJour().refuse(details);
    });
}

bool VER_XKQ_ConstantesCumul()
{
    const auto details = openFile<F_CST_CUMUL>();
    return each<F_CST>([&](F_CST& constante) {
        if (constante.CT_TypeCst == ConstanteCumul)
            constante.CT_Operande2 |= optionsDuCumul(basse(constante.CT_Operande1));
        if (constante.CT_TypeCst != ConstanteSommeCumuls)
            return true;
        F_CST_CUMUL detail;
        detail.CC_CodeConstante = constante.CT_Code;
        detail.CC_CodeConstanteCumulIndi = constante.CT_Constante1.code();
        detail.CC_Operation = 1;
        detail.CC_MontantsACumuler = basse(constante.CT_Operande2);
        return createIfMissing(details, detail) || journalMiseAJour().refuse(details);
    });
}

bool VER_XKQ_EnsemblesDAS()
{
    return each<F_DAS0>([](F_DAS0& das) {
        takeOverDefinition(das.D0_DefCode1200_, das.D0_AncDefCode1200_);
        takeOverDefinition(das.D0_DefHeureAT_, das.D0_AncDefHeureAT);
        takeOverDefinition(das.D0_DefHeuresEffectives_, das.D0_AncDefHeuresEffectiv_);
    });
}

bool VER_XKQ_EnsemblesParametresPaie()
{
    return each<F_PAI>([](F_PAI& paie) {
        takeOverDefinition(paie.PP_DefAbsence_, paie.PP_AncDefAbscence_);
        takeOverDefinition(paie.PP_DefTotalHTrav_, paie.PP_AncDefTotalHTrav_);
        // The old set named the overtime that was not in use.
        BitSet<32> heuresSup = shift(etend(paie.PP_AncDefHeuresSup));
        for (int cumul = 90; cumul <= 99; ++cumul)
            heuresSup.set(cumul, !heuresSup.test(cumul));
        paie.PP_DefHeuresSup = {};
        paie.PP_DefHeuresSup.Ensembles[0] = heuresSup;

        paie.PP_EA_ASSEDIC_NbHeuresTrav = paie.PP_EA_ASSEDIC_AncNbHeuresTrav;
        paie.PP_EA_ASSEDIC_NbJours = paie.PP_EA_ASSEDIC_AncNbJours;
        paie.PP_EA_MALADIE_NbHReelles = paie.PP_EA_MALADIE_AncNbHReelles;
        paie.PP_EA_MALADIE_NbHComplet = paie.PP_EA_MALADIE_AncNbHComplet;
        std::ranges::copy(paie.PP_BUL_AncCst_ZonesLibres, paie.PP_BUL_Cst_ZonesLibres.begin());
    });
}

bool VER_XKQ_ConstantesCongesPlafond()
{
    for (const auto& [numero, code] : {std::pair{Cumul::CongesAcquis, u"CONGE1"},
                                       {Cumul::FormationAcquise, u"DIF1"},
                                       {Cumul::PlafondSalarie, u"PLAFSAL"},
                                       {Cumul::JoursOuvres, u"JRSOUVSAL"}}) {
        if (!constanteCumul(numero, [&](F_CST& constante) {
                if (constante.CT_Operande2 & OptionCumul::Conserve)
                    constante.CT_Constante1 = Operand::ofCode(code, constante.CT_Constante1.flags);
            }))
            return false;
    }
    return true;
}

bool VER_XKQ_DefinitionsMontants()
{
    constexpr int dernierElement = 10;
    return each<F_MONTANTDEF>([](F_MONTANTDEF& ligne) {
        if (ligne.MDF_TypeDeDonnee != DonneeDeMontant::Rubrique)
            return Sort::Garde;
        for (int element = 0; element <= dernierElement; ++element) {
            const bool plus = ligne.MDF_EnsElementsPlus.test(element);
            if (plus == ligne.MDF_EnsElementsMoins.test(element))
                continue;
            ligne.MDF_Element = Byte(element);
            ligne.MDF_Operation = Byte(plus);
            return Sort::Garde;
        }
        return Sort::Supprime;
    });
}

bool VER_XKQ_GroupesConstantes()
{
    constexpr int premierUtilisateur = Cumul::PremierUtilisateur;
    constexpr int dernierStandard = 9999;

    const F_PAI paie = premier<F_PAI>();
    const GroupesUtilisateur groupes(paie);
    std::vector<F_CST> cumuls;
    for (const F_CST& constante : records(openFile<F_CST>(), 2)) {
        if (constante.CT_TypeCst == ConstanteCumul)
            cumuls.push_back(constante);
    }
    EnsembleCumuls supplement{}, presence = plages({{110, 119}});
    for (int cumul = 90; cumul <= 99; ++cumul)
        (paie.PP_DefHeuresSup.Ensembles[0].test(cumul) ? supplement : presence)[0].set(cumul);

    const auto saisi = [](const F_CST& constante) {
        return (constante.CT_Operande2 & SaisiDansLeBulletin) &&
               constante.CT_Operande1 < Cumul::PremierBis;
    };
    if (!creeGroupe("ABSENCE", "Saisie des heures d'absence", plages({{100, 109}})) ||
        !creeGroupe("SUPPLEMENT", "Saisie des heures supplémentaires", supplement) ||
        !creeGroupe("PRESENCE", "Saisie des heures complémentaires", presence) ||
        !creeGroupe("UTILISATEU", "Saisie des constantes utilisateur",
                    cumulsOu(cumuls,
                             [](const F_CST& constante) {
                                 return constante.CT_Operande1 >= premierUtilisateur &&
                                        constante.CT_Operande1 < premierUtilisateur + 256;
                             })) ||
        !creeGroupe("CUMULIBRES", "Saisie des cumuls libres", plages({{128, 159}, {192, 223}})) ||
        !creeGroupe("INFORGALES", "Saisie des informations générales",
                    cumulsOu(cumuls, [](const F_CST& constante) {
                        const int numero = constante.CT_Operande1;
                        return (numero >= 56 && numero <= 58) || numero == 82;
                    })))
        return false;

    for (int i = 0; i < 9; ++i) {
        if (!paie.PP_Groupes[i].isEmpty() &&
            !creeGroupe("Z000" + QString::number(i + 1), paie.PP_Groupes[i], {groupes.ensembles[i]},
                        0))
            return false;
    }
    if (!creeGroupe("Z0010", paie.PP_GroupeAbsConges,
                    cumulsOu(cumuls,
                             [&](const F_CST& constante) {
                                 const int numero = constante.CT_Operande1;
                                 return saisi(constante) &&
                                        !groupes.dansUnGroupeNomme.test(numero) &&
                                        !groupes.dansUnGroupeSansNom.test(numero);
                             }),
                    0) ||
        !creeGroupe("KELM", "Constantes Kelm", cumulsOu(cumuls, [&](const F_CST& constante) {
                        const int numero = constante.CT_Operande1;
                        return numero <= dernierStandard &&
                               (!saisi(constante) || (groupes.dansUnGroupeSansNom.test(numero) &&
                                                      !groupes.dansUnGroupeNomme.test(numero)));
                    })))
        return false;

    const auto liens = openFile<F_GROUPEBMOD>();
    return each<F_BMOD>([&](F_BMOD& modele) {
        for (const char* code : {"ABSENCE", "SUPPLEMENT", "PRESENCE", "CUMULIBRES", "INFORGALES"}) {
            F_GROUPEBMOD lien;
            lien.BM_BulletinModele = modele.BM_Code;
            lien.GRP_Code = code;
            if (!createIfMissing(liens, lien))
                return journalMiseAJour().refuse(liens);
        }
        return true;
    });
}

bool VER_XKQ_GroupesQuestions()
{
    constexpr int natureVariable = 12;
    const QString autres = groupeExiste("Z0010") ? "Z0010" : "";
    return each<F_QUESTION>([&](F_QUESTION& question) {
        if (question.QUEST_NatureDeLaQuestion != natureVariable)
            return;
        const QString groupe = "Z000" + QString::number(question.QUEST_ancGroupe);
        question.QUEST_Groupe =
            question.QUEST_ancGroupe != 0 && groupeExiste(groupe) ? groupe : autres;
    });
}

bool VER_XKQ_CreeGroupesQuestions()
{
    return each<F_QUESTION>([](F_QUESTION& question) {
        return question.QUEST_Groupe.isEmpty() || creeGroupe(question.QUEST_Groupe, {}, {}, 0);
    });
}

} // namespace ravo::upgrade
