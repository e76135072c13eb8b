export { showBookingSummary } from "./controller.tsx";
export { sentBooking } from "./finding.ts";
export { noteSentAgain } from "./insert.ts";
export { showUntrustedRequest } from "./untrusted/request-page.ts";

/** Whoever books has no use for its code. */
export const loadDeferredRequest = () => import("./deferred/controller.tsx");
