#pragma once

/// Makes the reader ask this plug-in about the annotations that hold a document of the player: it
/// draws them, and puts a player over one that is clicked.
void RegisterAnnotHandler();
