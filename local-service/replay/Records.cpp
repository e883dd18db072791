#include "kit/base/files/SafePath.h"
#include "kit/base/files/WholeFile.h"
#include "local-service/http/Service.h"

namespace local {

/// The files of the recorded classes, which the build makes (make-records.sh).
void addRecords(Service& service) {
    static const QString root = "/replay/records";
    service.page(root, [](const Request& request) -> Answer {
        const auto path = safeJoin(SAMPLE_RECORDS, request.path.mid(root.size() + 1).toStdString());
        if (!path || fileSize(*path) == 0) return notFound();
        return {.type = path->ends_with(".xml") ? "text/xml" : "application/octet-stream",
                .body = QByteArray::fromStdString(readWholeFile(*path).value_or(""))};
    });
}

} // namespace local
