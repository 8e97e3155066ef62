#pragma once

#include <QString>

#include <cstddef>
#include <vector>

namespace bench {

/// The least that reading and writing a document's geometry costs any program: one thread and
/// nothing but zlib.
/// @{
/// Answers the inflated size; keeps the bytes when they are wanted.
std::size_t inflateFile(const QString& path, std::vector<char>* content = nullptr);
/// At the level of geometry files.
void deflateToFile(const QString& path, const std::vector<char>& content);
/// @}

/// Ends a benchmark that can't do what it measures.
void require(bool condition, const char* whatFailed);

} // namespace bench
