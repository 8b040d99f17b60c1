#include "features/reports/hr/post_history.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/skills/posts.h"
#include "core/runtime/texts.h"
#include "core/session/start_up.h"
#include "toolkit/launcher/report_screen.h"

namespace ravo {

namespace {

enum TypePoste : Byte { EmploiType, Poste };

} // namespace

void TObjetHistoriqueDesPostes::CreeEnvironnement()
{
    TObjetEditionRien::CreeEnvironnement();
    modePeriode = ModePeriode::Annee;
    CalculePeriodeParDefaut();
    lecture = LireSal::Fiche;
}

void TObjetHistoriqueDesPostes::EnregistreGestionnaires()
{
    TObjetEditionRien::EnregistreGestionnaires();
    bind("mode", mode_);
    bind("detail", detail_);
    bind("entretiens", entretiens_);
    for (const FieldKey& champ : {FieldKey(mode_), FieldKey(detail_)})
        onValidate(champ, [](FieldCall&) { return Answer::YesRedisplay; });
    enabledIf(detail_, [this] { return mode_ == Mode::Postes; });
    enabledIf(entretiens_, [this] { return mode_ == Mode::Postes && detail_; });

    bindRecord(occupe_, "occupe");
    bindComputed("superieur", [this] { return superieur(); });
    bindComputed("salaireDebut", [this] { return salaire(true); });
    bindComputed("salaireFin", [this] { return salaire(false); });
    bindComputed("entretien", [this] {
        const Day date = entretien_->ECC_DateEntretien;
        return date == 0 ? programText(u"POSSAN") : programText(u"POSENT").arg(FormateDate(date));
    });
    bindComputed("anciennete", [this] {
        return anneesEtMois(int(ficheAuJour(*fiche, fin).FP_Conges_.AncienneteSociete));
    });
}

Lancement TObjetHistoriqueDesPostes::LanceImpression()
{
    masque = mode_ == Mode::Remunerations ? "HisRem"
             : !detail_                   ? "HisPos"
             : entretiens_                ? "HisPosDC"
                                          : "HisPosD";
    return TObjetEditionRien::LanceImpression();
}

std::vector<F_HST_POSTE> TObjetHistoriqueDesPostes::postesDe(const F_RENSSAL& personne)
{
    std::vector<F_HST_POSTE> held;
    for (auto [row, isLast] : postesOccupes(personne) | std::views::reverse) {
        if (isBefore(fin, isLast ? row.APO_DateDebut : row.APO_Date) ||
            isBefore(row.APO_Date, debut))
            continue;
        if (row.APO_Date == DateSansFin)
            row.APO_Date = 0;
        held.push_back(row);
    }
    return held;
}

bool TObjetHistoriqueDesPostes::ValideEvenement(const F_SAL& candidat, bool)
{
    LIRE_SAL(apart_, candidat.SA_No_Salarie, LireSal::Fiche);
    return !postesDe(*apart_.add<F_RENSSAL>()).empty();
}

void TObjetHistoriqueDesPostes::AvantColonneSalarie(Colonne&)
{
    postes_ = postesDe(*fiche);
}

bool TObjetHistoriqueDesPostes::FicheSuivante(bool premiere)
{
    variante = true;
    rang_ = premiere ? 0 : rang_ + 1;
    if (rang_ >= postes_.size())
        return false;
    occupe_ = postes_[rang_];
    readPoste();
    readEntretien();
    return true;
}

void TObjetHistoriqueDesPostes::readPoste()
{
    const bool isPost = !occupe_.PCC_Poste.isBlank();
    const QString code = isPost ? occupe_.PCC_Poste.text() : occupe_.APO_EmploiType.text();
    PrepareClePoste(*poste_, isPost ? Poste : EmploiType, code);
    if (!found(SCHERCHER(poste_, 1))) {
        SVIDER(poste_);
        poste_->PCC_Poste = code;
    }
}

// The last one that he had in the post.
void TObjetHistoriqueDesPostes::readEntretien()
{
    F_ENTREVAL last;
    PrepareCleEntretien(*entretien_, occupe_.SA_Matricule, occupe_.APO_DateDebut);
    for (const F_ENTREVAL& interview : recordsOf(entretien_, 1, &F_ENTREVAL::SA_Matricule)) {
        if (occupe_.APO_Date != 0 && isBefore(occupe_.APO_Date, interview.ECC_DateEntretien))
            break;
        last = interview;
    }
    *entretien_ = last;
}

// Of the post that is held now, whoever holds the one above it.
QString TObjetHistoriqueDesPostes::superieur()
{
    QString matricule = occupe_.APO_MatriculeSuperieurHie;
    const QString above = poste_->PCC_CodePere;
    if (occupe_.APO_Date == 0 && poste_->PCC_Type == Poste && !above.isEmpty()) {
        const auto holder = apart_.add<F_RENSSAL>();
        PrepareCleFichePersonnelPoste(*holder, above);
        if (found(SCHERCHER(holder, 4)))
            matricule = holder->SA_Matricule;
    }
    const auto chief = apart_.add<F_SAL>();
    return !matricule.isEmpty() && found(ChercheSalarie(chief, matricule))
               ? chief->SA_Nom.text() + ' ' + chief->SA_Prenom.text()
               : QString();
}

double TObjetHistoriqueDesPostes::salaire(bool premier)
{
    const DayNumber end = occupe_.APO_Date != 0 ? occupe_.APO_Date.get()
                                                : SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    const auto paid = apart_.add<F_HCUM>();
    PrepareCleHistoConstante(*paid, fiche->SA_No_Salarie, Cumul::SalaireMensuel,
                             occupe_.APO_DateDebut, 0);
    double amount = 0;
    for (const F_HCUM& line : recordsOf(paid, 1, &F_HCUM::SA_No_Salarie, &F_HCUM::HU_Constante)) {
        if (isBefore(end, line.HU_Date))
            break;
        amount = line.HU_ValeurCumul;
        if (premier)
            break;
    }
    return amount;
}

const AtStartUp atStartUp([] {
    registerReport(407, {GenreEdition::HistoriqueDesPostes, 5409, 0, "HisPos",
                         fabriqueDe<TObjetHistoriqueDesPostes>});
});

} // namespace ravo
