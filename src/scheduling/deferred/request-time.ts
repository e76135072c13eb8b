import type { Kiv } from "../../core/kiv.ts";
import { isSameVisitor } from "../../core/memory/same-visitor.ts";
import { getTimestamp } from "../../utilities/clock.ts";

/**
 * Time at which the user made a request that is still waiting. Deleted when a visitor leaves the sign-in and the
 * registration.
 */
const REQUESTED_AT_STORAGE_KEY = "deferredRequestedAt";

/** Call this when a request is not sent at once, for example because the user has to sign in first. */
export const saveDeferredRequestTime = (KIV: Kiv): void =>
  void KIV.localStorage.set(REQUESTED_AT_STORAGE_KEY, getTimestamp());

/**
 * Whether the signed-in user has made the waiting request, so that it can be sent without confirmation. False at a
 * kiosk or after some time, because it may be another person.
 */
export const isRequestedByCurrentUser = (KIV: Kiv): boolean =>
  !KIV.isKioskKiv() && isSameVisitor(KIV.localStorage.get(REQUESTED_AT_STORAGE_KEY));
