#pragma once

class CLitIOManager;
class CLitVornic;
class QString;

/// Tells the user why the document can't show a picture that he has chosen or typed, and answers
/// false then. One that it can show is saved along. No picture at all, one that the program holds
/// and one that has to be downloaded are taken as they are.
bool LitTakesPicture(const CLitVornic& core, const QString& path);

/// The user has chosen a picture or a drawing: the document means that file, and no longer what a
/// package has brought of it. A photo stands as the camera was held. Returns the file that the
/// document meant before.
QString LitSetChosenPicture(CLitIOManager& io, const QString& path);
