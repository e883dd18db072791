#pragma once

#include <tuple>

// What operations of the kits return. Sinks get the same numbers as the outcome of work that
// ends later. An operation whose failure nobody would hear of otherwise is [[nodiscard]] or, as GCC
// forgets that in a virtual call, [[gnu::warn_unused_result]]. A caller that has a reason not to
// look writes `std::ignore =`.
inline constexpr int RESULT_OK = 0;
inline constexpr int RESULT_FAILURE = 10001;
inline constexpr int RESULT_NOT_AVAILABLE = 10002;
inline constexpr int RESULT_ALREADY_INITIALIZED = 10003;
inline constexpr int RESULT_NOT_SUPPORTED = 10004;
inline constexpr int RESULT_NULL_OBJECT = 10005;
inline constexpr int RESULT_UNEXPECTED = 10006;
inline constexpr int RESULT_OUT_OF_MEMORY = 10007;
inline constexpr int RESULT_INVALID_ARGUMENT = 10008;
inline constexpr int RESULT_WRONG_STATE = 10009;
inline constexpr int RESULT_PENDING = 10010;
inline constexpr int RESULT_NOT_FOUND = 10011;
inline constexpr int RESULT_ALREADY_EXISTS = 10012;
inline constexpr int RESULT_NO_ROOM = 10013; // also: less data than asked for
inline constexpr int RESULT_TIMEOUT = 10014;
inline constexpr int RESULT_NOT_INITIALIZED = 10015;
inline constexpr int RESULT_NO_MSG_QUEUE = 10016;
inline constexpr int RESULT_OPEN_FAILED = 10017;
inline constexpr int RESULT_END_OF_DATA = 10018;

// Failures of the network.
inline constexpr int RESULT_SOCKET_FAILED = 20001; // also: the connection was lost
inline constexpr int RESULT_HOST_NOT_FOUND = 20002;
inline constexpr int RESULT_CONNECT_FAILED = 20004;
inline constexpr int RESULT_CONNECT_TIMEOUT = 20005;
inline constexpr int RESULT_PROXY_REFUSED = 20007; // also: the user gave no credentials
inline constexpr int RESULT_PROXY_CONNECT_FAILED = 20008;
inline constexpr int RESULT_UDP_PORT_LOST = 20012;
inline constexpr int RESULT_HTTP_STATUS = 20014; // the reply's status isn't 200
inline constexpr int RESULT_DATA_LOST = 20016;   // reliable data wasn't sent again in time
