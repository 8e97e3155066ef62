/*
 * Times a download of 256 MiB over HTTP through CFennixSGUIServices against the same transfer by
 * bare libcurl. Both fetch the file from a web server that lives inside the Download object, and
 * both write into its cache folder, which emptyCache makes anew as the preparation.
 */
#include "benchmarks/engine/GzipFloor.h"

#include "benchmarks/support/Bench.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "Fennix/net/LitURI.h"
#include "gui/controls/transfers/FennixSGUIServices.h"
#include "tests/Fennix/net/TestServers.h"

#include <curl/curl.h>

#include <memory>

namespace {

constexpr qint64 DOWNLOAD_SIZE = 256 << 20;

struct Download {
    Download() { web.write("large.vrk", QByteArray(DOWNLOAD_SIZE, 'x')); }

    void withDialog() const {
        CLitPreferences::GetInstance().SetPathFolderCache(cache());
        CLitURI local;
        bench::require(CFennixSGUIServices().DownloadToLocal(CLitURI(url), local) &&
                           QFileInfo(local.ToString()).size() == DOWNLOAD_SIZE,
                       "the download failed");
    }
    // No write callback is set, so libcurl falls back on fwrite into the FILE given as
    // CURLOPT_WRITEDATA.
    void plainly() const {
        FILE* const file = std::fopen(qPrintable(cache() + "/plain"), "wb");
        CURL* const curl = curl_easy_init();
        curl_easy_setopt(curl, CURLOPT_URL, qPrintable(url));
        curl_easy_setopt(curl, CURLOPT_WRITEDATA, file);
        bench::require(file && curl_easy_perform(curl) == CURLE_OK, "the plain download failed");
        curl_easy_cleanup(curl);
        std::fclose(file);
    }
    // Makes the folder again after removing it, since fopen in plainly creates a file but no
    // folders.
    void emptyCache() const {
        QDir(cache()).removeRecursively();
        QDir().mkpath(cache());
    }
    QString cache() const { return folder.filePath("cache"); }

    const servers::Variable direct{"no_proxy", "127.0.0.1"};
    const servers::WebServer web;
    // Members are built in the order of declaration, so web has to stand before url.
    const QString url = web.url("large.vrk");
    QTemporaryDir folder;
};

const bench::Benchmark s_download("download.http", 1.3, [] {
    const auto download = std::make_shared<Download>();
    return bench::Comparison{.work = [=] { download->withDialog(); },
                             .floor = [=] { download->plainly(); },
                             .prepare = [=] { download->emptyCache(); }};
});

} // namespace
