#include "core/datamodel/tables/table_commands.h"

#include "core/datamodel/tables/table_types.h"

#include <map>

namespace ravo {
namespace {

int commandIn(const std::map<int, int>& commands, int type)
{
    const auto found = commands.find(type);
    return found == commands.end() ? 0 : found->second;
}

} // namespace

int commandeDeTable(int type)
{
    using namespace TypeTable;
    static const std::map<int, int> commands = {{MotifAbsence, 125},
                                                {MotifDepart, 126},
                                                {NatureContrat, 123},
                                                {TypeEntree, 124},
                                                {Nationalite, 109},
                                                {Langue, 110},
                                                {ConditionTravailIrcantec, 49},
                                                {FonctionIrcantec, 48},
                                                {CodeCerfa, 494},
                                                {FonctionEntreprise, 337},
                                                {EmploiInsee, 393},
                                                {Pays, 409},
                                                {RegimeBase, 450},
                                                {StatutProfessionnel, 451},
                                                {PeriodeTravailBTP, 431},
                                                {QualificationBTP, 432},
                                                {OrganismeDestinataire, 435},
                                                {BaseBruteSpecifique, 436},
                                                {SommesIsolees, 437},
                                                {Exoneration, 438},
                                                {BaseBrutePlafonnee, 442},
                                                {Metier, 443},
                                                {MotifPeriode, 444},
                                                {CodeCSC, 488},
                                                {CodeUrssaf, 489},
                                                {FormeJuridique, 490},
                                                {NiveauFormation, 491},
                                                {Classification, 493},
                                                {RegimeChomage, 497},
                                                {BaseContratSocial, 517}};
    return commandIn(commands, type);
}

int commandeDeTableGRH(int type)
{
    using namespace TypeTableGRH;
    // The tables of training share one right.
    constexpr int formation = 266;
    static const std::map<int, int> commands = {
        {TypeDePret, 11},           {Palier, 13},      {Bareme, 14},
        {AffectationBareme, 15},    {ObjetDuPret, 16}, {MotifArretPret, 17},
        {EtablissementPreteur, 18}, {Garantie, 19}};
    return type >= Domaine ? formation : commandIn(commands, type);
}

} // namespace ravo
