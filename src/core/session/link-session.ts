import type { Kiv } from "../kiv.ts";

export const isLinkSession = (KIV: Kiv): boolean => KIV.isFromKEZ111() || KIV.isFromAuthModePayment();

/**
 * Nobody has opened this window by itself: it starts anew because somebody has followed a link in another one, and may be
 * about to pay there.
 */
export const hasGivenWayToLink = (KIV: Kiv): boolean =>
  KIV.localStorage.get("alert")?.phrase === "Somebody Else In Other Window" && isLinkSession(KIV);
