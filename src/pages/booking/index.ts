export { showBookingSummary } from "./controller.tsx";
export { sentBooking } from "./finding.ts";

/** Whoever books has no use for their code. */
export const loadDeferredRequest = () => import("./deferred/controller.tsx");
export const loadUntrustedRequest = () => import("./untrusted/request-page.ts");
