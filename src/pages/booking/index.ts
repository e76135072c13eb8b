import { showBookingSummary } from "./controller.tsx";

export { sentBooking } from "./finding.ts";
export { showBookingSummary };

/** Whoever books has no use for their code. */
export const loadDeferredRequest = () => import("./deferred/controller.tsx");
export const showUntrustedRequest: typeof showBookingSummary = async (KIV, options) => {
  const route = KIV.getCurrentRoute();
  const { showUntrustedRequest: show } = await KIV.retryLoad(() => import("./untrusted/request-page.ts"));
  if (KIV.getCurrentRoute() === route) await show(KIV, options);
};
