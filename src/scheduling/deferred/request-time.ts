import type { Kiv } from "../../core/kiv.ts";
import { isSameVisitor } from "../../core/memory/same-visitor.ts";
import { getTimestamp } from "../../utilities/clock.ts";

/** This value is deleted when a visitor leaves the sign-in page. */
const REQUESTED_AT_STORAGE_KEY = "deferredRequestedAt";

/** Call this when a request has to wait for the sign-in. */
export const saveDeferredRequestTime = (KIV: Kiv): void =>
  void KIV.localStorage.set(REQUESTED_AT_STORAGE_KEY, getTimestamp());

/**
 * Whether the signed-in user has made the waiting request, so that it can be sent without confirmation. At a kiosk, or
 * after some time, it may be another person.
 */
export const isRequestedByCurrentUser = (KIV: Kiv): boolean =>
  !KIV.isKioskKiv() && isSameVisitor(KIV.localStorage.get(REQUESTED_AT_STORAGE_KEY));
