/*
 * Handles the steps around a forgotten password: it builds the request for a reset, chooses the
 * page to open afterwards, and reduces the platform's answer to one status and one medium. The
 * request carries the chosen page as `return_success`, so that page is fixed when the parameters
 * are built.
 */
import type { Kiv } from "../core/kiv.ts";
import type { PageRoute } from "../core/navigation/page-route.ts";
import { getReturnRoute } from "../core/navigation/return-route.ts";
import type { RequestOptions } from "../core/requests/request-types.ts";
import { empty } from "../utilities/emptiness.ts";

export interface ForgotPasswordResponse {
  duplicates?: unknown;
  register?: unknown;
  waiting?: unknown;
  email?: unknown;
  sms?: unknown;
  attemptNum?: number | string;
  translate1?: string;
  translate2?: string;
}

/**
 * An empty string means that the response had no truthy value for the field.
 */
export interface ParsedForgotPasswordResponse {
  status: "duplicates" | "register" | "waiting" | "";
  media: "email" | "sms" | "";
  attempt: number | string;
  translate1: string;
  translate2: string;
}

export function extractForgotPasswordOptions(response: ForgotPasswordResponse): ParsedForgotPasswordResponse {
  // `typeof` gives "object" for null and arrays, too, so both need their own check.
  if (typeof response !== "object" || response === null || Array.isArray(response)) {
    throw new TypeError("The parameter has to be an Object");
  }
  // The order of the names decides if several are set: with `duplicates` and `waiting`, the status
  // is "duplicates". An `attemptNum` of 0 becomes "".
  return {
    status: (["duplicates", "register", "waiting"] as const).find((status) => response[status]) ?? "",
    media: (["email", "sms"] as const).find((media) => response[media]) ?? "",
    attempt: response.attemptNum || "",
    translate1: response.translate1 || "",
    translate2: response.translate2 || "",
  };
}

/** Returns the page that the user wanted to open before resetting the password, or the profile. */
export function getPageAfterPasswordReset(KIV: Kiv): PageRoute {
  const store = KIV.localStorage;
  const profile = { page: "profile", route: "profile/expired" };
  // The mere presence of this entry decides. If it has no usable `page_route`, the result is the
  // profile, and the return route is not consulted.
  if (store.has("last_availabilities_additional_parameters")) {
    const search = store.get("last_availabilities_additional_parameters");
    return search?.page_route && !empty(search.page_route) ? search.page_route : profile;
  }
  const returnRoute = getReturnRoute(KIV);
  // Ignores a saved page of the profile, because the user sets the new password on "profile/expired".
  return returnRoute.page && returnRoute.route && returnRoute.page !== "profile" ? returnRoute : profile;
}

/**
 * The return pages come after `data` and replace fields of the same name in it.
 */
export const getForgotPasswordAjaxParams = (KIV: Kiv, data: Record<string, unknown>): RequestOptions => ({
  searchPath: "users/_forgot",
  ajax: {
    options: { method: "PUT" },
    data: { ...data, return_success: getPageAfterPasswordReset(KIV), return_error: { page: "login", route: "login" } },
  },
  loading: { enabled: true },
});
