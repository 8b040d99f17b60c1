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

int TObjetEdition::LectureFicheImpression(DemandeFiche demande)
{
    if (demande == DemandeFiche::NouvellePage) {
        if (!checksOutput())
            abandonne();
        run_->headingDue = true;
        FinImpression();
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

bool TObjetEdition::step()
{
    switch (etat) {
    case Etat::Initial:
        EtapeReinitialisation();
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
    case Etat::ApresTotauxGroupe:
        leaveGroupTotals();
        break;
    case Etat::TotalDesGroupes:
        etat = Etat::FinDonnees;
        break;
    case Etat::FinDonnees:
        etat = Etat::TotauxGeneraux;
        EtapeTotauxGeneraux();
        break;
    case Etat::TotauxGeneraux:
        EtapeEtat8();
        break;
    case Etat::FinGroupe:
        return nextPass();
    case Etat::Fin:
        etat = Etat::FinGroupe;
        break;
    case Etat::Garde:
        etat = Etat::Debut;
        break;
    case Etat::Remplissage:
        EtapeEtat12();
        break;
    case Etat::Bloc20:
    case Etat::Bloc21:
        etat = Etat::TotauxGeneraux;
        break;
    case Etat::Reprise:
        EtapeReprise();
        break;
    case Etat::Retour:
        EtapeRetourEtat();
        break;
    case Etat::Attente:
    case Etat::Pause:
        etat = etatSauve;
        break;
    case Etat::Bloc30:
        EtapeEtat27();
        break;
    default:
        return isOwnState(etat) && EtapeSpecifique();
    }
    return true;
}

void TObjetEdition::startPass()
{
    totauxGroupe.clear();
    totauxGeneraux.clear();
    montantCourant = 0;
    retenue = false;
    premiereDuGroupe = true;
    finDonnees = !FicheSuivante(true);
    retenue = false; // no group precedes the first record
    if (finDonnees)
        EtapeAucuneFiche();
    else
        EtapePremiereFiche();
    EtapeApresDebut();
}

void TObjetEdition::nextRecord()
{
    EtapeAvantFiche();
    montantCourant = 0;
    premiereDuGroupe = false;
    finDonnees = finDonnees || !FicheSuivante(false);
    if (!retenue && !finDonnees)
        EtapeAfficheFiche();
    if (retenue)
        EtapeVersTotauxGroupe();
    else if (finDonnees)
        EtapeFinDonnees();

    if (etat == Etat::Fiche)
        EtapeConfirmeFiche();
    else if (etat != Etat::Attente)
        EtapeAutreEtat();
    EtapeApresFiche();
}

void TObjetEdition::leaveGroupTotals()
{
    EtapeRazTotauxGroupe();
    montantCourant = 0;
    if (retenue && !finDonnees)
        finDonnees = !FicheSuivante(false);
    retenue = false;
    if (finDonnees)
        return EtapeApresTotauxGroupe();
    premiereDuGroupe = true;
    etat = Etat::Fiche;
}

bool TObjetEdition::nextPass()
{
    AvantChangementGroupe();
    const bool more = takeColumns();
    ApresChangementGroupe();
    if (!more)
        return !mustStop() && EtapeFinGroupeSansSuite();
    EtapeFinGroupe();
    return true;
}

void TObjetEdition::EtapeFinGroupe()
{
    etat = Etat::Debut;
    const bool atBreak = phase != Phase::Totaux && debutDeRupture && run_->breakStartedPage;
    nouvellePage = std::exchange(changementDeGroupe, false) || pageParGroupe || atBreak;
}

Blocs TObjetEdition::ChoixBlocs()
{
    // The states that no report chooses the blocks of.
    static const std::map<int, Blocs> fixed{
        {Etat::Garde, {16}},  {Etat::GardeFinale, {16, 17}},
        {Etat::Bloc20, {20}}, {Etat::Remplissage, {BlocEdition::Remplissage}},
        {Etat::Bloc21, {21}}, {Etat::Reprise, {26}},
        {Etat::Bloc30, {30}}};

    Blocs blocs;
    if (std::exchange(run_->headingDue, false))
        BlocsDebutImpression(blocs);
    switch (etat) {
    case Etat::Debut:
        BlocsEtatDebut(blocs);
        break;
    case Etat::PremiereFiche:
        BlocsPremiereFiche(blocs);
        BlocsPremiereFicheSuite(blocs);
        break;
    case Etat::AvantFiches:
        BlocsEtat29(blocs);
        break;
    case Etat::Fiche:
        BlocsFiche(blocs);
        break;
    case Etat::FinGroupe:
        BlocsFinGroupe(blocs);
        break;
    case Etat::TotauxGroupe:
        BlocsTotauxGroupe(blocs);
        break;
    case Etat::FinDonnees:
        BlocsEtat7(blocs);
        break;
    case Etat::TotauxGeneraux:
        BlocsTotauxGeneraux(blocs);
        break;
    case Etat::Fin:
        BlocsFin(blocs);
        break;
    case Etat::TotalDesGroupes:
        BlocsEtat16(blocs);
        break;
    case Etat::Retour:
        BlocsEtat26(blocs);
        break;
    default:
        if (isOwnState(etat))
            BlocsSpecifiques(blocs);
        else if (const auto own = fixed.find(etat); own != fixed.end())
            blocs |= own->second;
    }
    return blocs;
}

void TObjetEdition::BlocsDebutImpression(Blocs& blocs)
{
    blocs.set(BlocEdition::Entete);
    blocs.set(phase == Phase::Totaux ? BlocEdition::EnteteTotaux : BlocEdition::EnteteSalaries);
}

void TObjetEdition::BlocsFiche(Blocs& blocs)
{
    if (variante)
        BlocsFicheVariante(blocs);
    else
        blocs.set(BlocEdition::Fiche);
}

bool TObjetEdition::premierPassage(const DescripteurChamp& champ)
{
    return run_->fieldsSeen
        .insert({champ.NoFonction, champ.CodeFile, champ.CodeChamp, champ.NomDonnee, champ.Code})
        .second;
}

} // namespace ravo
