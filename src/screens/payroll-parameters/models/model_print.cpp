#include "screens/payroll-parameters/models/models.h"

#include "datamodel/lines/model_lines.h"
#include "datamodel/records/F_BMOD.h"
#include "screens/company/range_print.h"
#include "screens/payroll-parameters/models/model_groups.h"
#include "screens/payroll-parameters/models/model_line.h"
#include "ui/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int groupeLigne = 211;
constexpr int groupeGroupe = 214;
enum Masque { Sommaire = 12, Detail = 13 };

// Right-justified, so that codes sort as numbers.
QString codeText(int code)
{
    return QString::number(code).rightJustified(5);
}

class EditionModeles : public EditionIntervalle {
public:
    EditionModeles()
    {
        std::vector<Borne> codes;
        for (const F_BMOD& modele : records(modeles_, 1))
            codes.push_back({codeText(modele.BM_Code), modele.BM_Intitule});
        declareRange(codes, [](QString& code, const QString& depart) {
            int numero = code.toInt();
            const bool choisi = BMOD_L_ChoisitModele(numero, depart.toInt());
            code = codeText(numero);
            return choisi;
        });
        bind(groupeOptions, 10, avecLignes_);
        bind(groupeLigne, 20, rubrique_.RU_Rubrique);
        bind(groupeLigne, 21, rubrique_.RU_Intitule);
        bind(groupeLigne, 22, bornes_);
        for (int element = 0; element < std::ssize(elements_); ++element)
            bind(groupeLigne, element + 1, elements_[element]);
        bind(groupeGroupe, 1, groupe_.GRP_Code);
        bind(groupeGroupe, 2, groupe_.GRP_Intitule);

        InitEdition({.groupe = 4, .fichier = modeles_});
        onLevel(0,
                [this, lecture = lectureDuFichier(modeles_, 1, [this] {
                           return inRange(codeText(modeles_->BM_Code));
                       })](DemandeFiche demande) { return readModel(demande, lecture(demande)); });
        onLevel(1, lectureDuTableau(lignes_, [this](const LigneModele& ligne) { showLine(ligne); }),
                [this] {
                    return bornes_.isEmpty() ? Blocs{1} : Blocs{1, 2};
                });
        onLevel(2,
                lectureDuTableau(groupes_, [this](const F_GROUPE& groupe) { groupe_ = groupe; }));
    }

private:
    bool prepare() override
    {
        FixeNumeroMasqueEdition(avecLignes_ ? Detail : Sommaire);
        return true;
    }

    int readModel(DemandeFiche demande, int reponse)
    {
        if (!avecLignes_ || demande == DemandeFiche::NouvellePage || reponse != ReponseFiche::Prete)
            return reponse;
        Class_BulletinModele modele;
        modele.LireFichier(modeles_->BM_CompteurNumero);
        lignes_ = lignesDuModele(modele);
        groupes_ = groupesDuModele(modeles_->BM_Code);
        return demande == DemandeFiche::Suivante ? ReponseFiche::SurNouvellePage : reponse;
    }

    void showLine(const LigneModele& ligne)
    {
        rubrique_ = ligne.rubrique();
        for (int element = 0; element < std::ssize(elements_); ++element)
            elements_[element] = ligne.texte(Element(element));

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
    F_RUB rubrique_;
    std::array<QString, 6> elements_;
    QString bornes_;
    F_GROUPE groupe_;
};

} // namespace

void BMOD_E_EditeBulletinsModeles()
{
    OuvreEcran(EcranEditionModeles, std::make_shared<EditionModeles>());
}

} // namespace ravo
