#include "features/exchange/rules/exchange.h"

#include "core/database/read_guard.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/full_name.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/stays.h"
#include "core/runtime/program.h"
#include "core/runtime/texts.h"
#include "features/exchange/rules/certificates.h"
#include "features/exchange/rules/company_section.h"
#include "features/exchange/rules/employee_section.h"
#include "features/exchange/rules/payslip_section.h"
#include "features/exchange/rules/stoppages.h"

namespace ravo {
namespace {

class Echange {
public:
    Echange(const DemandeEchange& demande, const QString& chemin)
        : demande_(demande), donnees_(demande, chemin)
    {
        if (demande.arrets && !demande.arrets->isEmpty())
            references_ = periodesDeReference(*demande.arrets);
    }

    EchangeEcrit write()
    {
        const SectionsEchange& sections = demande_.sections;
        const bool avecPaie = donnees_.avecPaie();
        const ReadGuard reads;
        writeEntete();
        if (sections.caisses && avecPaie)
            writeCaisses(donnees_);
        if (sections.etablissements)
            writeEtablissements(donnees_);
        if (sections.salaries)
            writeSalaries();
        writeArrets(donnees_);
        if (avecPaie)
            bulletins_.writeWholePlan();
        if (sections.bulletins)
            writeBulletins();
        if (avecPaie)
            writeEmetteur(donnees_);
        if (avecPaie && sections.montants)
            bulletins_.writeAllDefinitions();
        if (reads.failed())
            ecrit_.echec = "Des données de la société n'ont pas pu être lues.";
        else if (!donnees_.lignes.publie())
            ecrit_.echec = donnees_.lignes.echec();
        return ecrit_;
    }

private:
    void writeEntete()
    {
        enum Texte { NomDuProgramme = 68, Norme = 69, Titre = 244 };
        const F_PSC& societe = parametresSociete();
        donnees_.lignes.write(
            "ENTETE",
            {{"Programme", LibelleCodeC(NomDuProgramme)},
             {"VersionProgramme", VersionProgramme.toString().trimmed()},
             {"VersionFormat", LibelleCodeC(Norme)},
             {"Genre", QString::number(int(demande_.genre))},
             {"Siren", sirenDe(societe.PS_Siret)},
             {"Nic", nicDe(societe.PS_Siret)},
             {"SirenDeclarant", sirenDe(societe.PS_DASCRESiret)},
             {"NicDeclarant", nicDe(societe.PS_DASCRESiret)},
             {"Debut", Exter_DateTexte(demande_.periode.debut)},
             {"Fin", Exter_DateTexte(demande_.periode.fin)},
             {"DerniereDeclaration", Exter_DateTexte(demande_.derniereDeclaration)},
             {"Titre", LibelleCodeC(Titre)}},
            societe);
    }

    // Reads everybody whom the exchange is about, with the period that counts for him, under a line
    // that opens their section.
    void parcourt(const char* section, const std::function<void()>& traite)
    {
        bool premier = true;
        demande_.parcourt([&](const F_SAL& salarie) {
            Periode periode = demande_.periode;
            if (!references_.empty()) {
                const auto reference = references_.find(salarie.SA_No_Salarie);
                if (reference == references_.end())
                    return true;
                periode = reference->second;
            }
            if (salarie_.read(salarie, periode)) {
                if (std::exchange(premier, false))
                    donnees_.lignes.write(section);
                if (demande_.genre == GenreEchange::Attestations)
                    parcourtSejours(traite);
                else
                    traite();
            }
            return donnees_.lignes.erreur().isEmpty() && !bulletins_.sansMontant();
        });
    }

    void parcourtSejours(const std::function<void()>& traite)
    {
        const F_RENSSAL fiche = salarie_.fiche;
        for (const F_RENSSAL& sejour : sejoursAttestes(fiche, demande_.departs)) {
            salarie_.fiche = sejour;
            salarie_.estRevenu =
                sejour.FP_Societe_.DateDEmbauche != fiche.FP_Societe_.DateDEmbauche;
            salarie_.dernierDepart =
                sejour.FP_Societe_.DateDEmbauche == sejourQuitte(fiche).FP_Societe_.DateDEmbauche;
            salarie_.periode = periodeAttestation(salarie_, demande_.derniereDeclaration);
            traite();
        }
    }

    void writeSalaries()
    {
        parcourt("SALARIES", [&] {
            ++ecrit_.salaries;
            salaries_.write();
            if (demande_.genre == GenreEchange::Attestations &&
                salarie_.fiche.FP_Societe_.DateDepart != 0)
                writeOneAttestation();
        });
    }

    void writeOneAttestation()
    {
        const Periode jours = joursAttestes(salarie_);
        if (!salarie_.estRevenu && attendSonBulletin(salarie_.salarie, salarie_.fiche))
            ecrit_.sansDernierBulletin << nomComplet(salarie_.salarie);
        else if (salarie_.dernierDepart)
            ecrit_.attestations.push_back(salarie_.salarie.SA_No_Salarie);
        donnees_.lignes.write("ATTESTATION", {{"Debut", Exter_DateTexte(jours.debut)},
                                              {"Fin", Exter_DateTexte(jours.fin)}});
    }

    void writeBulletins()
    {
        int numero = 0;
        DayNumber written = 0;
        parcourt("BULLETINS", [&] {
            // The years before two departures may have months in common.
            Periode& periode = salarie_.periode;
            if (numero == salarie_.salarie.SA_No_Salarie)
                periode.debut = std::max(periode.debut, DayNumber(written + 1));
            numero = salarie_.salarie.SA_No_Salarie;
            written = periode.fin;
            bulletins_.writeBulletins(salarie_);
        });
        ecrit_.bulletins = bulletins_.bulletins();
        ecrit_.sansMontant = bulletins_.sansMontant();
    }

    const DemandeEchange& demande_;
    DonneesEchange donnees_;
    SalarieEchange salarie_;
    SectionSalaries salaries_{donnees_, salarie_};
    SectionBulletins bulletins_{donnees_};
    std::map<int, Periode> references_; // of the stoppages, by employee
    EchangeEcrit ecrit_;
};

} // namespace

EchangeEcrit writeEchange(const DemandeEchange& demande, const QString& chemin)
{
    return Echange(demande, chemin).write();
}

} // namespace ravo
