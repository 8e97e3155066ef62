#pragma once

class CLitVornic;

/// Gives every document something that it always has, such as the compass and the ground. The
/// function runs whenever a scene is loaded into, and when a core gets its object server: it finds
/// out itself whether the document has the object already. One registrar stands at namespace scope
/// in the source of the object.
struct LitDocumentSetUpRegistrar {
    explicit LitDocumentSetUpRegistrar(void (*setUp)(CLitVornic& core));
};

/// Runs all of them.
void LitSetUpDocument(CLitVornic& core);
