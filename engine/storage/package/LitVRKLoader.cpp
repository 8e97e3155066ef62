/*
 * Turns a geometry file into scene geodes by passing batches from a decoder to a builder, either
 * in one call or in steps. The stepwise path runs BeginLoad, LoadMore until it answers false, then
 * EndLoad; Load goes the same way but also builds the tree. Decoder and builder live together in
 * one reading, which exists only from BeginLoad to EndLoad, so the steps in between need it. What
 * the file says of itself is taken over at the end, from the decoder's summary.
 */
#include "engine/storage/package/LitVRKLoader.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "engine/storage/geometryfile/LitGeometryBuilder.h"
#include "engine/storage/geometryfile/LitGeometryDecoder.h"
#include "Fennix/forms/LitReadingState.h"
#include "Fennix/services/LitXmlLog.h"
#include "sgl/io/LitDBRoot.h"

#include <QScopedValueRollback>

static void Log(const QString& text) { CLitXmlLog::Instance().WriteMessage(text); }

// Compares exactly, so a factor that differs even in its last digit gives the default unit.
static CLitUnit FindLengthUnit(double metres) {
    for (std::int32_t range = CLitUnit::LIT_UNIT_MICROMETER; range <= CLitUnit::LIT_UNIT_YARD;
         ++range) {
        const CLitUnit unit(CLitUnit::LIT_UNIT_LENGTH, range, 2, '.', CLitUnit::LIT_UNIT_SHORT_NAME,
                            range);
        if (unit.GetFactorToSI() == metres) return unit;
    }
    return {};
}

/// A file that is being read.
struct CLitVRKLoader::Reading {
    QString path;
    LitGeometryDecoder decoder;
    LitGeometryBuilder builder{CLitPreferences::GetInstance().GetVertexWelding()};
};

CLitVRKLoader::CLitVRKLoader() = default;
CLitVRKLoader::~CLitVRKLoader() = default;

void CLitVRKLoader::BeginLoad(const QString& path, const Identifiers* wanted) {
    LitGeometryDecoder::IsWanted isWanted;
    if (wanted) isWanted = [wanted](const QString& ident) { return wanted->contains(ident); };
    // Must come first: later steps only add to this flag.
    m_bIncomplete = false;
    m_reading.reset(new Reading{path, {path, std::move(isWanted)}});
    m_reading->builder.m_eDetail = LitDetail(m_nLevelOfDetail);
}

bool CLitVRKLoader::LoadMore(std::vector<sglRef<sglGeode>>& geodes) {
    std::optional<LitGeometryDecoder::Batch> batch = m_reading->decoder.Next();
    if (!batch) return false;
    m_reading->builder.m_fModelSize = batch->modelSize;
    // A batch without wanted geodes appends nothing and still answers true.
    for (LitGeodeData& data : batch->geodes)
        if (data.isWanted) geodes.push_back(m_reading->builder.MakeGeode(std::move(data)));
    if (m_progress) m_progress(batch->shareDone);
    return true;
}

bool CLitVRKLoader::EndLoad() {
    // Taken into a local, so that every return frees the decoder and the builder.
    const std::unique_ptr<Reading> reading = std::move(m_reading);
    // The summary is read only once no batch is left, also when the caller stopped early.
    while (reading->decoder.Next()) {
    }
    const LitGeometryDecoder::Summary& file = reading->decoder.GetSummary();
    for (const QString& message : file.messages)
        Log(message);
    m_bUnknownVersion = file.hasUnknownVersion;
    if (!file.isReadable) return false;

    m_record = file.record;
    m_fileIdent = file.fileIdent;
    m_unitRead = FindLengthUnit(file.lengthUnit);
    m_bIncomplete |= file.isDamaged || !file.tree.GetSize();
    if (file.damagedSets)
        Log(QString::number(file.damagedSets) + " damaged meshes left out: " + reading->path);
    if (m_bIncomplete) Log("*** ERROR *** loading " + reading->path + ": the file is damaged");
    // Joined after the message above: with 2 damaged meshes and an otherwise sound file, only
    // their count is logged, yet the result counts as incomplete.
    m_bIncomplete |= file.damagedSets > 0;
    return true;
}

std::unique_ptr<CLitDBRoot> CLitVRKLoader::Load(const QString& path, const Identifiers* wanted) {
    try {
        BeginLoad(path, wanted);
        LitGeometryBuilder& builder = m_reading->builder;
        while (std::optional<LitGeometryDecoder::Batch> batch = m_reading->decoder.Next()) {
            builder.m_fModelSize = batch->modelSize;
            for (LitGeodeData& data : batch->geodes)
                builder.AddGeode(std::move(data));
            if (m_progress) m_progress(batch->shareDone);
        }
        const LitGeometryDecoder::Summary& file = m_reading->decoder.GetSummary();
        // Holds while the tree is built; the former version returns on leaving the block, also by
        // an exception.
        const QScopedValueRollback version(LoadingDocumentVersion(), file.version);
        if (!builder.BuildTree(file.tree)) {
            // EndLoad keeps this and logs the file as damaged.
            m_bIncomplete = true;
            builder.BuildList();
        }
        auto root = std::make_unique<CLitDBRoot>();
        // Has to precede EndLoad, which destroys the builder.
        root->SetRoot(builder.GetRoot());
        return EndLoad() ? std::move(root) : nullptr;
    } catch (const std::bad_alloc&) {
        m_reading.reset();
        Log("*** ERROR *** loading " + path + ": not enough memory");
        return nullptr;
    }
}
