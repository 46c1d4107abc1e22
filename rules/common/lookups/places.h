#pragma once
#include <QList>
#include <QString>

namespace lookups {

inline constexpr char kPlacesCommand[] = "sys_dp";

/// The three catalogues of places, which share one table of codes.
enum class PlaceKind : quint8 {
  Locality,      ///< province (2 characters), district (4), commune (6)
  School,        ///< 5 characters, below its province
  MilitaryUnit,  ///< 2 characters and more
};

struct Place {
  QString code;
  QString name;
  bool hasParts = false;  ///< others of the kind lie below it
};

/// What lies directly below a code; the top level for an empty one. A place whose own level above is missing
/// stands one level higher, so that none is out of sight.
QList<Place> placesBelow(PlaceKind kind, const QString& code);

// These throw std::runtime_error with the text to show when the table doesn't allow the change, or the user's
// right on the catalogue. Whoever may edit an address adds the places that it lacks.

enum class PlaceChange : bool { InCatalogue, InAddress };
void addPlace(PlaceKind kind, const QString& code, const QString& name,
              PlaceChange change = PlaceChange::InCatalogue);
void renamePlace(const QString& code, const QString& name, PlaceChange change = PlaceChange::InCatalogue);
/// As it is stored now; empty when there is no such place.
QString nameOfPlace(const QString& code);
/// In how many records of people one of these places stands, to be told before they lose its name; empty when
/// there are none.
QString namedIn(const QStringList& places);
/// Papers of people whose records have a place, or one that lies in it, would tell its new name. Asks about
/// it before `renamePlace`, with `always` also when nobody has it.
bool askBeforeRenaming(const QString& code, const QString& name, bool always = false);
/// Refuses a place that others lie below; `deletePlace` does so by itself.
void checkDeletable(const QString& code);
void deletePlace(const QString& code);

/// The codes from the top down to this one; empty when there is no such place.
QStringList wayTo(PlaceKind kind, const QString& code);

/// The schools of the catalogue that the category dictionary doesn't have; none when it has no schools at
/// all.
QStringList schoolsOutsideCategories();
/// Brings the schools of the category dictionary ("H9" and a school's code) into the catalogue: known codes
/// get the dictionary's name, new ones are added. With `replace` the `schoolsOutsideCategories` are taken
/// out. Tells how many schools came over.
int takeSchoolsFromCategories(bool replace);

}  // namespace lookups
