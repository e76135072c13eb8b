import type { ResponseEnvelope } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import type { AlertOptions } from "../core/page/commands.ts";
import { senderOf } from "../core/requests/answer-check.ts";
import { t } from "../phrases/translator.ts";

/** What concerns the whole app and not the screen that asked: a session that is over, or a clinic in maintenance. */
const APP_WIDE = ["VELQUIN_NOT_LOGGED_IN", "VELQUIN_LOGIN_FIRST", "VELQUIN_SERVICE_NOT_ALLOWED"];

/** For a screen that examines its answers by itself: says why the platform refused, or leads to where that is mended. */
export function tellRefusal(KIV: Kiv, answer: Partial<ResponseEnvelope> | undefined, type: AlertOptions["type"]): void {
  const { exception = "", msg } = answer ?? {};
  if (answer && APP_WIDE.includes(exception)) {
    try {
      KIV.checkAjaxResponse({ ...answer, result: "EXCEPTION" }, senderOf(KIV, answer));
    } catch {
      // The check has told the person already.
    }
    return;
  }
  KIV.execute("KIV:alert", { type, msg: msg ? t(msg) : t("Something Went Wrong") });
}
