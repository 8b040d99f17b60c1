#include "features/parameters/models/models.h"

#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/payroll/parameters/model_groups.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "features/parameters/models/model_line.h"
#include "toolkit/common/range_print.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int groupeLigne = 211;
constexpr int groupeGroupe = 214;
constexpr int tableTypesDeSalaire = 1704;
constexpr int tablePresentations = 7623;
enum Masque { Exporte = 9, Sommaire = 12, Detail = 13 };

class EditionModeles : public EditionIntervalle {
public:
    EditionModeles()
    {
        std::vector<Borne> codes;
        for (const F_BMOD& modele : records(modeles_, 1))
            codes.push_back({numberCode(modele.BM_Code), modele.BM_Intitule});
        declareRange(codes, [](QString& code, const QString& depart) {
            int numero = code.toInt();
            const bool choisi = BMOD_L_ChoisitModele(numero, depart.toInt());
            code = numberCode(numero);
            return choisi;
        });
        bind(groupeOptions, 10, avecLignes_);
        bind(groupeOptions, 12, typeDeSalaire_);
        bind(groupeOptions, 13, presentation_);
        bind(groupeOptions, 14, suite_);
        bind(groupeOptions, 15, modification_);
        ligne_.bindIn(*this, groupeLigne);
        bind(groupeLigne, 22, bornes_);
        bind(groupeGroupe, 1, groupe_.GRP_Code);
        bind(groupeGroupe, 2, groupe_.GRP_Intitule);

        onLevel(
            0,
            [this, lecture = lectureDuFichier(
                       modeles_, 1, [this] { return inRange(numberCode(modeles_->BM_Code)); })](
                DemandeFiche demande) { return readModel(demande, lecture(demande)); },
            [this] {
                return avecLignes_ ? Blocs{2, 3} : suite_.isEmpty() ? Blocs{1} : Blocs{1, 4};
            });
        onLevel(1, lectureDuTableau(lignes_, [this](const LigneModele& ligne) { showLine(ligne); }),
                [this] {
                    return bornes_.isEmpty() ? Blocs{1} : Blocs{1, 2};
                });
        onLevel(2,
                lectureDuTableau(groupes_, [this](const F_GROUPE& groupe) { groupe_ = groupe; }));
    }

private:
    bool composeRangs() override
    {
        setMasque(4, export_ ? Exporte : avecLignes_ ? Detail : Sommaire);
        return hasRecord(SPREMIERE(modeles_, 1)) || nothingToPrint();
    }

    int readModel(DemandeFiche demande, int reponse)
    {
        typeDeSalaire_ = LibelleCodeTable(tableTypesDeSalaire, modeles_->BM_Type + 1);
        presentation_ = (LibelleCodeTable(tablePresentations, modeles_->BM_ChoixTypeBulletin + 1) +
                         ' ' + modeles_->BM_CodeBulletinPerso)
                            .trimmed();
        modification_ = modeles_->BM_DateModification == 0
                            ? QString()
                            : ", modifié le " + FormateDate(modeles_->BM_DateModification);
        suite_ = (modeles_->BM_Commentaire[1] + ' ' + modeles_->BM_Commentaire03).trimmed();
        if (!avecLignes_ || demande == DemandeFiche::NouvellePage || reponse != ReponseFiche::Prete)
            return reponse;
        Class_BulletinModele modele;
        modele.LireFichier(modeles_->BM_CompteurNumero);
        lignes_ = lignesDuModele(modele);
        groupes_ = groupesDuModele(modeles_->BM_Code);
        return demande == DemandeFiche::Suivante && !export_ ? ReponseFiche::SurNouvellePage
                                                             : reponse;
    }

    void showLine(const LigneModele& ligne)
    {
        ligne_.show(ligne);

        QStringList bornes;
        for (const auto& [element, nom] : {std::pair(Element::BaseCotisation, "assiette "),
                                           {Element::Plancher, "plancher "},
                                           {Element::Plafond, "plafond "},
                                           {Element::RapportTB, "rapport TB "},
                                           {Element::RapportTC, "rapport TC "}}) {
            if (const QString texte = ligne.texte(element); !texte.isEmpty())
                bornes << nom + texte;
        }
        bornes_ = bornes.join(", ");
    }

    File<F_BMOD> modeles_ = files().add<F_BMOD>();
    bool avecLignes_ = false;
    std::vector<LigneModele> lignes_;
    std::vector<F_GROUPE> groupes_;
    LigneAffichee ligne_;
    QString bornes_;
    QString typeDeSalaire_;
    QString presentation_;
    QString modification_;
    QString suite_; // of the first comment
    F_GROUPE groupe_;
};

} // namespace

void BMOD_E_EditeBulletinsModeles()
{
    OuvreEcran(EcranEditionModeles, std::make_shared<EditionModeles>());
}

} // namespace ravo
