// The print of a code table: codes and labels, then the columns that its type has.
#include "features/company/tables/code_table_screens.h"

#include "core/database/company/bases.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/printing/import/exported_line.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "features/company/tables/hr_tables.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_use.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

enum Masque { Imprime = 5, Exporte = 6 };
enum Groupe { Titres = 202, Cellules = 203 };
enum TableDeChoix {
    Natures = 506,
    Risques = 865,
    Organismes = 866,
    Motifs = 867,
    Calculs = 7200,
    Repartitions = 7201,
    Statuts = 7202,
    Durees = 7214
};

// The code, the label, the type's own columns, then what is printed under them.
using Ligne = std::array<QString, 7>;
constexpr int premiereColonnePropre = 2, precisions = 6;

struct Colonne {
    QString titre;
    QString texte;
};

QString oui(bool vrai)
{
    return vrai ? "Oui" : "";
}

QString nombre(int valeur)
{
    return valeur == 0 ? QString() : QString::number(valeur);
}

QString jusqua(double montant)
{
    return montant == 0 ? programText(u"TABSAN") : formatAmount(montant);
}

bool estParCommune(const F_TAB& code)
{
    return code.TA_TypeTable == TypeTable::CodeDUCS && code.TA_CodeASS.text().startsWith('D');
}

QStringList textesDesBits(const QStringList& texts, int bits)
{
    QStringList chosen;
    for (int bit = 0; bit < texts.size(); ++bit) {
        if (bits & 1 << bit)
            chosen << texts[bit];
    }
    return chosen;
}

// What finds no column of its own.
QString precisionsDe(const F_TAB& code)
{
    QStringList texts;
    const auto add = [&](const QString& titre, const auto& valeur) {
        if (!valeur.isEmpty())
            texts << titre + " : " + valeur.text();
    };
    switch (code.TA_TypeTable) {
    case TypeTable::CodeDUCS:
        if (estParCommune(code))
            texts << programText(u"TABCOM");
        texts += textesDesBits(programText(u"TABEDI").split(';'), code.TA_MontantEDI);
        add("CSC", code.TA_Variable.CodeTableLiee);
        break;
    case TypeTable::NatureContrat:
        texts << "Durée : " + LibelleCodeTable(Durees, code.TA_NatureDeContrat + 1).toLower();
        if (code.TA_CompterDansDUE)
            texts << "à déclarer avant l'embauche";
        add("complément", code.TA_Variable.CodeMotifDebutPer);
        add("déclaration de formation", code.TA_CodeCerfa2483);
        break;
    case TypeTable::MotifDepart:
        add("Complément", code.TA_Variable.CodeMotifDebutPer);
        add("retraite", code.TA_CodeDasCRC);
        break;
    default:
        break;
    }
    return texts.join(", ");
}

std::vector<Colonne> colonnesDe(const F_TAB& code)
{
    using namespace TypeTable;
    const auto& variable = code.TA_Variable;
    const Colonne dadsu{"DADS-U", code.TA_CodeDADSU};
    const Colonne bilan{"Bilan social", code.TA_CodeBilanSocial};
    const Colonne chomage{"Chômage", code.TA_CodeASS};
    const Colonne mouvement{"Mouvement", code.TA_CodeMouvement};
    const Colonne coefficient{"Coefficient", formatAmount(variable.Coefficient)};
    switch (code.TA_TypeTable) {
    case MotifAbsence:
        return {dadsu, bilan, chomage};
    case MotifDepart:
    case NatureContrat:
        return {dadsu, bilan, chomage, mouvement};
    case TypeEntree:
        return {dadsu, bilan, chomage, {"Retraite", code.TA_CodeDasCRC}};
    case Nationalite:
        return {{"Pays", variable.CodeTableLiee},
                {"U.E.", oui(code.TA_CodeBilanSocial == "L")},
                mouvement};
    case CodeDUCS:
        return {{"Commune", code.TA_CodeCommune},
                {"Taux nominal", oui(code.TA_TauxNominal)},
                {"Forfait", oui(code.TA_CodeDasCRC == "F")},
                {"Toujours porté", oui(code.TA_CodeASS.text().mid(1) == "F")}};
    case ConditionTravailIrcantec:
        return {coefficient};
    case FonctionEntreprise:
        return {{"Emploi INSEE", code.TA_CodeTableBis}, {"Qualification", variable.CodeTableLiee}};
    case EmploiInsee:
        return {{"CERFA 2483", variable.CodeTableLiee}, {"Code PCS", code.TA_CodeEmploiInsee}};
    case Pays:
        return {{"Code ISO", code.TA_CodeISO2}};
    case RegimeBase:
        return {{"Risque", LibelleCodeTable(Risques, code.TA_TypeRegimeBase + 1)}};
    case OrganismeDestinataire:
        return {{"Nature", LibelleCodeTable(Organismes, code.TA_TypeOrganismeDestinataire + 1)}};
    case MotifPeriode:
        return {{"Motif", LibelleCodeTable(Motifs, code.TA_TypeMotifPeriodeDASU + 1)},
                {"Début", variable.CodeMotifDebutPer},
                {"Fin", variable.CodeMotifFinPer}};
    case CodeCerfa:
        return {{"Ligne", code.TA_CodeCerfa2483}};
    case Commentaire:
        return {{"Mémo", variable.Memo}};
    case CodeUrssaf:
        return {{"Département", variable.Departement}, {"Ville", variable.Ville}};
    case Classification:
        return {{"Convention", QString::number(code.TA_Caisse)}, coefficient};
    case BaseContratSocial:
        return {{"Contrats", LibelleCodeTable(Natures, code.TA_Caisse + 1)}, dadsu};
    default:
        return {};
    }
}

std::vector<Colonne> colonnesDe(const F_TABGRH& code)
{
    using namespace TypeTableGRH;
    const auto& valeurs = code.TG_;
    const Colonne cerfa{"Code 2483", valeurs.CodeCerfa};
    switch (code.TG_TypeTable) {
    case TypeDePret:
        return {{"Sur la paie", oui(valeurs.ImpactPaie)},
                {"Paliers", oui(valeurs.Paliers)},
                {"Différentiel", oui(valeurs.Differentiel)},
                {"Barèmes", oui(valeurs.UtilBaremes)}};
    case Palier:
        return {{"De", formatAmount(valeurs.MontantInfPal)},
                {"À", jusqua(valeurs.MontantSupPal)},
                {"Taux", formatAmount(valeurs.TauxHT)}};
    case Bareme:
        return {{"De", formatAmount(valeurs.MontantInfBar)},
                {"À", jusqua(valeurs.MontantSupBar)},
                {"Mois", QString::number(valeurs.DureeMois)}};
    case AffectationBareme:
        return {{"Affectation", oui(valeurs.AvecAffectation)},
                {"Catégorie", valeurs.AffectCat},
                {"Barème", valeurs.AffectBar}};
    case Garantie:
        return {{"Montant garanti", formatAmount(valeurs.MontantGarant)}};
    case Theme:
        return {{"Domaine", valeurs.Domaine}};
    case TypeConvention:
    case TypeAction:
    case OrganismeFinancement:
        return {cerfa};
    case CadreFonctionnement:
        return {{"Absence", valeurs.NatureAbsenceSociete},
                {"Hors temps", valeurs.NatureHorsTempsTravail},
                cerfa};
    case NatureCout:
        return {{"Regroupement", valeurs.CodeRegroupement},
                {"Répartition", LibelleCodeTable(Repartitions, valeurs.TypeCout + 1)},
                {"Déductible", oui(valeurs.Deductible)},
                cerfa};
    case StatutSouhait:
        return {{"Type", LibelleCodeTable(Statuts, valeurs.TypeStatutSouhait + 1)},
                {"Motif", oui(valeurs.SaisieMotif)},
                {"Délai", oui(valeurs.SaisieDelai)},
                {"Mois de report", nombre(valeurs.NbMoisReport)}};
    default:
        return {};
    }
}

QString precisionsDe(const F_TABGRH& code)
{
    const auto& valeurs = code.TG_;
    if (code.TG_TypeTable == TypeTableGRH::TypeDePret && valeurs.TauxTVA != 0)
        return QString("TVA sur les intérêts : %1 %").arg(formatAmount(valeurs.TauxTVA));
    if (code.TG_TypeTable != TypeTableGRH::NatureCout)
        return {};
    QStringList texts{"Montant : " + LibelleCodeTable(Calculs, valeurs.TypeCalcul + 1).toLower()};
    const QStringList crees = textesDesBits(
        {"dans les stages", "dans les sessions", "pour les participants"},
        (valeurs.CreationAutoStages ? 1 : 0) | (valeurs.CreationAutoSessions ? 2 : 0) |
            (valeurs.CreationAutoParticipants ? 4 : 0));
    if (!crees.isEmpty())
        texts << "créée d'office " + crees.join(", ");
    return texts.join(" ; ");
}

// Those that an export has besides.
std::vector<Colonne> autresColonnesDe(const F_TAB& code)
{
    return {{"Détaillé par commune", oui(estParCommune(code))}};
}

std::vector<Colonne> autresColonnesDe(const F_TABGRH&)
{
    return {};
}

// What begins each line of an export, and tells an import which table it fills.
QString codeExport(int type)
{
    using namespace TypeTable;
    static const std::map<int, QString> others = {{RuptureDUCS, "T0"},
                                                  {FonctionEntreprise, "TA"},
                                                  {EmploiInsee, "TB"},
                                                  {Pays, "TC"},
                                                  {Classification, "TE"}};
    if (type <= FonctionIrcantec)
        return QString("T%1").arg(type + 1);
    return others.contains(type) ? others.at(type) : QString("TD");
}

QString codeExportGRH(int type)
{
    static const QStringList byType =
        QString(
            "G1 G2 G3 G4 G5 G6 G7 G8 G9 GA GB F0 GD F1 GF F2 GH GI GJ GK GL GM F6 F3 F4 F7 F5 F8")
            .split(' ');
    return byType.value(type);
}

class EditionTable : public EditionIntervalle {
public:
    EditionTable(QString titre, QString codeExport)
        : titre_(std::move(titre)), codeExport_(std::move(codeExport))
    {
        bind(groupeOptions, 12, titre_);
        bindGroup(Titres, [this](int numero) { return ValueRef(titres_.at(numero - 1)); });
        bindGroup(Cellules, [this](int numero) { return ValueRef(cellules_.at(numero - 1)); });
        sousTitre = titre_;
        onLevel(0,
                lectureDuTableau(imprimees_,
                                 [this](const Code& code) {
                                     cellules_ = code.cellules;
                                     exportee_ = code.exportee;
                                 }),
                [this] {
                    return cellules_[precisions].isEmpty() || export_ ? Blocs{1} : Blocs{1, 2};
                });
    }

    template <typename R>
    void add(const QString& code, const QString& intitule, const R& fiche)
    {
        Ligne ligne{code, intitule};
        ligne[precisions] = precisionsDe(fiche);
        std::vector<Colonne> colonnes = colonnesDe(fiche);
        for (int rang = premiereColonnePropre; const Colonne& colonne : colonnes) {
            titres_.at(rang) = colonne.titre;
            ligne.at(rang++) = colonne.texte;
        }
        std::ranges::copy(autresColonnesDe(fiche), std::back_inserter(colonnes));
        const auto texte = [&](const QString& titre) {
            const auto own = std::ranges::find(colonnes, titre, &Colonne::titre);
            return own == colonnes.end() ? QString() : own->texte;
        };
        codes_.push_back({ligne, exportees_.ligne(codeExport_, fiche, texte)});
    }

    // Once all the codes are added.
    void chooseWith(std::function<bool(QString&, const QString&)> choisit)
    {
        std::vector<Borne> bornes;
        for (const Code& code : codes_)
            bornes.push_back({code.cellules[0], code.cellules[1]});
        declareRange(bornes, std::move(choisit));
    }

private:
    bool composeRangs() override
    {
        setMasque(4, export_ ? Exporte : Imprime);
        imprimees_ = codes_;
        std::erase_if(imprimees_, [this](const Code& code) { return !inRange(code.cellules[0]); });
        return !imprimees_.empty() || nothingToPrint();
    }

    struct Code {
        Ligne cellules;
        QString exportee;
    };

    QString titre_;
    QString codeExport_;
    LignesExportees exportees_;
    std::vector<Code> codes_;
    std::vector<Code> imprimees_;
    Ligne titres_;
    Ligne cellules_;
};

} // namespace

void TAB_E_ImprimeTable(const TableDeCodes& table)
{
    const auto edition =
        std::make_shared<EditionTable>(titreTable(table.type), codeExport(table.type));
    for (const F_TAB& code : records(openFile<F_TAB>(), table.index())) {
        if (table.contient(code) && !isStub(code.ZR_TA_FlagInfosGenerales))
            edition->add(code.TA_Code, code.TA_Intitule, code);
    }
    edition->chooseWith([table](QString& code, const QString& depart) {
        const std::optional<F_TAB> choisi = TAB_L_ChoisitCode(table, code, depart);
        if (choisi)
            code = choisi->TA_Code;
        return choisi.has_value();
    });
    OuvreEcran(EcranEditionTable, edition);
}

void TABGRH_E_ImprimeTable(int type)
{
    const auto edition = std::make_shared<EditionTable>(titreCodesGRH(type), codeExportGRH(type));
    for (const F_TABGRH& code : records(openFile<F_TABGRH>(), 1)) {
        if (TABGRH_EstDeType(code, type) && !isStub(code.ZR_TG_FlagInfosGenerales))
            edition->add(code.TG_Table, code.TG_Intitule, code);
    }
    edition->chooseWith([type](QString& code, const QString& depart) {
        const std::optional<F_TABGRH> choisi = TABGRH_L_ChoisitCode(type, code, depart);
        if (choisi)
            code = choisi->TG_Table;
        return choisi.has_value();
    });
    OuvreEcran(EcranEditionTable, edition);
}

} // namespace ravo
