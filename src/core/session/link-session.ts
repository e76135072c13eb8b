import { constants } from "../constants.ts";
import type { Kiv, UserFields } from "../kiv.ts";

const modes: unknown[] = [constants.AUTH_MODE_KEZ111, constants.AUTH_MODE_FROM_PAYMENT];

/** Whether it is a link of the clinic's that has signed in whom the platform names at the start. */
export const isNamedByLink = ({ config }: Kiv): boolean =>
  modes.includes((config.get("logged_user") as Partial<UserFields> | null | undefined)?.auth_mode);

export const isLinkSession = (KIV: Kiv): boolean => KIV.isFromKEZ111() || KIV.isFromAuthModePayment();

/** Nobody has opened this window by itself: it starts anew because somebody has signed in in another one. */
export const hasGivenWay = (KIV: Kiv): boolean =>
  KIV.localStorage.get("alert")?.phrase === "Somebody Else In Other Window";

/** They have followed a link, and may be about to pay there. */
export const hasGivenWayToLink = (KIV: Kiv): boolean => hasGivenWay(KIV) && isLinkSession(KIV);
