#pragma once

class QFileDialog;

/// Shows a picture of the chosen document beside the list of files.
void AddFilePreview(QFileDialog& dialog);
