import type { Kiv } from "../../core/kiv.ts";

/** That the latest request has arrived, as the search page says. */
export const LATEST_REQUEST = "latest-request";

/** To be called with whatever the person does next: above another search or booking it would be taken for that one. */
export const leaveLatestRequest = (KIV: Kiv): void => void KIV.trigger("change:begins", LATEST_REQUEST);
