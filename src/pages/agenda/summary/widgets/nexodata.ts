import type { Kiv } from "../../../../core/kiv.ts";
import { t } from "../../../../phrases/translator.ts";
import type { ReservationFields } from "../../../../records/reservation-fields.ts";
import { isProviderAddress } from "../../../../services/provider-script.ts";
import { openPanel, panelContent } from "./panel.ts";

/** Messages by which the service's page says that it is done. */
const ENDS: unknown[] = ["cancel", "excluded", "prescricao"];

export function openNexodata(KIV: Kiv, address: string, patient: ReservationFields): void {
  if (!isProviderAddress(KIV, address)) throw new Error("The prescription page has no safe address");
  const { origin } = new URL(address);
  const frame = panelContent(KIV, "iframe", "nexodata_widget");
  frame.title = t("Kiv Resource Send Prescription");
  frame.hidden = true;
  frame.src = address;
  const loader = document.createElement("div");
  loader.className = "qv-deprecated-loader qv-mt-50";
  loader.setAttribute("role", "status");
  loader.setAttribute("aria-label", t("Loading"));
  frame.addEventListener("load", () => {
    frame.hidden = false;
    loader.hidden = true;
  });

  const listen = (event: MessageEvent) => {
    const isDone = ENDS.includes((event.data as { type?: unknown } | null)?.type);
    if (event.origin === origin && event.source === frame.contentWindow && isDone) close();
  };
  const close = openPanel(KIV, "nexodata_widget_container", patient, [frame, loader], () =>
    window.removeEventListener("message", listen),
  );
  window.addEventListener("message", listen);
}
