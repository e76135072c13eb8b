import type { Kiv } from "../../core/kiv.ts";
import { isRecentTimestamp } from "../../core/storage/recent-timestamp.ts";
import { getTimestamp } from "../../utilities/clock.ts";

/**
 * Time at which the user made a request that was not sent yet. Deleted when a visitor opens a page other than the
 * sign-in or the registration.
 */
const REQUESTED_AT_STORAGE_KEY = "deferredRequestedAt";

/** Call this when a request is not sent at once, for example because the user has to sign in first. */
export const saveUnsentDeferredRequestTime = (KIV: Kiv): void =>
  void KIV.localStorage.set(REQUESTED_AT_STORAGE_KEY, getTimestamp());

/**
 * Whether the signed-in user has made the unsent request, so that it can be sent without confirmation. False at a kiosk
 * or after some time, because another person may have made the request.
 */
export const isRequestedByCurrentUser = (KIV: Kiv): boolean =>
  !KIV.isKioskKiv() && isRecentTimestamp(KIV.localStorage.get(REQUESTED_AT_STORAGE_KEY));
