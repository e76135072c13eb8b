export { showBookingSummary } from "./controller.tsx";
export { showDeferredRequest } from "./deferred/controller.tsx";
