/*
 * Shows a prescription page in a frame inside a service panel and closes the panel when that page
 * reports that the doctor has finished. A loader stands in for the frame until its first load.
 */
import type { Kiv } from "../../../../core/kiv.ts";
import type { ReservationFields } from "../../../../records/reservation-fields.ts";
import { isSafeExternalUrl } from "../../../../services/external-script.ts";
import { t } from "../../../../translations/translator.ts";
import { createPanelContentElement, openServicePanel } from "./panel.ts";

/** Types of the messages that the service's page sends when the doctor has finished. */
const END_MESSAGE_TYPES: unknown[] = ["cancel", "excluded", "prescricao"];

export function openNexodata(KIV: Kiv, url: string, patient: ReservationFields): void {
  // Checked before anything is built, so a refused address leaves no panel behind; the caller has
  // to catch the error.
  if (!isSafeExternalUrl(KIV, url)) throw new Error("The prescription page has no safe address");
  const { origin } = new URL(url);
  const frame = createPanelContentElement(KIV, "iframe", "nexodata_widget");
  frame.title = t("Kiv Resource Send Prescription");
  frame.hidden = true;
  frame.src = url;
  const loader = document.createElement("div");
  loader.className = "qv-deprecated-loader qv-mt-50";
  loader.setAttribute("role", "status");
  loader.setAttribute("aria-label", t("Loading"));
  frame.addEventListener("load", () => {
    frame.hidden = false;
    loader.hidden = true;
  });

  const closeWhenDone = (event: MessageEvent) => {
    const isDone = END_MESSAGE_TYPES.includes((event.data as { type?: unknown } | null)?.type);
    // Another window can post messages too, so origin, sending frame and type must all match. Data
    // that is null or has no type is ignored.
    if (event.origin === origin && event.source === frame.contentWindow && isDone) close();
  };
  const close = openServicePanel(KIV, "nexodata_widget_container", patient, [frame, loader], () =>
    window.removeEventListener("message", closeWhenDone),
  );
  // Registered last, so close is already assigned when a message arrives.
  window.addEventListener("message", closeWhenDone);
}
