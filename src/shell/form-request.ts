import { isOffline, offlineAlert } from "../core/device/offline-dialog.ts";
import type { ResponseEnvelope } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Outcome } from "../core/page/outcome.ts";
import { checked } from "../core/requests/certain-answer.ts";
import { tellSender } from "../core/requests/request-sender.ts";
import type { RequestData } from "../core/requests/request-types.ts";
import { t } from "../phrases/translator.ts";

/**
 * Posts what a person has typed, so that it stands in no address and no log. Always settles; without a value when the
 * person has been told why there is no answer to act on.
 */
export async function postForm<Value>(
  KIV: Kiv,
  fetch_fn: string,
  data: RequestData,
  outcome?: Outcome,
): Promise<ResponseEnvelope<Value> | undefined> {
  const ajax = { options: { method: "POST" as const }, data };
  return heard(KIV, KIV.ajax<Value>({ fetch_fn, ajax, background: true, outcome }), outcome);
}

/**
 * The same for what is then mailed to somebody. Without an answer it may have gone out: the person hears so, since only
 * they can decide on a second one.
 */
export async function postMail(
  KIV: Kiv,
  fetch_fn: string,
  data: RequestData,
  outcome?: Outcome,
): Promise<ResponseEnvelope | undefined> {
  if (isOffline(KIV)) return undefined;
  const ajax = { options: { method: "POST" as const }, data };
  const answer = await answerOf(KIV.ajax({ fetch_fn, ajax, background: true, outcome }));
  if (answer) return checked(KIV, answer);
  tellSender(KIV, { outcome }, { type: "warning", msg: t("Kiv Message Unknown") });
  return undefined;
}

const answerOf = <Value>(request: Promise<ResponseEnvelope<Value> | undefined>) =>
  request.catch((body: ResponseEnvelope<Value> | undefined) => body);

/** As `postForm`, for a request that is under way and tells nobody by itself. */
export async function heard<Value>(
  KIV: Kiv,
  request: Promise<ResponseEnvelope<Value> | undefined>,
  outcome?: Outcome,
): Promise<ResponseEnvelope<Value> | undefined> {
  const answer = await answerOf(request);
  if (answer) return checked(KIV, answer);
  const alert = navigator.onLine ? { type: "danger" as const, msg: t("Service Not Reachable") } : offlineAlert();
  tellSender(KIV, { outcome }, alert);
  return undefined;
}
