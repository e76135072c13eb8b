import type { Kiv } from "../core/kiv.ts";
import { NO_ANSWER } from "../core/requests/requests.ts";
import { secondaryConstants } from "../core/secondary-constants.ts";
import { t } from "../phrases/translator.ts";
import { createDeferredForm, type DeferredObject, makeDeferredRequest } from "../services/deferred.ts";
import { handleFormRedirection } from "../services/form-posting.ts";
import { wholeNumber } from "../utilities/numbers.ts";

export interface DeferredStart {
  deferredObject: DeferredObject;
  /** The activity's `show_summary_page`: the patient sees and completes the request before it goes out. */
  showSummary: unknown;
  /** Where the patient goes on after signing in. */
  autoRequestRoute?: string;
  /** The search page sends the request. */
  redirectToSearch?: boolean;
}

export const hasOwnForm = ({ kivBookability }: DeferredObject): boolean =>
  wholeNumber(kivBookability) === secondaryConstants.BOOKABILITY_FORM_REDIRECT;

/** Leads the patient to the clinic's own form and lets the platform know of the request. */
export function submitDeferredRequest(KIV: Kiv, request: DeferredObject): void {
  // First, since the form may take the whole page away.
  makeDeferredRequest(KIV, null, false, null, null, request);
  handleFormRedirection(KIV, createDeferredForm(KIV, request));
}

export interface DeferredOutcome {
  isSent: boolean;
  /** Why not; nothing when the patient has been told already. */
  msg?: string;
}

/** Sends the request and hears what has become of it. Only an answer says that the clinic has it. */
export const sendDeferredRequest = (KIV: Kiv, request: DeferredObject): Promise<DeferredOutcome> =>
  new Promise((resolve) =>
    makeDeferredRequest(
      KIV,
      null,
      true,
      (answer) => {
        if (!answer || answer.exception === NO_ANSWER)
          resolve({ isSent: false, msg: t("Deferred Request Unanswered") });
        else resolve({ isSent: answer.result !== "ERROR", msg: answer.msg });
      },
      () => resolve({ isSent: false }),
      request,
      null,
      { handlesNoAnswer: true },
    ),
  );

function signInFirst(KIV: Kiv, page: string, route: string): void {
  if (KIV.config.isOtuPost(KIV)) KIV.changePage("profile", "profile/ot_registration", { anchor: { page, route } });
  else KIV.changePage("login", null, { anchor: { page, route } });
}

/**
 * Asks the clinic to arrange an appointment itself: over a summary, on its own form, or at once. Whoever is not signed
 * in does so first. True when the clinic has the request.
 */
export async function startDeferredRequest(KIV: Kiv, start: DeferredStart): Promise<boolean> {
  const { deferredObject, showSummary, autoRequestRoute = "", redirectToSearch = false } = start;
  if (wholeNumber(showSummary) !== 0) {
    KIV.localStorage.set("deferredObject", deferredObject);
    const route = (KIV.getCurrentRoute() ?? "").replace(/^(availabilities|search)\b/, "deferred");
    if (KIV.isLoggedIn()) KIV.changePage("availabilities", route);
    else signInFirst(KIV, "availabilities", route);
    return false;
  }
  if (!KIV.isLoggedIn() || (redirectToSearch && !hasOwnForm(deferredObject))) {
    KIV.localStorage.set("deferredObject", deferredObject);
    KIV.localStorage.set("deferredAutoRequestRoute", autoRequestRoute);
    if (KIV.isLoggedIn()) KIV.changePage("search", "deferred");
    else signInFirst(KIV, "search", "deferred");
    return false;
  }
  if (hasOwnForm(deferredObject)) {
    submitDeferredRequest(KIV, deferredObject);
    return true;
  }
  const { isSent, msg } = await sendDeferredRequest(KIV, deferredObject);
  if (isSent) KIV.execute("KIV:alert", { type: "success", msg: t("Deferred Email Success") });
  else if (msg) KIV.execute("KIV:alert", { type: "danger", msg });
  return isSent;
}
