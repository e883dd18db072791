/*
 * Binds the FFmpeg functions at run time instead of linking to them. Each struct stands for one
 * library: its base class opens it, then the members look up their functions by name. The types
 * come from the FFmpeg headers through decltype, so calls are checked by the compiler as if they
 * were direct. The accessors at the end give the loaded tables to the rest of the code.
 */
#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/channel_layout.h>
#include <libavutil/imgutils.h>
#include <libavutil/pixdesc.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include "kit/base/core/CSharedLibrary.h"

// The functions of FFmpeg that the kits use. An object asks loadLibrary when it is set up; once it
// holds anything of a library, the short accessors below are safe.

struct AvUtil : CSharedLibrary {
    // The major version is that of the headers compiled against, because structure layouts and
    // signatures may differ between major versions.
    AvUtil() : CSharedLibrary("avutil", LIBAVUTIL_VERSION_MAJOR) {}

    // Initialised after the base class, so the library has been opened by the time Find runs. The
    // string must match the name in decltype, as the compiler can't compare them.
    decltype(av_buffer_alloc)* const buffer_alloc = Find("av_buffer_alloc");
    decltype(av_buffer_allocz)* const buffer_allocz = Find("av_buffer_allocz");
    decltype(av_channel_layout_default)* const channel_layout_default =
        Find("av_channel_layout_default");
    decltype(av_frame_alloc)* const frame_alloc = Find("av_frame_alloc");
    decltype(av_frame_copy)* const frame_copy = Find("av_frame_copy");
    decltype(av_frame_free)* const frame_free = Find("av_frame_free");
    decltype(av_frame_get_buffer)* const frame_get_buffer = Find("av_frame_get_buffer");
    decltype(av_image_fill_arrays)* const image_fill_arrays = Find("av_image_fill_arrays");
    decltype(av_image_get_buffer_size)* const image_get_buffer_size =
        Find("av_image_get_buffer_size");
    decltype(av_pix_fmt_desc_get)* const pix_fmt_desc_get = Find("av_pix_fmt_desc_get");
};

struct AvCodec : CSharedLibrary {
    AvCodec() : CSharedLibrary("avcodec", LIBAVCODEC_VERSION_MAJOR) {}

    decltype(av_packet_alloc)* const packet_alloc = Find("av_packet_alloc");
    decltype(av_packet_free)* const packet_free = Find("av_packet_free");
    decltype(avcodec_alloc_context3)* const alloc_context3 = Find("avcodec_alloc_context3");
    // What a get_buffer2 callback of one's own calls when it doesn't supply the memory itself.
    decltype(avcodec_default_get_buffer2)* const default_get_buffer2 =
        Find("avcodec_default_get_buffer2");
    decltype(avcodec_find_decoder)* const find_decoder = Find("avcodec_find_decoder");
    decltype(avcodec_free_context)* const free_context = Find("avcodec_free_context");
    decltype(avcodec_open2)* const open2 = Find("avcodec_open2");
    decltype(avcodec_receive_frame)* const receive_frame = Find("avcodec_receive_frame");
    decltype(avcodec_send_packet)* const send_packet = Find("avcodec_send_packet");
};

struct SwScale : CSharedLibrary {
    SwScale() : CSharedLibrary("swscale", LIBSWSCALE_VERSION_MAJOR) {}

    decltype(sws_freeContext)* const freeContext = Find("sws_freeContext");
    decltype(sws_getContext)* const getContext = Find("sws_getContext");
    decltype(sws_scale)* const scale = Find("sws_scale");
};

struct SwResample : CSharedLibrary {
    SwResample() : CSharedLibrary("swresample", LIBSWRESAMPLE_VERSION_MAJOR) {}

    decltype(swr_alloc_set_opts2)* const alloc_set_opts2 = Find("swr_alloc_set_opts2");
    decltype(swr_convert)* const convert = Find("swr_convert");
    decltype(swr_free)* const free = Find("swr_free");
    decltype(swr_get_out_samples)* const get_out_samples = Find("swr_get_out_samples");
    decltype(swr_init)* const init = Find("swr_init");
    // Takes effect only when called between alloc_set_opts2 and init.
    decltype(swr_set_matrix)* const set_matrix = Find("swr_set_matrix");
};

// Dereferences the result without a test, so loadLibrary<AvUtil>() must have given a non-null
// pointer before. The same holds for the three below.
inline const AvUtil& av() { return *loadLibrary<AvUtil>(); }
inline const AvCodec& avcodec() { return *loadLibrary<AvCodec>(); }
inline const SwScale& sws() { return *loadLibrary<SwScale>(); }
inline const SwResample& swr() { return *loadLibrary<SwResample>(); }
