/*
 * Finds OpenSSL's functions at run time instead of linking to them; the headers still supply
 * types, macros and constants. loadLibrary makes the one OpenSsl on first use: the base class
 * opens the library, then the member initializers look up their symbols in the order of
 * declaration. A single missing symbol makes the library count as incomplete, and loadLibrary
 * answers null.
 */
#pragma once

#include <openssl/err.h>
#include <openssl/ssl.h>

#include "kit/base/core/CSharedLibrary.h"

/// The functions keep their own names, so that OpenSSL's macros find them.
struct OpenSsl : CSharedLibrary {
    // The version comes from the headers of the build, so that the library opened fits the
    // declarations: a value of 3 opens libssl.so.3.
    OpenSsl() : CSharedLibrary("ssl", OPENSSL_SHLIB_VERSION) {}

    // The :: picks the header's function rather than this member, and decltype takes its
    // signature. Symbol converts the address unchecked, so the text must name the same function.
    // The BIO, ERR and EVP functions are in libcrypto, which dlsym searches too because libssl
    // depends on it.
    decltype(::BIO_ctrl)* const BIO_ctrl = Find("BIO_ctrl");
    decltype(::BIO_new)* const BIO_new = Find("BIO_new");
    decltype(::BIO_s_mem)* const BIO_s_mem = Find("BIO_s_mem");
    decltype(::BIO_write_ex)* const BIO_write_ex = Find("BIO_write_ex");
    // SSL_get_error also looks at the thread's error queue, so leftovers have to be cleared before
    // the operation it judges.
    decltype(::ERR_clear_error)* const ERR_clear_error = Find("ERR_clear_error");
    decltype(::ERR_error_string_n)* const ERR_error_string_n = Find("ERR_error_string_n");
    decltype(::ERR_get_error)* const ERR_get_error = Find("ERR_get_error");
    decltype(::EVP_Digest)* const EVP_Digest = Find("EVP_Digest");
    decltype(::EVP_EncodeBlock)* const EVP_EncodeBlock = Find("EVP_EncodeBlock");
    decltype(::EVP_md5)* const EVP_md5 = Find("EVP_md5");
    // Macros such as SSL_CTX_set_min_proto_version expand to a call of this name.
    decltype(::SSL_CTX_ctrl)* const SSL_CTX_ctrl = Find("SSL_CTX_ctrl");
    decltype(::SSL_CTX_free)* const SSL_CTX_free = Find("SSL_CTX_free");
    decltype(::SSL_CTX_new)* const SSL_CTX_new = Find("SSL_CTX_new");
    decltype(::SSL_CTX_set_default_verify_paths)* const SSL_CTX_set_default_verify_paths =
        Find("SSL_CTX_set_default_verify_paths");
    decltype(::SSL_CTX_set_verify)* const SSL_CTX_set_verify = Find("SSL_CTX_set_verify");
    decltype(::SSL_ctrl)* const SSL_ctrl = Find("SSL_ctrl");
    decltype(::SSL_do_handshake)* const SSL_do_handshake = Find("SSL_do_handshake");
    decltype(::SSL_free)* const SSL_free = Find("SSL_free");
    decltype(::SSL_get0_param)* const SSL_get0_param = Find("SSL_get0_param");
    decltype(::SSL_get_error)* const SSL_get_error = Find("SSL_get_error");
    decltype(::SSL_get_rbio)* const SSL_get_rbio = Find("SSL_get_rbio");
    decltype(::SSL_get_verify_result)* const SSL_get_verify_result = Find("SSL_get_verify_result");
    decltype(::SSL_get_wbio)* const SSL_get_wbio = Find("SSL_get_wbio");
    decltype(::SSL_is_init_finished)* const SSL_is_init_finished = Find("SSL_is_init_finished");
    decltype(::SSL_new)* const SSL_new = Find("SSL_new");
    decltype(::SSL_read_ex)* const SSL_read_ex = Find("SSL_read_ex");
    decltype(::SSL_set1_host)* const SSL_set1_host = Find("SSL_set1_host");
    // Hands the BIOs over to the SSL object; SSL_free then frees them too.
    decltype(::SSL_set_bio)* const SSL_set_bio = Find("SSL_set_bio");
    decltype(::SSL_set_connect_state)* const SSL_set_connect_state = Find("SSL_set_connect_state");
    decltype(::SSL_shutdown)* const SSL_shutdown = Find("SSL_shutdown");
    decltype(::SSL_write_ex)* const SSL_write_ex = Find("SSL_write_ex");
    decltype(::TLS_client_method)* const TLS_client_method = Find("TLS_client_method");
    decltype(::X509_VERIFY_PARAM_set1_ip_asc)* const X509_VERIFY_PARAM_set1_ip_asc =
        Find("X509_VERIFY_PARAM_set1_ip_asc");
    decltype(::X509_verify_cert_error_string)* const X509_verify_cert_error_string =
        Find("X509_verify_cert_error_string");
};

/// Safe once loadLibrary has found OpenSSL.
inline const OpenSsl& ssl() { return *loadLibrary<OpenSsl>(); }
