export { sentBookingChange } from "./check-booking.ts";
export { showBookingSummary } from "./show-booking-summary.tsx";

/** Loaded on demand, because a normal booking does not need this code. */
export const importDeferredRequestPage = () => import("./deferred/show-deferred-request.tsx");
export const importUntrustedRequestPage = () => import("./untrusted/untrusted-request-page.ts");
