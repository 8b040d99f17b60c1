// The job types and the posts of the company: their lists, their record with the skills that they
// need, and their print.
#pragma once

#include "core/payroll/skills/posts.h"
#include "toolkit/common/code_range.h"
#include "toolkit/screens/standard/record_options.h"

namespace ravo {

void EMPTY_L_GerePostes(GenrePoste genre);
// Modal. The list starts at `depart`.
std::optional<F_POSTE> EMPTY_L_ChoisitTypeEmploi(GenrePoste genre, const QString& code,
                                                 const QString& depart = {});

// For a PlageDeCodes.
std::vector<PlageDeCodes::Code> codesDesPostes(GenrePoste genre);
PlageDeCodes::Choix choixDePoste(GenrePoste genre);

// What is asked before a series of posts is created.
struct SerieDePostes {
    int nombre = 0; // 0: a single post
    Byte depuisCode = 0;
    ShortString<10> code;
};
// False when the user gives up.
bool askSerieDePostes(SerieDePostes& serie);

void EMPTY_G_GereTypeEmploi(GenrePoste genre, const OptionsFiche& options,
                            const SerieDePostes& serie = {});
// Modal: creates the typed code, which then is the one that was written.
void EMPTY_G_CreeTypeEmploi(GenrePoste genre, QString& code);

void EMPTY_E_ImprimeTypesEmploi(GenrePoste genre);

// What the codes of a post stand for, under these numbers of their group.
constexpr int groupeLibellesPoste = 202;
enum { LibelleTypeEmploi = 1, LibelleSuperieur, LibelleEtablissement, PremierLibelleUnite };
QString libelleDuPoste(const F_POSTE& poste, int numero);

void registerPosts();
void declarePostScreens();
void declarePostPrints();

} // namespace ravo
