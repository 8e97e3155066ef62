/*
 * Names the HTTP status codes that transfers act on and tells which carry a resource.
 */
#pragma once

enum LitHttpStatus : long {
    LIT_HTTP_OK = 200,
    LIT_HTTP_PARTIAL = 206,
    LIT_HTTP_UNAUTHORIZED = 401,
    LIT_HTTP_PROXY_UNAUTHORIZED = 407,
    LIT_HTTP_BAD_RANGE = 416
};

inline bool LitCarriesResource(long status) {
    return status == LIT_HTTP_OK || status == LIT_HTTP_PARTIAL;
}
