export { showBookingSummary } from "./controller.tsx";
export { showDeferredRequest } from "./deferred/controller.tsx";
export { sentBooking } from "./finding.ts";
export { showUntrustedRequest } from "./untrusted/request-page.ts";
