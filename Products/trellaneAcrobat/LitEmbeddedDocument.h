#pragma once

#include "platform/ReaderInterface.h"

#include <QString>

#include <memory>

/// A document of the player inside a PDF file: a stream that its annotation refers to, and the
/// picture that the page shows while no player runs.

constexpr char kPlayerAnnotation[] = "QMKavroPlayer";

/// Asks for a document and adds an annotation with it to the page. Returns none when the user
/// cancels; the user is told when the file can't be read.
platform::pdf::Annotation WriteAnnotAppearance(platform::pdf::PageView* view,
                                               platform::pdf::Page* page,
                                               platform::pdf::PageRect rect);

/// Puts an annotation that was removed back in its place. Older readers can't: there a new one
/// takes over its document and picture. Without a document there, the user is asked for one.
platform::pdf::Annotation RestoreAnnotation(platform::pdf::PageView* view,
                                            platform::pdf::Page* page, platform::pdf::PageRect rect,
                                            platform::pdf::Annotation removed, std::int32_t index);

struct LitExtractedDocument {
    /// Empty after a failure, of which the user is told.
    QString path;
    /// Where it lies, as long as somebody keeps this.
    std::shared_ptr<const QString> folder;
};
/// Copies the annotation's document to a file. Its name also tells the page, and no other player
/// there has it: people are asked whether to save it when they have closed the PDF file.
LitExtractedDocument ExtractEmbeddedDocument(platform::pdf::Page* page,
                                             platform::pdf::Annotation annotation);
