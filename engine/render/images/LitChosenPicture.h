#pragma once

class CLitIOManager;
class CLitVornic;
class QString;

/// Copies a file into the document's work folder. A drawing takes along the style sheets and
/// pictures that go wherever it goes; others stay where they are. Empty when that fails.
QString LitCopyPicture(const CLitIOManager& io, const QString& path);

/// Tells the user why the document can't show a picture that he has chosen or typed, and answers
/// false then. One that it can show is saved along, and `path` is what the document calls it. No
/// picture at all, one that the program holds and one that has to be downloaded are taken as they
/// are.
bool LitTakesPicture(const CLitVornic& core, QString& path);

/// The user has chosen a picture or a drawing, and the document means that file. A photo stands as
/// the camera was held. What the document has taken in from the same place before stays its own:
/// then `path` becomes that of a copy. Returns the file that the document meant by it before.
QString LitSetChosenPicture(CLitIOManager& io, QString& path);
