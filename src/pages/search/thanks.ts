import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { t } from "../../phrases/translator.ts";
import { type DeferredObject, makeDeferredRequest } from "../../services/deferred.ts";
import { goOnAfterRequest } from "../../visit/deferred/sending.ts";

export const storedRequest = (KIV: Kiv) => KIV.localStorage.get<DeferredObject | null>("deferredObject");

/** Sends the request that waited for the patient to sign in: once, so that a reload does not ask again. */
export function sendWaitingRequest(KIV: Kiv): void {
  const request = storedRequest(KIV);
  const toSearch = (alert?: AlertOptions) => KIV.changePage("search", null, { alert });
  if (!request) {
    toSearch();
    return;
  }
  makeDeferredRequest(
    KIV,
    null,
    true,
    (answer) => {
      if (answer && answer.result !== "OK") {
        toSearch({ type: "danger", msg: answer.msg });
        return;
      }
      KIV.localStorage.unset("deferredObject");
      goOnAfterRequest(KIV, { type: "success", msg: t("Deferred Email Success") });
    },
    null,
    request,
  );
}
