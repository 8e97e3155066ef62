#pragma once

/// An attribute of a user property's element: the value is a text, even where it reads as a number.
/// The revision 1.10 isn't 1.1.
inline constexpr char LIT_USER_TEXT[] = "IsText";
