#include "features/reports/hr/skills/skill_reports.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/runtime/text_forms.h"
#include "core/session/start_up.h"
#include "features/skills/skill_codes.h"
#include "features/skills/skill_lines_editor.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/windows/screen_services.h"

#include <QSet>

namespace ravo {

namespace {

constexpr int choisirLesCompetences = 233;

} // namespace

// --- Who has each skill

bool TObjetEditionCompetencesAcquises::ValideEvenement(const F_SAL& candidat, bool)
{
    return candidat.SA_Etat_Paie != EtatPaie::Parti;
}

void TObjetEditionCompetencesAcquises::CreeEnvironnement()
{
    TObjetEditionCarrieres::CreeEnvironnement();
    std::vector<PlageDeCodes::Code> codes;
    for (const F_TABGCC& code : competences())
        codes.push_back({code.TCC_Code, code.TCC_Intitule});
    competences_.setAllCodes(std::move(codes));
    // Up to the last level that has a name.
    const auto& noms = SocieteCourante->DonneParforGCC()->PGCC_.GCC_.Niveaux;
    for (int niveau = int(noms.size()) - 1; niveau >= 0; --niveau) {
        if (!noms[niveau].isBlank()) {
            niveaux_[1] = Byte(niveau);
            break;
        }
    }
}

void TObjetEditionCompetencesAcquises::EnregistreGestionnaires()
{
    competences_.declare(*this, "competence", [](QString& code, const QString& depart) {
        const auto choisie = TABGCC_L_ChoisitCode(TableCompetences::Competences, code,
                                                  GenreDeCompetence::Tous, depart);
        if (choisie)
            code = choisie->TCC_Code;
        return choisie.has_value();
    });
    bind("memoDe", memos_[0]);
    bind("memoA", memos_[1]);
    bind("niveauDe", niveaux_[0]);
    bind("niveauA", niveaux_[1]);
    for (const int rang : {0, 1}) {
        onValidate(memos_[rang], [this, rang](FieldCall& call) {
            return validateBorne(call, memos_[1 - rang], rang == 0, openTextBefore);
        });
        onValidate(niveaux_[rang], [this, rang](FieldCall& call) {
            return validateBorne(call, niveaux_[1 - rang], rang == 0, numberBefore);
        });
    }

    bindRecord(competence_, "competence");
    bind("matricule", acquise_.matricule);
    bind("nom", nom_);
    bind("niveau", acquise_.niveau);
    bind("ponderation", acquise_.ponderation);
    bind("depuis", acquise_.depuis);
    bind("declaree", acquise_.declaree);
    bind("emploi", emploi_);
    bind("anciennete", anciennete_);
}

bool TObjetEditionCompetencesAcquises::composeRangs()
{
    if (!recueille())
        return false;
    QHash<QString, std::vector<Acquise>> parCode;
    for (const Acquise& acquise : competencesAcquises()) {
        if (acquise.niveau >= niveaux_[0] && acquise.niveau <= niveaux_[1] &&
            selectionnee(acquise.matricule))
            parCode[acquise.code].push_back(acquise);
    }
    for (const F_TABGCC& competence : competences()) {
        const QString memo = competence.TCC_Memo;
        std::vector<Acquise> siennes = parCode.value(competence.TCC_Code);
        if (siennes.empty() || !competences_.contient(competence.TCC_Code) ||
            codeBefore(memo, memos_[0]) || (!memos_[1].isBlank() && codeBefore(memos_[1], memo)))
            continue;
        addRang(Titre, [this, competence] { competence_ = competence; });
        std::ranges::stable_sort(siennes, {}, &Acquise::niveau);
        for (const Acquise& acquise : siennes)
            addRang(Ligne, [this, acquise] {
                const Personne& personne = *selectionnee(acquise.matricule);
                acquise_ = acquise;
                nom_ = personne.nom;
                emploi_ = emploiDe(personne);
                anciennete_ = duree(personne.anciennete);
            });
    }
    return true;
}

// --- Who has all of them

void TObjetCompetencesRecherche::EnregistreGestionnaires()
{
    bind("mode", mode_);
    bind("detail", detail_);
    bind("poste", poste_);
    bind("emploiType", emploiType_);
    bind("libellePoste", libellePoste_);
    bind("libelleEmploiType", libelleEmploiType_);
    onValidate(mode_, [this](FieldCall&) {
        poste_.clear();
        emploiType_.clear();
        libellePoste_.clear();
        libelleEmploiType_.clear();
        return Answer::YesRedisplay;
    });
    onField(poste_, [this](FieldCall& call) { return enterCode(call, GenrePoste::Poste); });
    onField(emploiType_,
            [this](FieldCall& call) { return enterCode(call, GenrePoste::EmploiType); });

    bindRecord(competence_, "competence");
    bind("matricule", acquise_.matricule);
    bind("nom", nom_);
    bind("niveau", acquise_.niveau);
    bind("ponderation", acquise_.ponderation);
    bind("depuis", acquise_.depuis);
    bind("emploi", emploi_);
    bind("origine", origine_);
    MemoryRows::declare(*this, 1, cherchees_,
                        [this](const F_TABGCC& competence) { competence_ = competence; });
}

// The set becomes what the post or the job type needs.
Answer TObjetCompetencesRecherche::enterCode(FieldCall& call, GenrePoste genre)
{
    const bool parPoste = genre == GenrePoste::Poste;
    if (!call.validating()) {
        definitMasqueDesPostes(genre);
        ReformateChamp(call.field);
        return parPoste == (mode_ == 0) ? Answer::Yes : Answer::Disabled;
    }
    const NatureCode nature = parPoste ? NatureCode::Poste : NatureCode::TypeEmploi;
    const Answer answer = controlCode(call, nature);
    if (answer != Answer::YesRedisplay)
        return answer;
    const QString code = call.value.text();
    (parPoste ? libellePoste_ : libelleEmploiType_) = libelleCode(nature, code);
    cherchees_.clear();
    if (!code.trimmed().isEmpty()) {
        for (const F_DESCOMP& exigence : competencesEnregistrees(exigencesDe(genre, code)[0])) {
            if (const F_TABGCC connue = codeDeLaLigne(exigence); !connue.TCC_Code.isBlank())
                cherchees_.push_back(connue);
        }
    }
    return answer;
}

bool TObjetCompetencesRecherche::EvenementCommande(int commande)
{
    if (commande != choisirLesCompetences)
        return false;
    std::vector<F_TABGCC> choisies = TABGCC_L_ChoisitCodes(TableCompetences::Competences);
    if (!choisies.empty())
        cherchees_ = std::move(choisies);
    return true;
}

Lancement TObjetCompetencesRecherche::LanceImpression()
{
    static constexpr const char* masques[2][2] = {{"RecSalS", "RecSalo"},
                                                  {"RecSalETS", "RecSalETo"}};
    masque = masques[mode_ != 0][detail_];
    const QString code = mode_ == 0 ? poste_ : emploiType_;
    origine_ = code.trimmed().isEmpty()
                   ? QString()
                   : code.trimmed() + "  " + (mode_ == 0 ? libellePoste_ : libelleEmploiType_);
    return TObjetEditionCarrieres::LanceImpression();
}

bool TObjetCompetencesRecherche::composeRangs()
{
    enum { Cherchees = 41, Cherchee, FinDesCherchees };
    if (!recueille())
        return false;
    QHash<QString, F_TABGCC> connues;
    for (const F_TABGCC& competence : competences())
        connues[competence.TCC_Code] = competence;
    QSet<QString> voulues;
    for (const F_TABGCC& competence : cherchees_)
        voulues.insert(competence.TCC_Code);

    QHash<QString, std::vector<Acquise>> parSalarie;
    for (const Acquise& acquise : competencesAcquises()) {
        if (selectionnee(acquise.matricule) && connues.contains(acquise.code) &&
            (voulues.isEmpty() || voulues.contains(acquise.code)))
            parSalarie[acquise.matricule].push_back(acquise);
    }

    if (!voulues.isEmpty() || !origine_.isEmpty()) {
        addRang(Cherchees);
        for (const F_TABGCC& competence : cherchees_)
            addRang(Cherchee, [this, competence] { competence_ = competence; });
        addRang(FinDesCherchees);
    }
    bool trouve = false;
    for (const Personne& personne : personnes) {
        const std::vector<Acquise> siennes = parSalarie.value(personne.matricule);
        if (siennes.empty() || std::ssize(siennes) < voulues.size())
            continue;
        trouve = true;
        for (std::size_t rang = 0; rang < (detail_ ? siennes.size() : 1); ++rang) {
            const Acquise acquise = siennes[rang];
            const auto montre = [this, acquise, connue = connues[acquise.code], &personne] {
                acquise_ = acquise;
                competence_ = connue;
                nom_ = personne.nom;
                emploi_ = emploiDe(personne);
            };
            if (rang == 0)
                addRang(Titre, montre);
            if (detail_)
                addRang(Ligne, montre);
        }
    }
    if (!trouve)
        addRang(Total);
    return true;
}

const AtStartUp atStartUp([] {
    registerReport(404, {GenreEdition::CompetencesAcquises, 1217, 0, "CompSui",
                         fabriqueDe<TObjetEditionCompetencesAcquises>});
    registerReport(425, {GenreEdition::RechercheDeCompetences, 7004, 0, "RecSalS",
                         fabriqueDe<TObjetCompetencesRecherche>});
});

} // namespace ravo
