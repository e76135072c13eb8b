import { getTimestamp } from "../../utilities/clock.ts";
import type { Kiv } from "../kiv.ts";

export const isLinkSession = (KIV: Kiv): boolean => KIV.isFromKEZ111() || KIV.isFromAuthModePayment();

/**
 * For an address to which the app itself leads whoever has followed a link, perhaps in a window or a store that knows
 * nothing of it: it tells when, in seconds.
 */
export const linkLedOn = (KIV: Kiv): { linkLedOn?: string } =>
  isLinkSession(KIV) ? { linkLedOn: String(getTimestamp()) } : {};

/**
 * Nobody has opened this window by itself: it starts anew because somebody has followed a link in another one, and may be
 * about to pay there.
 */
export const hasGivenWayToLink = (KIV: Kiv): boolean =>
  KIV.localStorage.get("alert")?.phrase === "Somebody Else In Other Window" && isLinkSession(KIV);
