#pragma once

#include "platform/ReaderInterface.h"

#include <QString>

/// A document of the player inside a PDF file: a stream that its annotation refers to, and the
/// picture that the page shows while no player runs.

constexpr char kPlayerAnnotation[] = "QMKavroPlayer";

/// Asks for a document and adds an annotation with it to the page. Returns none when the user
/// cancels; the user is told when the file can't be read.
platform::pdf::Annotation WriteAnnotAppearance(platform::pdf::PageView* view,
                                               platform::pdf::Page* page,
                                               platform::pdf::PageRect rect);

/// Copies the annotation's document to a file and returns its path, empty after a failure.
QString ExtractEmbeddedDocument(platform::pdf::Document* document,
                                platform::pdf::Annotation annotation);
