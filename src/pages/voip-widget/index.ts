import { createElement } from "react";
import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { createKitView } from "../../kit/index.ts";
import { t } from "../../translations/translator.ts";
import { CallWidget } from "./call-widget.tsx";
import { createVoipStore } from "./store.ts";
import { endCallAndCloseWidget, widgetRegion } from "./voice-call.ts";

let hasSessionListener = false;

/** Calls a patient. The widget is shown above all pages and stays while the user changes pages. */
export function start(
  KIV: Kiv,
  resid: Id | null,
  memberid: Id,
  name: string,
  cleanup?: () => void,
  fromNewPatientsPage = false,
): undefined {
  // Does nothing if the user has signed out while this code was being loaded.
  if (!KIV.isLoggedIn()) return;
  if (!navigator.mediaDevices) {
    KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Browser Not Support Media Device") });
    cleanup?.();
    return;
  }
  if (!hasSessionListener) {
    hasSessionListener = true;
    KIV.vent.on("session:reset", () => KIV.VoipWidget && endCallAndCloseWidget(KIV));
  }
  KIV.initGlobalVoipObject(cleanup);
  const store = createVoipStore({ resid: resid ?? "", memberid, name });
  widgetRegion.show(createKitView(KIV, createElement(CallWidget, { isCompact: fromNewPatientsPage }), store));
}
