#pragma once

enum class VideoCodecKind { Encoder, Decoder };

struct VideoCodecParam {
    /// As m_iQP: the pictures given to the encoder are stored bottom-up.
    static constexpr int bottomUp = 20;

    int width = 320;
    int height = 240;
    int keyFrameMaximum = 300; // pictures from one key frame to the next
    int m_iInColorFormat = 0;  // of what the encoder is given
    int m_iOuColorFormat = 0;  // of what the decoder gives
    int m_iQP = 0;             // the quality itself is fixed
};

enum VideoFrameType { FRAME_NONE = 0, FRAME_KEY = 1, FRAME_DELTA = 3 };
