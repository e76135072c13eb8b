import { createElement } from "react";
import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { kitView } from "../../kit/index.ts";
import { t } from "../../phrases/translator.ts";
import { endCall, place } from "./calling.ts";
import { createVoipStore } from "./store.ts";
import { CallWidget } from "./widget.tsx";

let isWatching = false;

/** Calls a patient. The widget stands above the pages and stays there while they change. */
export function start(
  KIV: Kiv,
  resid: Id | null,
  memberid: Id,
  name: string,
  cleanup?: () => void,
  fromNewPatientsPage = false,
): undefined {
  // This code may come after the sign-out.
  if (!KIV.isLoggedIn()) return;
  if (!navigator.mediaDevices) {
    KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Browser Not Support Media Device") });
    cleanup?.();
    return;
  }
  if (!isWatching) {
    isWatching = true;
    KIV.vent.on("session:reset", () => KIV.VoipWidget && endCall(KIV));
  }
  KIV.initGlobalVoipObject(cleanup);
  const store = createVoipStore({ resid: resid ?? "", memberid, name });
  place.show(kitView(KIV, createElement(CallWidget, { isCompact: fromNewPatientsPage }), store));
}
