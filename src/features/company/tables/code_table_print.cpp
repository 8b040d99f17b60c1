// The print of a code table: codes and labels, then the columns that its type has.
#include "features/company/tables/code_table_screens.h"

#include "core/database/company/bases.h"
#include "core/datamodel/tables/code_tables.h"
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
enum TableDeChoix { Natures = 506, Risques = 865, Organismes = 866 };

// The code, the label, the type's own columns, what is printed under them, then what only an export
// has.
using Ligne = std::array<QString, 9>;
constexpr int premiereColonnePropre = 2, precisions = 6, exportees = 7;

struct Colonne {
    QString titre;
    QString texte;
};

QString oui(bool vrai)
{
    return vrai ? "Oui" : "";
}

bool estParCommune(const F_TAB& code)
{
    return code.TA_TypeTable == TypeTable::CodeDUCS && code.TA_CodeASS.text().startsWith('D');
}

// What a declaration code is declared with: the bits of TA_MontantEDI.
QString precisionsDe(const F_TAB& code)
{
    if (code.TA_TypeTable != TypeTable::CodeDUCS)
        return {};
    QStringList texts;
    if (estParCommune(code))
        texts << programText(u"TABCOM");
    const QStringList declared = programText(u"TABEDI").split(';');
    for (int bit = 0; bit < declared.size(); ++bit) {
        if (code.TA_MontantEDI & 1 << bit)
            texts << declared[bit];
    }
    return texts.join(", ");
}

// The fund that a code belongs to, without which it cannot be imported again.
QStringList exporteesDe(const F_TAB& code)
{
    const bool deCaisse =
        code.TA_TypeTable == TypeTable::CodeDUCS || code.TA_TypeTable == TypeTable::RuptureDUCS;
    return {deCaisse ? QString::number(code.TA_Caisse) : QString(), oui(estParCommune(code))};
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
        return {{"Début", variable.CodeMotifDebutPer}, {"Fin", variable.CodeMotifFinPer}};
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
    switch (code.TG_TypeTable) {
    case TypeTableGRH::TypeDePret:
        return {{"Sur la paie", oui(code.TG_.ImpactPaie)},
                {"Paliers", oui(code.TG_.Paliers)},
                {"Différentiel", oui(code.TG_.Differentiel)},
                {"Barèmes", oui(code.TG_.UtilBaremes)}};
    case TypeTableGRH::AffectationBareme:
        return {{"Affectation", oui(code.TG_.AvecAffectation)}};
    default:
        return {};
    }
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
    return others.contains(type) ? others.at(type) : QString();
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
        bind(groupeOptions, 13, codeExport_);
        bindGroup(Titres, [this](int numero) { return ValueRef(titres_.at(numero - 1)); });
        bindGroup(Cellules, [this](int numero) { return ValueRef(cellules_.at(numero - 1)); });
        sousTitre = titre_;
        onLevel(0, lectureDuTableau(imprimees_, [this](const Ligne& ligne) { cellules_ = ligne; }),
                [this] {
                    return cellules_[precisions].isEmpty() || export_ ? Blocs{1} : Blocs{1, 2};
                });
    }

    void add(const QString& code, const QString& intitule, const std::vector<Colonne>& colonnes,
             const QString& suite = {}, const QStringList& enPlus = {})
    {
        Ligne& ligne = lignes_.emplace_back(Ligne{code, intitule});
        ligne[precisions] = suite;
        std::ranges::copy(enPlus, ligne.begin() + exportees);
        for (int rang = premiereColonnePropre; const Colonne& colonne : colonnes) {
            titres_.at(rang) = colonne.titre;
            ligne.at(rang++) = colonne.texte;
        }
    }

    // Once all the codes are added.
    void chooseWith(std::function<bool(QString&, const QString&)> choisit)
    {
        std::vector<Borne> bornes;
        for (const Ligne& ligne : lignes_)
            bornes.push_back({ligne[0], ligne[1]});
        declareRange(bornes, std::move(choisit));
    }

private:
    bool composeRangs() override
    {
        setMasque(4, export_ ? Exporte : Imprime);
        imprimees_ = lignes_;
        std::erase_if(imprimees_, [this](const Ligne& ligne) { return !inRange(ligne[0]); });
        return !imprimees_.empty() || nothingToPrint();
    }

    QString titre_;
    QString codeExport_;
    std::vector<Ligne> lignes_;
    std::vector<Ligne> imprimees_;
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
            edition->add(code.TA_Code, code.TA_Intitule, colonnesDe(code), precisionsDe(code),
                         exporteesDe(code));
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
            edition->add(code.TG_Table, code.TG_Intitule, colonnesDe(code));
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
