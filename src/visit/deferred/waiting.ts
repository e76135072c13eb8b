import type { Kiv } from "../../core/kiv.ts";
import { isSameVisitor } from "../../core/memory/same-visitor.ts";
import { getTimestamp } from "../../utilities/clock.ts";

/** The core forgets it when a visitor leaves the sign-in. */
const KEY = "requestAskedAt";

/** To be called where a request waits for whoever has made it to sign in. */
export const noteAsked = (KIV: Kiv): void => void KIV.localStorage.set(KEY, getTimestamp());

/**
 * Whether the person who has signed in is the one who has asked, so that the request goes out without another tap. At a
 * kiosk, or after a while, it may be somebody else, who must not ask for anything unseen.
 */
export const isAskedBySender = (KIV: Kiv): boolean => !KIV.isKioskKiv() && isSameVisitor(KIV.localStorage.get(KEY));
