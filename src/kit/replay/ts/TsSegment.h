#pragma once

#include <string_view>

#include "kit/replay/index/CXmlReader.h"
#include "kit/replay/reader/MediaPackage.h"
#include "kit/replay/ts/CTs2FlvH264.h"
#include "kit/replay/ts/CTsDemuxer.h"

/// Reads a plain media play list of whole files. Empty when its times don't fit a time line.
std::vector<CSubRecord> ParseM3u8(std::string_view text);

/// All that is left in a segment, at its times in the record: sound frame by frame, between the
/// pictures to which it belongs.
PackageList GetAllTags(CTsDemuxer& segment, CTs2FlvH264& converter);
