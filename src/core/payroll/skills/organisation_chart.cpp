#include "core/payroll/skills/organisation_chart.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/skills/posts.h"
#include "core/runtime/dates.h"

#include <QHash>
#include <QSet>

namespace ravo {

namespace {

constexpr int blancsParNiveau = 10;
constexpr int retraitMaximal = 100; // a line has 255 characters

QString cleDe(const QString& code)
{
    return code.trimmed();
}

QString retrait(int niveau)
{
    return QString(std::min(niveau * blancsParNiveau, retraitMaximal), u' ');
}

struct Personne {
    QString matricule;
    QString nom; // empty when he is not shown
    QString superieur;
    QString poste;
    QString emploiType;
    bool parti = false;
};

} // namespace

struct Organigramme::Donnees {
    std::vector<Personne> personnes; // by matricule
    QHash<QString, std::vector<std::size_t>> titulaires;
    QHash<QString, std::vector<std::size_t>> equipes;
    QHash<QString, std::size_t> rangs;
    std::vector<F_POSTE> postes;
    QHash<QString, std::vector<std::size_t>> fils;
    QHash<QString, std::size_t> parCode;
    QHash<QString, QString> types; // the titles of the job types

    QString texteDuType(const QString& code) const { return code + ' ' + types.value(code); }

    QString texteDuPoste(const QString& code) const
    {
        const auto found = parCode.constFind(code);
        if (found == parCode.constEnd())
            return code;
        const F_POSTE& poste = postes[*found];
        const QString type = cleDe(poste.PCC_EmploiType);
        return code + ' ' + poste.PCC_Intitule.text() +
               (type.isEmpty() ? QString() : " / " + texteDuType(type));
    }

    QString texteDe(const Personne& personne) const
    {
        return !personne.poste.isEmpty()        ? texteDuPoste(personne.poste)
               : !personne.emploiType.isEmpty() ? texteDuType(personne.emploiType)
                                                : QString();
    }

    // One whose holder the user may not see isn't vacant.
    void addVacant(std::vector<LigneOrganigramme>& lignes, int niveau, const QString& poste) const
    {
        if (!poste.isEmpty() && std::ranges::all_of(titulaires.value(poste), [this](auto rang) {
                return personnes[rang].parti;
            }))
            lignes.push_back({LigneOrganigramme::Titulaire, retrait(niveau) + "Poste vacant"});
    }

    void addTitulaire(std::vector<LigneOrganigramme>& lignes, int niveau,
                      const Personne& personne) const
    {
        if (!personne.nom.isEmpty())
            lignes.push_back(
                {LigneOrganigramme::Titulaire,
                 retrait(niveau) + personne.nom + " (Matricule : " + personne.matricule + ')'});
    }
};

Organigramme::Organigramme(const std::function<bool(const F_SAL&)>& montre)
    : donnees_(std::make_unique<Donnees>())
{
    Donnees& d = *donnees_;
    QHash<int, bool> montres;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (!isReservedCode(salarie))
            montres[salarie.SA_No_Salarie] = montre(salarie);
    }
    const DayNumber debutDuMois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        if (!montres.contains(fiche.SA_No_Salarie))
            continue;
        const DayNumber depart = fiche.FP_Societe_.DateDepart;
        const bool parti = depart != 0 && isBefore(depart, debutDuMois);
        d.personnes.push_back(
            {cleDe(fiche.SA_Matricule),
             parti || !montres.value(fiche.SA_No_Salarie) ? QString() : nomComplet(fiche),
             cleDe(fiche.FP_MatriculeSuperieurHie), cleDe(fiche.PCC_Poste),
             cleDe(fiche.FP_EmploiType), parti});
    }
    std::ranges::sort(d.personnes, {}, &Personne::matricule);
    for (std::size_t rang = 0; rang < d.personnes.size(); ++rang) {
        const Personne& personne = d.personnes[rang];
        d.rangs[personne.matricule] = rang;
        d.titulaires[personne.poste].push_back(rang);
        d.equipes[personne.superieur].push_back(rang);
    }
    d.postes = tousLesPostes(GenrePoste::Poste);
    for (std::size_t rang = 0; rang < d.postes.size(); ++rang) {
        d.parCode[cleDe(d.postes[rang].PCC_Poste)] = rang;
        d.fils[cleDe(d.postes[rang].PCC_CodePere)].push_back(rang);
    }
    for (const F_POSTE& type : tousLesPostes(GenrePoste::EmploiType))
        d.types[cleDe(type.PCC_Poste)] = type.PCC_Intitule;
}

Organigramme::~Organigramme() = default;

std::vector<LigneOrganigramme> Organigramme::duPoste(const QString& code) const
{
    struct Etape {
        QString code;
        int niveau;
    };
    const Donnees& d = *donnees_;
    std::vector<LigneOrganigramme> lignes;
    QSet<QString> vus;
    std::vector<Etape> aFaire{{cleDe(code), 0}};
    while (!aFaire.empty()) {
        const Etape etape = aFaire.back();
        aFaire.pop_back();
        if (vus.contains(etape.code))
            continue;
        vus.insert(etape.code);
        lignes.push_back({lignes.empty() ? LigneOrganigramme::Racine : LigneOrganigramme::Poste,
                          retrait(etape.niveau) + d.texteDuPoste(etape.code)});
        for (const std::size_t rang : d.titulaires.value(etape.code))
            d.addTitulaire(lignes, etape.niveau, d.personnes[rang]);
        d.addVacant(lignes, etape.niveau, etape.code);
        const std::vector<std::size_t> fils = d.fils.value(etape.code);
        for (auto rang = fils.rbegin(); rang != fils.rend(); ++rang)
            aFaire.push_back({cleDe(d.postes[*rang].PCC_Poste), etape.niveau + 1});
    }
    return lignes;
}

std::vector<LigneOrganigramme> Organigramme::desSalaries(const QString& premier) const
{
    struct Etape {
        std::size_t rang;
        int niveau;
    };
    const Donnees& d = *donnees_;
    std::vector<LigneOrganigramme> lignes;
    std::vector<bool> vus(d.personnes.size());
    const auto arbre = [&](std::size_t racine) {
        std::vector<Etape> aFaire{{racine, 0}};
        while (!aFaire.empty()) {
            const Etape etape = aFaire.back();
            aFaire.pop_back();
            if (vus[etape.rang])
                continue;
            vus[etape.rang] = true;
            const Personne& personne = d.personnes[etape.rang];
            const std::vector<std::size_t> equipe = d.equipes.value(personne.matricule);
            if (const QString texte = d.texteDe(personne); !texte.isEmpty())
                lignes.push_back(
                    {etape.niveau == 0 ? LigneOrganigramme::Racine : LigneOrganigramme::Poste,
                     retrait(etape.niveau) + texte});
            d.addTitulaire(lignes, etape.niveau, personne);
            d.addVacant(lignes, etape.niveau, personne.poste);
            for (auto rang = equipe.rbegin(); rang != equipe.rend(); ++rang)
                aFaire.push_back({*rang, etape.niveau + 1});
        }
    };

    if (const auto choisi = d.rangs.constFind(cleDe(premier)); choisi != d.rangs.constEnd())
        arbre(*choisi);
    for (std::size_t rang = 0; rang < d.personnes.size(); ++rang) {
        if (!d.rangs.contains(d.personnes[rang].superieur))
            arbre(rang);
    }
    // Who is left has a superior who, from one to the next, is under him.
    for (std::size_t rang = 0; rang < d.personnes.size(); ++rang)
        arbre(rang);
    return lignes;
}

} // namespace ravo
