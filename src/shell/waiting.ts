import type { ResponseEnvelope } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { offerAnotherTry } from "../core/navigation/page-problem.ts";
import { NO_ANSWER } from "../core/requests/requests.ts";

/** Shows that the page is on its way. Answers later whether the person is still waiting for it. */
export function waitForPage(KIV: Kiv): () => boolean {
  KIV.TM.blockLoading({}, true);
  const { currentView } = KIV.mainRegion;
  return () => KIV.mainRegion.currentView === currentView;
}

/** In place of a page that could not be read: the platform's reason, and another try. */
export function tellMissingPage(KIV: Kiv, answer?: Partial<ResponseEnvelope>): void {
  offerAnotherTry(KIV);
  // Of a missing answer the request layer has told already.
  if (answer?.exception !== NO_ANSWER) KIV.execute("KIV:alert:danger", { msg: answer?.msg });
}
