#pragma once

class CLitLoadContext;
class CLitVornic;
namespace platform {
class XmlElement;
}

/// Documents may mean different things by the name of a user property. This says the values in the
/// section of one that joins another in the other's terms: a choice by its text, a length with its
/// unit where a plain number is expected.
void LitTranslateUserValues(const platform::XmlElement& section, const CLitVornic& core,
                            const CLitLoadContext& context);
