#include "features/reports/hr/skills/post_reports.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/employees/history_rows.h"
#include "core/runtime/dates.h"
#include "core/session/start_up.h"
#include "features/skills/posts.h"
#include "features/skills/skill_codes.h"
#include "features/skills/skill_lines_editor.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/screens/lists/memory_rows.h"

namespace ravo {

namespace {

constexpr int choisirLesCompetences = 233;

} // namespace

// --- What posts and job types need

bool TObjetEditionCompetencesRequises::ValideEvenement(const F_SAL& candidat, bool)
{
    return candidat.SA_Etat_Paie != EtatPaie::Parti;
}

void TObjetEditionCompetencesRequises::CreeEnvironnement()
{
    TObjetEditionCarrieres::CreeEnvironnement();
    postes_.setAllCodes(codesDesPostes(GenrePoste::Poste));
    types_.setAllCodes(codesDesPostes(GenrePoste::EmploiType));
}

void TObjetEditionCompetencesRequises::EnregistreGestionnaires()
{
    bind("emploisTypes", emploisTypes_);
    bind("sansTitulaire", sansTitulaire_);
    bind("pageParPoste", pageParPoste_);
    postes_.declare(*this, "poste", choixDePoste(GenrePoste::Poste));
    postes_.active = [this] { return !emploisTypes_; };
    types_.declare(*this, "type", choixDePoste(GenrePoste::EmploiType));
    types_.active = [this] { return emploisTypes_ != 0; };
    onValidate(emploisTypes_, [](FieldCall&) { return Answer::YesRedisplay; });
    enabledIf(sansTitulaire_, [this] { return !emploisTypes_; });

    bindRecord(poste_);
    bind("matricule", titulaire_.matricule);
    bind("nom", titulaire_.nom);
    bind("depuis", depuis_);
    bindRecord(exigence_.ligne, "exigence");
    bindRecord(exigence_.code, "competence");
    bindComputed("emploiType",
                 [this] { return titreDe(GenrePoste::EmploiType, poste_.PCC_EmploiType); });
    bindComputed("niveauAcquis", [this] { return acquise_ ? acquise_->niveau : 0; });
    bindComputed("ponderationAcquise", [this] { return acquise_ ? acquise_->ponderation : 0; });
    bind("totalRequis", totalRequis_);
    bind("totalAcquis", totalAcquis_);
    enum { SiAcquise = 811, SiExigence = 814 };
    onField(SiAcquise, [this](FieldCall&) { return yesIf(acquise_.has_value()); });
    onField(SiExigence, [this](FieldCall&) { return yesIf(!exigence_.ligne.CCC_Code.isBlank()); });
}

Lancement TObjetEditionCompetencesRequises::LanceImpression()
{
    masque = emploisTypes_ ? "ComEmpType" : "ComPoste";
    return TObjetEditionCarrieres::LanceImpression();
}

std::vector<TObjetEditionCompetencesRequises::Exigence>
TObjetEditionCompetencesRequises::exigences(GenrePoste genre, const QString& code)
{
    std::vector<Exigence> toutes;
    for (const F_DESCOMP& ligne : competencesEnregistrees(exigencesDe(genre, code)[0]))
        toutes.push_back({ligne, codeDeLaLigne(ligne)});
    return toutes;
}

// The latest change of post that his history knows, else his hiring.
Day TObjetEditionCompetencesRequises::depuisDansPoste(const Personne& personne) const
{
    Day depuis = personne.embauche;
    const auto passes = openFile<F_HST_POSTE>();
    PrepareCleHistoriquePoste(*passes, personne.matricule, Jour31Decembre1979);
    for (const F_HST_POSTE& passe : recordsOf(passes, 1, &F_HST_POSTE::SA_Matricule)) {
        const bool leMeme = passe.PCC_Poste.text() == personne.poste;
        const Day change = premierJourHistorique(TypeHistorique::Poste, personne.matricule,
                                                 leMeme ? passe.APO_DateDebut : passe.APO_Date);
        if (change != 0 && isBefore(depuis, change))
            depuis = change;
    }
    return depuis;
}

void TObjetEditionCompetencesRequises::composePoste(const F_POSTE& poste,
                                                    const QHash<QString, Acquise>& acquises)
{
    const std::vector<Exigence> requises = exigences(GenrePoste::Poste, poste.PCC_Poste);
    std::vector<Personne> titulaires;
    for (const Personne& personne : personnes) {
        if (poste.PCC_Poste == personne.poste)
            titulaires.push_back(personne);
    }
    if (titulaires.empty() && sansTitulaire_)
        titulaires.emplace_back();
    if (requises.empty())
        return;
    for (const Personne& titulaire : titulaires) {
        const bool premier = &titulaire == &titulaires.front();
        addRang(
            Titre,
            [=, this] {
                poste_ = poste;
                titulaire_ = titulaire;
                depuis_ = titulaire.matricule.isEmpty() ? Day() : depuisDansPoste(titulaire);
            },
            pageParPoste_ && premier);
        int requis = 0;
        int acquis = 0;
        for (const Exigence& exigence : requises) {
            const auto sienne =
                acquises.constFind(titulaire.matricule + '|' + exigence.ligne.CCC_Code.text());
            const std::optional<Acquise> acquise =
                sienne == acquises.constEnd() ? std::nullopt : std::optional(*sienne);
            requis += exigence.ligne.CCC_Ponderation;
            acquis += acquise ? acquise->ponderation : 0;
            addRang(Ligne, [=, this] {
                exigence_ = exigence;
                acquise_ = acquise;
            });
        }
        addRang(Total, [=, this] {
            totalRequis_ = requis;
            totalAcquis_ = acquis;
        });
    }
}

// What it needs on the left, whoever has it on the right.
void TObjetEditionCompetencesRequises::composeEmploiType(const F_POSTE& type)
{
    const std::vector<Exigence> requises = exigences(GenrePoste::EmploiType, type.PCC_Poste);
    std::vector<Personne> titulaires;
    for (const Personne& personne : personnes) {
        if (type.PCC_Poste == personne.emploiType)
            titulaires.push_back(personne);
    }
    const std::size_t lignes = std::max(requises.size(), titulaires.size());
    if (lignes == 0)
        return;
    addRang(
        Titre, [=, this] { poste_ = type; }, pageParPoste_);
    int requis = 0;
    for (std::size_t rang = 0; rang < lignes; ++rang) {
        const Exigence exigence = rang < requises.size() ? requises[rang] : Exigence();
        const Personne titulaire = rang < titulaires.size() ? titulaires[rang] : Personne();
        requis += exigence.ligne.CCC_Ponderation;
        addRang(Ligne, [=, this] {
            exigence_ = exigence;
            titulaire_ = titulaire;
            depuis_ = titulaire.matricule.isEmpty() ? Day() : depuisDansPoste(titulaire);
        });
    }
    addRang(Total, [=, this] { totalRequis_ = requis; });
}

bool TObjetEditionCompetencesRequises::composeRangs()
{
    if (!recueille())
        return false;
    if (emploisTypes_) {
        for (const F_POSTE& type : tousLesPostes(GenrePoste::EmploiType)) {
            if (types_.contient(type.PCC_Poste))
                composeEmploiType(type);
        }
        return true;
    }
    QHash<QString, Acquise> acquises;
    for (const Acquise& acquise : competencesAcquises())
        acquises[acquise.matricule + '|' + acquise.code] = acquise;
    for (const F_POSTE& poste : tousLesPostes(GenrePoste::Poste)) {
        if (postes_.contient(poste.PCC_Poste))
            composePoste(poste, acquises);
    }
    return true;
}

// --- Vacant posts

void TObjetPostesVacants::CreeEnvironnement()
{
    TObjetEditionCarrieres::CreeEnvironnement();
    surSelection = false;
    modePeriode = ModePeriode::Mois;
    CalculePeriodeParDefaut();
    postes_.setAllCodes(codesDesPostes(GenrePoste::Poste));
    types_.setAllCodes(codesDesPostes(GenrePoste::EmploiType));
    types_.facultative = true;
    types_.set({}, {});
}

void TObjetPostesVacants::EnregistreGestionnaires()
{
    postes_.declare(*this, "poste", choixDePoste(GenrePoste::Poste));
    types_.declare(*this, "type", choixDePoste(GenrePoste::EmploiType));
    bindRecord(competence_, "competence");
    MemoryRows::declare(*this, 1, cherchees_,
                        [this](const F_TABGCC& competence) { competence_ = competence; });
    bindRecord(poste_);
    bind("emploiType", emploiType_);
    bind("superieur", superieur_);
    bind("vacance", vacance_);
}

bool TObjetPostesVacants::EvenementCommande(int commande)
{
    if (commande != choisirLesCompetences)
        return false;
    cherchees_ = TABGCC_L_ChoisitCodes(TableCompetences::Competences);
    return true;
}

bool TObjetPostesVacants::composeRangs()
{
    const auto demande = [this](const F_POSTE& poste) {
        if (cherchees_.empty())
            return true;
        const auto requises =
            competencesEnregistrees(exigencesDe(GenrePoste::Poste, poste.PCC_Poste)[0]);
        return std::ranges::all_of(cherchees_, [&](const F_TABGCC& code) {
            return std::ranges::find(requises, code.TCC_Code, &F_DESCOMP::CCC_Code) !=
                   requises.end();
        });
    };
    for (const F_POSTE& poste : tousLesPostes(GenrePoste::Poste)) {
        const std::optional<Day> vacance = vacanceDuPoste(poste);
        if (!vacance || !postes_.contient(poste.PCC_Poste) ||
            !types_.contient(poste.PCC_EmploiType) || !demande(poste))
            continue;
        addRang(Ligne, [=, this] {
            poste_ = poste;
            vacance_ = *vacance;
            emploiType_ = titreDe(GenrePoste::EmploiType, poste.PCC_EmploiType);
            superieur_ = titreDe(GenrePoste::Poste, poste.PCC_CodePere);
        });
    }
    return true;
}

const AtStartUp atStartUp([] {
    registerReport(405, {GenreEdition::CompetencesRequises, 1218, 0, "ComPoste",
                         fabriqueDe<TObjetEditionCompetencesRequises>});
    registerReport(
        452, {GenreEdition::PostesVacants, 7005, 0, "PosVac", fabriqueDe<TObjetPostesVacants>});
});

} // namespace ravo
