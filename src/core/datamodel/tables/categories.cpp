#include "core/datamodel/tables/categories.h"

#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_RENSSAL.h"

#include <algorithm>
#include <array>

namespace ravo {

namespace {
constexpr Byte conventionDeForfait = 4, activiteEnJours = 9;
} // namespace

std::optional<int> typeSelonPCS(const QString& code)
{
    switch (code.isEmpty() ? u' ' : code[0].unicode()) {
    case u'4':
        return TypeCategorie::Intermediaire;
    case u'5':
        return TypeCategorie::Employe;
    case u'6':
        return TypeCategorie::Ouvrier;
    default:
        return std::nullopt;
    }
}

Byte qualificationDe(const F_RENSSAL& fiche)
{
    enum Qualification : Byte {
        OuvrierSpecialise,
        OuvrierQualifie,
        Employe,
        Technicien,
        AgentDeMaitrise,
        Cadre,
        Representant
    };
    static constexpr Byte parTypes[] = {OuvrierSpecialise, Employe, Cadre,          Cadre,
                                        Technicien,        Employe, OuvrierQualifie};
    if (estRepresentant(fiche))
        return Representant;
    const std::size_t type = fiche.FP_CategorielConvention;
    const Byte sienne = type < std::size(parTypes) ? parTypes[type] : Byte(OuvrierSpecialise);
    const QString metier = fiche.FP_DAS_.CodeINSEE.text().left(2);
    if (sienne == OuvrierQualifie && (metier == "67" || metier == "68"))
        return OuvrierSpecialise;
    return sienne == Technicien && metier == "48" ? Byte(AgentDeMaitrise) : sienne;
}

void setTypeDeCategorie(F_ORG& categorie, int type)
{
    struct Parametres {
        Byte statut;
        const char* statutProfessionnel;
        Byte nature, ducs, formation, btp, btpRcp;
    };
    static constexpr Parametres parTypes[] = {
        {3, "90", 3, 1, 0, 0, 0}, {3, "90", 3, 2, 2, 1, 1}, {0, "12", 0, 3, 4, 2, 2},
        {0, "13", 1, 3, 4, 2, 2}, {3, "90", 3, 2, 2, 1, 1}, {3, "02", 3, 2, 2, 1, 1},
        {3, "01", 3, 1, 0, 0, 0},
    };
    const Parametres& parametres = parTypes[std::clamp<int>(type, 0, std::size(parTypes) - 1)];
    categorie.OR_CategorielConvention = Byte(type);
    categorie.OR_StatutCategoriel = parametres.statut;
    categorie.OR_StatutProf = parametres.statutProfessionnel;
    categorie.OR_Nature = parametres.nature;
    categorie.OR_DUCS = parametres.ducs;
    categorie.OR_FormationProfessionnelle = parametres.formation;
    categorie.OR_BTP = parametres.btp;
    categorie.OR_BTP_RCP = parametres.btpRcp;
}

bool statutConnuParSonPCS(const F_RENSSAL& ancienne, const F_RENSSAL& nouvelle)
{
    return ancienne.FP_DAS_.CodeINSEE.isBlank() &&
           ancienne.FP_CategorielConvention == TypeCategorie::Employe &&
           typeSelonPCS(nouvelle.FP_DAS_.CodeINSEE) == int(nouvelle.FP_CategorielConvention);
}

void takeCategorie(F_RENSSAL& fiche, const F_ORG& categorie)
{
    fiche.FP_CategorielConvention = categorie.OR_CategorielConvention;
    fiche.FP_InfosDADSU_.StatutCategoriel = categorie.OR_StatutCategoriel;
    fiche.FP_InfosDADSU_.StatutProf = categorie.OR_StatutProf;
    fiche.FP_DAS_.CategProfessionnelle = categorie.OR_Nature;
    fiche.FP_DUCS_CategorieEffectifs = categorie.OR_DUCS;
    fiche.FP_FORM_CategorieDeclaration = categorie.OR_FormationProfessionnelle;
    fiche.FP_InfosBTP_.CategorieProf = categorie.OR_BTP;
    fiche.FP_CodeTypeAffRetComp = categorie.OR_BTP_RCP;
}

F_ORG statutsDe(const F_RENSSAL& fiche)
{
    F_ORG statuts;
    statuts.OR_CategorielConvention = fiche.FP_CategorielConvention;
    statuts.OR_StatutCategoriel = fiche.FP_InfosDADSU_.StatutCategoriel;
    statuts.OR_StatutProf = fiche.FP_InfosDADSU_.StatutProf;
    statuts.OR_Nature = fiche.FP_DAS_.CategProfessionnelle;
    statuts.OR_DUCS = fiche.FP_DUCS_CategorieEffectifs;
    statuts.OR_FormationProfessionnelle = fiche.FP_FORM_CategorieDeclaration;
    statuts.OR_BTP = fiche.FP_InfosBTP_.CategorieProf;
    statuts.OR_BTP_RCP = fiche.FP_CodeTypeAffRetComp;
    return statuts;
}

void changeExerciceDuTravail(F_RENSSAL& fiche, Byte exercice)
{
    // Full time, part time, intermittent, at home. A season says nothing of its hours.
    constexpr std::array<Byte, 4> conditions{0, 2, 1, 3};
    // The same in the DADS-U, which has seasons too.
    constexpr std::array<Byte, 5> activites{0, 1, 3, 4, 5};
    // One that says something else was chosen apart.
    const auto follow = [&](Byte& copie, const auto& codes) {
        const auto codeOf = [&](Byte code) { return code < codes.size() ? codes[code] : codes[0]; };
        if (copie == codeOf(fiche.FP_ModaliteDExerciceDuTravail))
            copie = codeOf(exercice);
    };
    follow(fiche.FP_DAS_.Cipdz, conditions);
    follow(fiche.FP_InfosDADSU_.CaractActivite, activites);
    fiche.FP_ModaliteDExerciceDuTravail = exercice;
}

void changeModaliteDeLActivite(F_RENSSAL& fiche, Byte modalite)
{
    constexpr Byte tempsPlein = 0;
    Byte& activite = fiche.FP_InfosDADSU_.CaractActivite;
    if (modalite == conventionDeForfait && activite == tempsPlein)
        activite = activiteEnJours;
    else if (modalite != conventionDeForfait && activite == activiteEnJours)
        activite = tempsPlein;
    fiche.FP_ModaliteDeLActivite = modalite;
}

bool estAuForfait(const F_RENSSAL& fiche)
{
    return fiche.FP_ModaliteDeLActivite == conventionDeForfait ||
           fiche.FP_InfosDADSU_.CaractActivite == activiteEnJours;
}

bool estRepresentant(const F_RENSSAL& fiche)
{
    constexpr Byte representant = 5;
    return fiche.FP_ModaliteDeLActivite == representant;
}

bool estIntermittent(const F_RENSSAL& fiche)
{
    constexpr Byte exerciceIntermittent = 2, activiteIntermittente = 1;
    return fiche.FP_ModaliteDExerciceDuTravail == exerciceIntermittent ||
           fiche.FP_ModaliteDeLActivite == activiteIntermittente;
}

bool estSousLesHeuresLegales(double heures)
{
    constexpr double legales = 35 * 52 / 12.0, negligible = 0.01;
    return heures > 0 && heures < legales - negligible;
}

} // namespace ravo
