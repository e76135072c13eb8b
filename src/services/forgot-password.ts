import type { Kiv } from "../core/kiv.ts";
import type { PageRoute } from "../core/navigation/page-route.ts";
import { wayBack } from "../core/navigation/way-back.ts";
import type { RequestOptions } from "../core/requests/request-types.ts";
import { empty } from "../utilities/emptiness.ts";

export interface ForgotPasswordAnswer {
  duplicates?: unknown;
  register?: unknown;
  waiting?: unknown;
  email?: unknown;
  sms?: unknown;
  attemptNum?: number | string;
  translate1?: string;
  translate2?: string;
}

export interface ForgotPasswordOptions {
  status: "duplicates" | "register" | "waiting" | "";
  media: "email" | "sms" | "";
  attempt: number | string;
  translate1: string;
  translate2: string;
}

export function extractForgotPasswordOptions(answer: ForgotPasswordAnswer): ForgotPasswordOptions {
  if (typeof answer !== "object" || answer === null || Array.isArray(answer)) {
    throw new TypeError("The parameter has to be an Object");
  }
  return {
    status: (["duplicates", "register", "waiting"] as const).find((status) => answer[status]) ?? "",
    media: (["email", "sms"] as const).find((media) => answer[media]) ?? "",
    attempt: answer.attemptNum || "",
    translate1: answer.translate1 || "",
    translate2: answer.translate2 || "",
  };
}

/** Where the patient was going before the password was forgotten. */
export function pageToReturnTo(KIV: Kiv): PageRoute {
  const store = KIV.localStorage;
  const profile = { page: "profile", route: "profile/expired" };
  if (store.has("last_availabilities_additional_parameters")) {
    const search = store.get("last_availabilities_additional_parameters");
    return search?.page_route && !empty(search.page_route) ? search.page_route : profile;
  }
  const back = wayBack(KIV);
  // On every other page the new password is asked for first; from there the way leads back to the profile's own.
  return back.page && back.route && back.page !== "profile" ? back : profile;
}

export const getForgotPasswordAjaxParams = (KIV: Kiv, data: Record<string, unknown>): RequestOptions => ({
  searchPath: "users/_forgot",
  ajax: {
    options: { method: "PUT" },
    data: { ...data, return_success: pageToReturnTo(KIV), return_error: { page: "login", route: "login" } },
  },
  loading: { enabled: true },
});
