// The counts, the buttons and the summaries of his sub-files, on the pages of the employee record.
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_LANGUE_SALARIE.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/records/F_TABGCC.h"
#include "core/payroll/documents/record_lines.h"
#include "core/payroll/staff/sub_files.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "features/employees/record/employee_record.h"
#include "features/employees/sub-files/sub_file_screens.h"

namespace ravo {
namespace {

using namespace CommandeFiche;

constexpr int messageNombreReduit = 917;

template <class R>
std::vector<R> annexesDe(FileOwner& owner, int genre, const QString& matricule)
{
    const File<R> file(DonneFichierAnnexe(owner, genre));
    std::vector<R> annexes;
    for (const RecordNumber number : annexesDuSalarie(owner, genre, matricule)) {
        if (hasRecord(readRecord(file, number)))
            annexes.push_back(*file);
    }
    return annexes;
}

} // namespace

void FicheSalarie::declareAnnexes()
{
    constexpr std::pair<int, int> listes[] = {{Enfants, Annexe::Enfants},
                                              {Employeurs, Annexe::Employeurs},
                                              {Diplomes, Annexe::Diplomes},
                                              {Permis, Annexe::Permis}};
    for (const auto& [commande, genre] : listes) {
        FIN_STD_DeclareCommande(commande, [this, genre = genre] {
            if (exigeMatricule())
                openAnnexe(genre);
            return ScreenAnswer::Redisplay;
        });
    }

    const struct {
        Byte& champ;
        int genre, question;
    } nombres[] = {{personnel_.FP_NbFichesENF, Annexe::Enfants, 115},
                   {personnel_.FP_Salaire_.NbMultiEmployeur, Annexe::Employeurs, 116},
                   {personnel_.FP_NbPermis, Annexe::Permis, 117}};
    for (const auto& nombre : nombres) {
        onField(nombre.champ,
                {.enter = [this](FieldCall&) { return yesIf(!personnel_.SA_Matricule.isBlank()); },
                 .validate =
                     [this, nombre](FieldCall& call) {
                         return enterNombreAnnexes(call, nombre.genre, nombre.question);
                     }});
    }
}

void FicheSalarie::openAnnexe(int genre)
{
    const int nombre = *compteurAnnexes(personnel_, genre);
    const bool missing = std::ssize(annexesDuSalarie(*this, genre, personnel_.SA_Matricule)) <
                         std::min(nombre, maximumAnnexes(genre));
    if (missing && FIN_STD_FicheModifiable()) {
        if (!completeAnnexes(*this, genre, personnel_, nombre))
            return bip_erreur();
        annexesModifiees_ = true;
    }
    if (openListeAnnexe(genre, personnel_, FIN_STD_FicheModifiable()))
        annexesModifiees_ = true;
    if (FIN_STD_FicheModifiable())
        raiseDeclared(personnel_, genre);
}

Answer FicheSalarie::enterNombreAnnexes(FieldCall& call, int genre, int question)
{
    if (!call.changed())
        return Answer::Yes;
    const int nombre = int(call.value.integer());
    Byte& compteur = *compteurAnnexes(personnel_, genre);
    if (nombre > maximumAnnexes(genre)) {
        MAIN_AfficheMessage(Boite::Information, MessageStandard::NombreTropGrand,
                            QString::number(maximumAnnexes(genre)));
        return Answer::No;
    }

    if (nombre == 0) {
        if (MAIN_AfficheMessage(Boite::Question, question) != Reponse::Oui ||
            !SupprimeAnnexes(*this, genre, personnel_.SA_Matricule, true))
            return Answer::No;
        compteur = 0;
    } else if (nombre < call.field.donnee.integer()) {
        MAIN_AfficheMessage(Boite::Information, messageNombreReduit);
        return Answer::No;
    } else if (completeAnnexes(*this, genre, personnel_, nombre)) {
        compteur = Byte(std::max<int>(compteur, nombre));
        openAnnexe(genre);
        call.value.setNumber(compteur);
    } else {
        MAIN_AfficheMessage(Boite::Information, MessageStandard::FichierPlein);
        return Answer::No;
    }
    annexesModifiees_ = true;
    return Answer::YesRedisplay;
}

// What the training page shows of the diplomas, the licences and the languages.
void FicheSalarie::declareResumes()
{
    constexpr std::size_t languesMontrees = 3;

    const auto dernierDiplome = [this] {
        const auto diplomes = annexesDe<F_DIP>(*this, Annexe::Diplomes, personnel_.SA_Matricule);
        const auto dernier = std::ranges::max_element(diplomes, {}, [](const F_DIP& diplome) {
            return diplome.DI_DateObtention == 0 ? INT_MIN : dayRank(diplome.DI_DateObtention);
        });
        return dernier == diplomes.end() ? F_DIP() : *dernier;
    };
    texte("diplome", [=] {
        const F_DIP diplome = dernierDiplome();
        return diplome.DI_Numero == 0 ? programText(u"SLAUCU") : diplome.DI_Intitule.text();
    });
    texte("dateDuDiplome", [=] { return FormateDate(dernierDiplome().DI_DateObtention); });
    texte("ecole", [=] { return dernierDiplome().DI_Ecole.text(); });

    texte("permis", [this] {
        const auto permis = annexesDe<F_PER>(*this, Annexe::Permis, personnel_.SA_Matricule);
        return permis.empty()
                   ? programText(u"SLAUCU")
                   : permis[0].PE_Categorie.text() + "  " + permis[0].PE_No_Permis.text();
    });

    texte("langues", [this] {
        const File<F_TABGCC> competences = files().add<F_TABGCC>();
        QStringList lignes;
        for (const auto& langue :
             annexesDe<F_LANGUE_SALARIE>(*this, Annexe::Langues, personnel_.SA_Matricule)) {
            PrepareCleTableCompetences(competences, 0, langue.TCC_CodeCompetence);
            if (found(SCHERCHER(competences, 1)))
                lignes << competences->TCC_Intitule.text() + " : " +
                              TextePratiqueLangue(langue.LA_Pratique);
        }
        return lignes.isEmpty() ? programText(u"SALLAN")
                                : lignes.mid(0, languesMontrees).join('\n');
    });
}

} // namespace ravo
