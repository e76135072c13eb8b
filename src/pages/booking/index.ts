export { showBookingSummary } from "./controller.tsx";
export { showDeferredRequest } from "./deferred/controller.tsx";
export { showUntrustedRequest } from "./untrusted/request-page.ts";
