#include "features/month/time/leave_list.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/leave_requests.h"
#include "core/payroll/events/period_rules.h"
#include "core/runtime/amounts.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

constexpr int aTempsPartiel = 2;

} // namespace

// The year, since leave is asked for in advance.
void TObjetConge::CreeEnvironnement()
{
    TObjetEditionRien::CreeEnvironnement();
    if (sousGenre == Apercu) {
        lecture = LireSal::Fiche;
        titre = programText(u"TPSAPC");
        etats_ = Etats::ADeverser;
        modePeriode = ModePeriode::Dates;
        setPeriode(EVT_PeriodeEnregistrement());
        return;
    }
    modePeriode = ModePeriode::Annee;
    CalculePeriodeParDefaut();
}

void TObjetConge::EnregistreGestionnaires()
{
    TObjetEditionRien::EnregistreGestionnaires();
    bind("etats", etats_);
    bind("tempsPartiel", tempsPartiel_);
    onValidate(tempsPartiel_, [this](FieldCall& call) {
        if (call.changed())
            selectionModifiee();
        return Answer::YesRedisplay;
    });
    visibleIf(etats_, [this] { return sousGenre != Apercu; });
    bind("nombre", nombre_);
    bind("validite", validite_);
    bindComputed("reste", [this] { return sansBruit(demande_.CON_NombreCorrige - nombre_); });
    bindComputed("aVerifier", [this] {
        return QString(sansBruit(demande_.CON_NombreCorrige - nombre_) != 0 ? "X" : "");
    });
    bindComputed("aTempsPartiel",
                 [this] { return QString(fiche->FP_DAS_.Cipdz == aTempsPartiel ? "X" : ""); });
    // A request may begin or end with half a day.
    bindComputed("apresMidi",
                 [this] { return demande_.CON_ApresMidi ? programText(u"CAR102") : QString(); });
    bindComputed("matin",
                 [this] { return demande_.CON_Matin ? programText(u"CAR103") : QString(); });
    bindComputed("demandeur", [this] { return nomDuSalarie(demande_.CON_MatriculeDemandeur); });
    bindComputed("responsable", [this] { return nomDuSalarie(demande_.CON_MatriculeResponsable); });
    bindRecord(demande_, "demande");
    bindRecord(nature_, "nature");
}

Lancement TObjetConge::LanceImpression()
{
    masque = sousGenre == Apercu ? "CONGESAPERCU" : "DEMCONGES";
    return TObjetEditionRien::LanceImpression();
}

std::vector<FWF_CONGE> TObjetConge::demandesDe(const F_SAL& candidat)
{
    std::vector<FWF_CONGE> requests;
    for (const auto& [deversees, others] :
         {std::pair(false, Etats::Deversees), {true, Etats::ADeverser}}) {
        if (etats_ == others)
            continue;
        for (const FWF_CONGE& demande :
             demandesDeConge(donnees_.file<FWF_CONGE>(), candidat.SA_Matricule, deversees, fin)) {
            // The transfer takes whatever is late too.
            if (sousGenre == Apercu || contient(periode(), demande.CON_DateFin))
                requests.push_back(demande);
        }
    }
    std::ranges::stable_sort(requests, {},
                             [](const FWF_CONGE& c) { return c.CON_DateDebut.get(); });
    return requests;
}

bool TObjetConge::ValideEvenement(const F_SAL& candidat, bool)
{
    if (tempsPartiel_ && (!LIRE_SAL(apart_, candidat.SA_No_Salarie, LireSal::Fiche) ||
                          apart_.add<F_RENSSAL>()->FP_DAS_.Cipdz != aTempsPartiel))
        return false;
    return !demandesDe(candidat).empty();
}

void TObjetConge::AvantColonneSalarie(Colonne& colonne)
{
    demandes_ = demandesDe(colonne.ligne.salarie);
}

bool TObjetConge::FicheSuivante(bool premiere)
{
    variante = true;
    rang_ = premiere ? 0 : rang_ + 1;
    if (rang_ >= demandes_.size())
        return false;
    demande_ = demandes_[rang_];
    const F_GHR* nature = donnees_.nature(demande_.NE_Code);
    nature_ = nature ? *nature : F_GHR();
    if (sousGenre == Apercu) {
        nombre_ = GHR_NombreADeverser(evaluation(), demande_);
        validite_ = GHR_ValiditeDuConge(evaluation(), demande_);
    }
    return true;
}

void TObjetConge::BlocsFicheVariante(Blocs& blocs)
{
    constexpr int commentaire = 3;
    TObjetEditionRien::BlocsFicheVariante(blocs);
    if (!demande_.CON_Commentaire.isBlank())
        blocs.set(commentaire);
}

QString TObjetConge::nomDuSalarie(const ShortString<10>& matricule)
{
    const auto salaries = apart_.add<F_SAL>();
    return !matricule.isBlank() && found(ChercheSalarie(salaries, matricule))
               ? salaries->SA_Nom.text() + ' ' + salaries->SA_Prenom.text()
               : QString();
}

} // namespace ravo
