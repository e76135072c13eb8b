import type { ResponseEnvelope } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import type { AlertOptions } from "../core/page/commands.ts";
import type { Outcome } from "../core/page/outcome.ts";
import { explainException, isSessionLost, senderOf } from "../core/requests/answer-check.ts";
import { tellSender } from "../core/requests/request-sender.ts";
import { t } from "../phrases/translator.ts";

/** What concerns the whole app and not the screen that asked: a session that is over, or a clinic in maintenance. */
const isAppWide = (answer: ResponseEnvelope) =>
  isSessionLost(answer) || ["VELQUIN_LOGIN_FIRST", "VELQUIN_SERVICE_NOT_ALLOWED"].includes(answer.exception ?? "");

/**
 * Leads to the sign-in or to the maintenance page where that is the matter, and answers true. Whoever has words of its
 * own for a refusal asks this first: a right code, say, must not be called wrong because the session is over.
 */
export function followAppWideRefusal(KIV: Kiv, answer: Partial<ResponseEnvelope> | undefined): boolean {
  if (!answer || !isAppWide(answer as ResponseEnvelope)) return false;
  try {
    KIV.checkAjaxResponse({ ...answer, result: "EXCEPTION" }, senderOf(KIV, answer));
  } catch {
    // The check has told the person already.
  }
  return true;
}

/** For a screen that examines its answers by itself: says why the platform refused, or leads to where that is mended. */
export function tellRefusal(
  KIV: Kiv,
  answer: Partial<ResponseEnvelope> | undefined,
  type: AlertOptions["type"],
  outcome?: Outcome,
): void {
  if (followAppWideRefusal(KIV, answer)) return;
  const msg = answer?.result === "EXCEPTION" ? explainException(KIV, answer as ResponseEnvelope) : answer?.msg;
  tellSender(KIV, { outcome }, { type, msg: msg ? t(msg) : t("Alert Title") });
}
