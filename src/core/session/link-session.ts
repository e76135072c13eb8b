import { empty } from "../../utilities/emptiness.ts";
import type { Kiv } from "../kiv.ts";

export const isLinkSession = (KIV: Kiv): boolean => KIV.isFromKEZ111() || KIV.isFromAuthModePayment();

/** A link signs in for its own page only: whoever opens the app by itself may be somebody to whom it was passed on. */
export const isStrayLinkSession = (KIV: Kiv): boolean => isLinkSession(KIV) && empty(KIV.querystring.auth_mode);

/**
 * Nobody has opened this window by itself: it starts anew because somebody has followed a link in another one, and may be
 * about to pay there.
 */
export const hasGivenWayToLink = (KIV: Kiv): boolean =>
  KIV.localStorage.get("alert")?.phrase === "Somebody Else In Other Window" && isStrayLinkSession(KIV);
