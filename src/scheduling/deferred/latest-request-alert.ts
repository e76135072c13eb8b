import type { Kiv } from "../../core/kiv.ts";

/** Key of the alert that confirms the latest request on the page that opens after the request page. */
export const LATEST_REQUEST_ALERT_KEY = "latest-request";

/**
 * Removes the alert that confirms the latest request. Call this when the user starts something new, otherwise the alert
 * would seem to belong to the next search or booking.
 */
export const clearLatestRequestAlert = (KIV: Kiv): void => void KIV.trigger("change:begins", LATEST_REQUEST_ALERT_KEY);
