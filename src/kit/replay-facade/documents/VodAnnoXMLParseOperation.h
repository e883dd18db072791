#pragma once

#include <QByteArray>
#include <QXmlStreamReader>
#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

#include "kit/facade-base/OVAnno.h"

using OVAnnos = std::vector<std::shared_ptr<OVAnnoBase>>;

/// Reads the annotations that a record has for a SWF page:
///
///     <module name="annotation">
///       <command type="6" id="7" color="#e53935,1"
///       linesize="4"><p>60,330</p><ep>900,490</ep></command>
///     </module>
///
/// The pieces of one stroke become one annotation, and unknown kinds are skipped.
class VodAnnoXMLParseOperation {
public:
    explicit VodAnnoXMLParseOperation(const QByteArray& xml);

    /// The annotations in the order of the text, as far as that is well-formed.
    OVAnnos main();
    std::function<void(const QString& error)> errorHandler;

private:
    void startElement();
    void endElement();
    void takePoint(const QString& text, bool isEnd);
    void endCommand();

    QXmlStreamReader reader_;
    OVAnnos workingArray_;
    std::unordered_map<qint64, OVAnnoFreePenEx*> strokes_; // those in the array, by their ids
    std::shared_ptr<OVAnnoBase> workingEntry_;
    QString workingPropertyString_;
    bool storingCharacterData_ = false;
};
