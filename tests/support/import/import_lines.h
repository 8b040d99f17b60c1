// The lines of a text to import, by the titles of their columns.
#pragma once

#include "core/platform/paths.h"
#include "core/printing/import/format_source.h"

#include <gtest/gtest.h>
#include <map>

namespace ravo::test {

using Cells = std::map<QString, QString>;

inline QByteArray importLine(const QString& list, Cells cells)
{
    static const std::vector<ListeImport> lists =
        readImportFormat(dataFolder() + "imports/STANDARD.txt");
    const auto known = std::ranges::find(lists, list, &ListeImport::code);
    QString line = list.left(longueurCleImport).leftJustified(longueurCleImport);
    for (const auto& [title, field] : known->champs) {
        if (field.TypeChamp == FieldKind::None) {
            line += QString(field.LG, ' ');
            continue;
        }
        line += cells[title].leftJustified(field.LG + espaceEntreChamps);
        cells.erase(title);
    }
    EXPECT_TRUE(cells.empty()) << list.toStdString();
    return line.toLatin1() + "\r\n";
}

// A line of each kind, in the order in which they need each other.
inline std::vector<std::pair<QString, Cells>> linesOfACompany()
{
    return {
        {"PP", {{"Premier mois de l'année", "1"}, {"Forme des services", "AAAAAA"}}},
        {"PA", {{"Numéro", "1"}, {"Intitulé", "Ateliers"}}},
        {"CA", {{"Plan", "0"}, {"Section", "SCIAGE"}, {"Intitulé", "Sciage"}}},
        {"CA", {{"Plan", "0"}, {"Section", "POSE"}, {"Intitulé", "Pose"}}},
        {"O1", {{"Code", "ATEL"}, {"Intitulé", "Atelier"}}},
        {"O2", {{"Code", "POSE"}, {"Intitulé", "Pose"}}},
        {"O3", {{"Code", "U1"}, {"Intitulé", "Équipe"}}},
        {"O4", {{"Code", "07"}, {"Intitulé", "Ouvriers"}}},
        {"AD", {{"Code", "ATEL"}, {"Section", "SCIAGE"}, {"Part", "60"}}},
        {"AD", {{"Code", "ATEL"}, {"Section", "POSE"}, {"Part", "40"}}},
        {"CC", {{"Code", "BOIS"}, {"Intitulé", "Menuiseries"}, {"IDCC", "0158"}}},
        {"CS", {{"Code", "77"}, {"Nom court", "Mutuelle"}, {"Forme des codes DUCS", "EEE"}}},
        {"ET", {{"Code", "0007"}, {"Intitulé", "Angers"}, {"SIREN", "732829320"}}},
        {"BQ",
         {{"Établissement", "0007"}, {"Numéro", "1"}, {"IBAN", "FR7630006000011234567890189"}}},
        {"CE", {{"Établissement", "0007"}, {"Caisse", "77"}, {"Numéro d'affiliation", "A1"}}},
        {"NR", {{"Caisse", "77"}, {"Numéro", "12"}, {"Intitulé", "Siège"}}},
        {"CT", {{"Code", "RH"}, {"Nom", "MARTIN"}}},
        {"CN", {{"Numéro", "1"}, {"Nom", "MARTIN"}}},
        {"T2", {{"Code", "991"}, {"Intitulé", "Essai"}, {"DADS-U", "999"}}},
        {"T5", {{"Code", "991"}, {"Intitulé", "Essai"}, {"U.E.", "Oui"}}},
        {"T7", {{"Code", "100"}, {"Intitulé", "Essai"}, {"Caisse", "77"}}},
        {"G1", {{"Code", "AUTO"}, {"Intitulé", "Voiture"}, {"Paliers", "Oui"}}},
        {"GA", {{"Code", "TECH"}, {"Intitulé", "Technique"}}},
        {"GB", {{"Code", "BOIS"}, {"Intitulé", "Le bois"}, {"Domaine", "TECH"}}},
        {"F4", {{"Code", "PEDA"}, {"Intitulé", "Pédagogie"}}},
        {"F7", {{"Code", "COURS"}, {"Intitulé", "Cours"}, {"Regroupement", "PEDA"}}},
        {"F5", {{"Code", "DEM"}, {"Intitulé", "Demandé"}}},
        {"CO", {{"Code", "TAUX7"}, {"Type", "4"}, {"Intitulé", "Taux"}, {"Valeur 1", "7,5"}}},
        {"RU",
         {{"Code", "399"},
          {"Intitulé", "Prime de froid"},
          {"Type", "1"},
          {"Formule", "15"},
          {"Gain", "1"},
          {"En activité", "1"}}},
        {"MO", {{"Code", "9"}, {"Intitulé", "Saisonniers"}}},
        {"ML", {{"Modèle", "9"}, {"Rubrique", "399"}, {"Montant salarial", "TAUX7"}}},
        {"GP", {{"Code", "FROID"}, {"Intitulé", "Froid"}}},
        {"MG", {{"Modèle", "9"}, {"Groupe", "FROID"}}},
        {"MT", {{"Appartenance", "1"}, {"Code", "PRIMES"}, {"Intitulé", "Primes"}}},
        {"MR",
         {{"Appartenance", "1"},
          {"Montant", "PRIMES"},
          {"Rubrique", "399"},
          {"Ajoutée", "O"},
          {"Élément", "3"}}},
        {"MC", {{"Appartenance", "1"}, {"Montant", "PRIMES"}, {"Constante", "BRUT"}}},
        {"PR", {{"Code", "PREV"}, {"Intitulé", "Prévoyance"}, {"Caisse", "77"}}},
        {"QU", {{"Code", "TAILLE"}, {"Nature", "11"}, {"Réponse", "0"}, {"Intitulé", "Taille"}}},
        {"QC", {{"Question", "TAILLE"}, {"Numéro", "2"}, {"Intitulé", "Grande"}}},
        {"RP", {{"Salarié", "0001"}, {"Question", "TAILLE"}, {"Réponse", "Grande"}}},
        {"BS", {{"Code", "9999"}, {"Intitulé", "Essai"}}},
        {"CG", {{"Compte", "641900"}, {"Intitulé", "Essai"}}},
        {"JL", {{"Code", "PAI"}, {"Intitulé", "Paie"}}},
        {"BN", {{"Code", "DUPONT"}, {"Raison sociale", "Dupont"}, {"Établissement", "0007"}}},
        {"HO",
         {{"Établissement", "0007"},
          {"Date", "15/01/2026"},
          {"Bénéficiaire", "DUPONT"},
          {"Honoraires", "1200"}}},
        {"NA", {{"Code", "0990"}, {"Intitulé", "Astreinte"}, {"Unité", "1"}}},
        {"A5", {{"Code", "12"}, {"Intitulé", "Regroupement"}}},
        {"MS",
         {{"Numéro", "9"}, {"Intitulé", "Matin"}, {"Lundi de", "08:00"}, {"Lundi à", "12:30"}}},
        {"PL", {{"Code", "7"}, {"Intitulé", "Atelier"}}},
        {"SE", {{"Planning", "7"}, {"Du", "12/01/2026"}, {"Au", "25/01/2026"}, {"Semaine", "9"}}},
        {"HS", {{"Numéro", "3"}, {"Intitulé", "Atelier"}, {"Nature 1", "0300"}, {"De 1", "35"}}},
        {"PD", {{"Numéro", "2"}, {"Intitulé", "Nuit"}, {"Lundi nuit", "1,25"}}},
        {"TT", {{"Affectation 1", "Chantier"}}},
        {"KN", {{"Niveau 1", "Débutant"}, {"Niveau 2", "Confirmé"}}},
        {"FA", {{"Critère 1", "Pédagogie"}}},
        {"KC", {{"Code", "SOUDER"}, {"Intitulé", "Souder"}}},
        {"KE", {{"Code", "SOUD"}, {"Intitulé", "Soudeur"}}},
        {"K1", {{"Emploi type", "SOUD"}, {"Compétence", "SOUDER"}, {"Niveau", "2"}}},
        {"K5", {{"Salarié", "0001"}, {"Compétence", "SOUDER"}, {"Niveau", "3"}}},
        {"EN", {{"Salarié", "0001"}, {"Date", "12/01/2026"}}},
        {"PS", {{"Salarié", "0001"}, {"Contrat", "PREV"}}},
        {"E1", {{"Salarié", "0001"}, {"Numéro", "1"}, {"Prénom", "Lou"}, {"À charge", "O"}}},
        {"DM", {{"Salarié", "0001"}, {"Date", "31/01/2026"}, {"Début de l'arrêt", "20/01/2026"}}},
        {"DC", {{"Salarié", "0001"}, {"Date", "31/01/2026"}, {"Emploi", "Soudeur"}}},
        {"DS", {{"Salarié", "0001"}, {"Date", "31/01/2026"}, {"Net à payer", "1234,5"}}},
        {"DE", {{"Salarié", "0001"}, {"Date", "31/12/2025"}, {"Heure", "08:30"}}},
        {"FO", {{"Code", "CFA"}, {"Nom", "CFA d'Angers"}}},
        {"FC",
         {{"Code", "SOUDURE"}, {"Intitulé", "Soudure"}, {"Domaine", "TECH"}, {"Cadre", "001"}}},
        {"FK",
         {{"Stage", "SOUDURE"},
          {"Nature", "COURS"},
          {"Montant prévu", "500"},
          {"Financement", "003"},
          {"Financeur", "002"}}},
        {"FT",
         {{"Numéro", "1"}, {"Intitulé", "Année"}, {"Du", "01/01/2026"}, {"Au", "31/12/2026"}}},
        {"FR", {{"Période", "1"}, {"Catégorie", "07"}, {"Salaire horaire", "20"}}},
        {"FS",
         {{"Code", "SOUD1"},
          {"Stage", "SOUDURE"},
          {"Du", "12/01/2026"},
          {"Au", "13/01/2026"},
          {"Exercice", "2026"}}},
        {"FG", {{"Session", "SOUD1"}, {"Catégorie", "07"}, {"Effectif", "3"}}},
        {"FD", {{"Session", "SOUD1"}, {"Du", "12/01/2026"}, {"Heures", "7"}}},
        {"FP", {{"Salarié", "0001"}, {"Session", "SOUD1"}}},
        {"FX", {{"Salarié", "0001"}, {"Session", "SOUD1"}, {"Du", "12/01/2026"}, {"Heures", "6"}}},
        {"FY", {{"Salarié", "0001"}, {"Session", "SOUD1"}, {"Année", "2026"}, {"Heures", "6"}}},
        {"FZ",
         {{"Salarié", "0001"},
          {"Session", "SOUD1"},
          {"Nature", "COURS"},
          {"Montant", "300"},
          {"Financement", "003"},
          {"Financeur", "002"}}},
        {"FV", {{"Salarié", "0001"}, {"Date", "10/01/2026"}, {"Stage", "SOUDURE"}}},
        {"AT",
         {{"Matricule", "0001"}, {"Nature", "0110"}, {"Du", "05/01/2026"}, {"Au", "09/01/2026"}}},
        {"EC", {{"Journal", "PAI"}, {"Pièce", "1"}, {"Compte", "641900"}, {"Libellé", "Brut"}}},
        {"EM", {{"Type", "0"}, {"Élément", "399"}, {"Ajouté", "O"}}},
        {"S2", {{"Matricule", "0001"}, {"Niveau", "II"}, {"Début du contrat", "01/01/2026"}}},
    };
}

} // namespace ravo::test
