// The record loop of a report: its steps, and the blocks of each state.
#include "core/report-objects/report_run.h"

#include "core/printing/mask/mask.h"
#include "core/printing/output/print_output.h"

namespace ravo {

namespace {

bool isOwnState(int etat)
{
    return (etat >= Etat::PremierSpecifique && etat <= Etat::DernierSpecifique) ||
           etat == Etat::Cloture;
}

bool headsColumn(int handler)
{
    return handler == 51 || (handler >= 151 && handler <= 154);
}

// Asking the mask itself means that no employee is taken for a column that it does not print.
int columnsOfRunningMask(const QString& masque)
{
    const auto mask =
        openMask(masque.section(u';', 0, 0).trimmed(), GenreDestination(), QNPRINT_ModeCaractere());
    int count = 1;
    if (!mask)
        return count;
    for (const MaskLine& line : mask->lines) {
        const MaskDescriptor& field = line.descriptor;
        const bool isField = field.kind() < MaskKind::Level || field.kind() == MaskKind::Call;
        if (line.type == MaskLine::Descriptor && isField &&
            headsColumn(field.word(MaskDescriptor::Handler)))
            count =
                std::max(count, DeuxChiffresEnNombre(QString::fromLatin1(field.code().data(), 2)));
    }
    return count;
}

} // namespace

int TObjetEditionGA::readPass(DemandeFiche demande)
{
    if (demande == DemandeFiche::NouvellePage) {
        if (!checksOutput())
            abandonne();
        run_->headingDue = true;
        return ReponseFiche::Prete;
    }
    if (demande == DemandeFiche::Premiere) {
        colonnesParPasse = columnsOfRunningMask(masque);
        reachAcceptedRow();
        // A report with nobody still has its one pass.
        if (!takeColumns() && !lignes.empty())
            return ReponseFiche::Fin;
        if (!checksOutput())
            abandonne();
    }
    run_->fieldsSeen.clear();
    nouvellePage = false;
    if (!step())
        return ReponseFiche::Fin;
    return nouvellePage && demande == DemandeFiche::Suivante ? ReponseFiche::SurNouvellePage
                                                             : ReponseFiche::Prete;
}

bool TObjetEditionGA::step()
{
    switch (etat) {
    case Etat::Initial:
        etat = Etat::Debut;
        break;
    case Etat::Debut:
        startPass();
        break;
    case Etat::PremiereFiche:
        etat = Etat::AvantFiches;
        break;
    case Etat::AvantFiches:
        etat = Etat::Fiche;
        break;
    case Etat::Fiche:
        nextRecord();
        break;
    case Etat::TotauxGroupe:
        leaveGroupTotals();
        break;
    case Etat::FinDonnees:
        etat = Etat::TotauxGeneraux;
        break;
    case Etat::TotauxGeneraux:
        etat = Etat::FinGroupe;
        break;
    case Etat::FinGroupe:
        return nextPass();
    case Etat::Remplissage:
        EtapeRemplissage();
        break;
    default:
        return isOwnState(etat) && EtapeSpecifique();
    }
    return true;
}

void TObjetEditionGA::startPass()
{
    totauxGroupe.clear();
    totauxGeneraux.clear();
    montantCourant = 0;
    retenue = false;
    premiereDuGroupe = true;
    finDonnees = !FicheSuivante(true);
    retenue = false; // no group precedes the first record
    etat = finDonnees ? Etat::FinDonnees : Etat::PremiereFiche;
}

void TObjetEditionGA::nextRecord()
{
    montantCourant = 0;
    premiereDuGroupe = false;
    finDonnees = finDonnees || !FicheSuivante(false);
    if (!retenue && !finDonnees)
        EtapeAfficheFiche();
    if (retenue)
        EtapeVersTotauxGroupe();
    else if (finDonnees)
        etat = Etat::FinDonnees;
}

void TObjetEditionGA::leaveGroupTotals()
{
    EtapeRazTotauxGroupe();
    montantCourant = 0;
    if (retenue && !finDonnees)
        finDonnees = !FicheSuivante(false);
    retenue = false;
    premiereDuGroupe = !finDonnees;
    etat = finDonnees ? Etat::FinDonnees : Etat::Fiche;
}

bool TObjetEditionGA::nextPass()
{
    if (!takeColumns())
        return !mustStop() && EtapeFinGroupeSansSuite();
    EtapeFinGroupe();
    return true;
}

void TObjetEditionGA::EtapeFinGroupe()
{
    etat = Etat::Debut;
    const bool atBreak = phase != Phase::Totaux && debutDeRupture && run_->breakStartedPage;
    nouvellePage = std::exchange(changementDeGroupe, false) || pageParGroupe || atBreak;
}

Blocs TObjetEditionGA::blocksOfState()
{
    Blocs blocs;
    if (std::exchange(run_->headingDue, false))
        BlocsDebutImpression(blocs);
    switch (etat) {
    case Etat::Debut:
        BlocsEtatDebut(blocs);
        break;
    case Etat::PremiereFiche:
        BlocsPremiereFiche(blocs);
        break;
    case Etat::Fiche:
        BlocsFiche(blocs);
        break;
    case Etat::FinGroupe:
        blocs.set(BlocEdition::FinGroupe);
        break;
    case Etat::TotauxGroupe:
        blocs.set(BlocEdition::TotauxGroupe);
        break;
    case Etat::TotauxGeneraux:
        blocs.set(BlocEdition::TotauxGeneraux);
        break;
    case Etat::Remplissage:
        blocs.set(BlocEdition::Remplissage);
        break;
    default:
        if (isOwnState(etat))
            BlocsSpecifiques(blocs);
    }
    return blocs;
}

void TObjetEditionGA::BlocsDebutImpression(Blocs& blocs)
{
    blocs.set(BlocEdition::Entete);
    blocs.set(phase == Phase::Totaux ? BlocEdition::EnteteTotaux : BlocEdition::EnteteSalaries);
}

void TObjetEditionGA::BlocsFiche(Blocs& blocs)
{
    if (variante)
        BlocsFicheVariante(blocs);
    else
        blocs.set(BlocEdition::Fiche);
}

bool TObjetEditionGA::premierPassage(const DescripteurChamp& champ)
{
    return run_->fieldsSeen
        .insert({champ.NoFonction, champ.CodeFile, champ.CodeChamp, champ.NomDonnee, champ.Code})
        .second;
}

} // namespace ravo
