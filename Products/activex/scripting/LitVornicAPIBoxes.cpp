/*
 * Lets a script start and stop the interactive drawing of boxes, and create a box directly from
 * two corner points. The launch call works as a switch. It and the abort call both look at the
 * active query of the document's query manager to decide what to do, while creating a box involves
 * no query.
 */
#include "Products/activex/scripting/LitVornicAPI.h"

#include "engine/document/core/LitVornic.h"
#include "engine/measurements/distances/LitActorBBox.h"
#include "engine/measurements/tools/LitQueryActorBBox.h"
#include "engine/views/LitQueryManager.h"
#include "platform/DispatchTable.h"
#include "Products/activex/scripting/LitScriptObjects.h"

static const platform::MemberRegistrar<CLitVornicAPI> s_boxMembers([](auto& table) {
    using Api = CLitVornicAPI;
    table.method(222, "LaunchQueryBBox", &Api::LaunchQueryBBox);
    table.method(234, "AbortQueries", &Api::AbortQueries);
    table.method(250, "CreateBBox", &Api::CreateBBox, "fPtAx", "fPtAy", "fPtAz", "fPtBx", "fPtBy",
                 "fPtBz");
});

// The cast gives null for another kind of query and for none at all, so both count as not drawing.
static bool IsDrawingBoxes(const CLitQueryManager& queries) {
    return dynamic_cast<CLitQueryActorBBox*>(queries.GetActiveQuery());
}

bool CLitVornicAPI::LaunchQueryBBox() {
    if (!m_pVornic) return false;
    CLitQueryManager& queries = *m_pVornic->GetQueryManager();
    if (IsDrawingBoxes(queries)) {
        queries.EndActiveQuery();
        m_pVornic->RedrawAll();
    } else {
        queries.PushQuery(LitMake<CLitQueryActorBBox>());
    }
    return true;
}

bool CLitVornicAPI::AbortQueries() {
    if (!m_pVornic) return false;
    // Active queries of other kinds are left running, and the call still succeeds; false means
    // only that there is no document.
    if (IsDrawingBoxes(*m_pVornic->GetQueryManager())) {
        m_pVornic->GetQueryManager()->EndAllQueries();
        m_pVornic->RedrawAll();
    }
    return true;
}

QString CLitVornicAPI::CreateBBox(float ax, float ay, float az, float bx, float by, float bz) {
    const sglVec3f first{ax, ay, az}, second{bx, by, bz};
    const auto created = LitMake<CLitSelection>();
    // Equal corners span no box: (1, 2, 3) given twice adds nothing, and the text is that of an
    // empty selection.
    if (m_pVornic && m_pVornic->GetCurrentViewport() && first != second)
        created->Add(CLitQueryActorBBox::AddBox(*m_pVornic, {first, second}).get());
    return SelectionText(*created);
}
