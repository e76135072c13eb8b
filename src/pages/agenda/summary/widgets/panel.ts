import { faXmark } from "@fortawesome/free-solid-svg-icons";
import type { Kiv } from "../../../../core/kiv.ts";
import { t } from "../../../../phrases/translator.ts";
import type { ReservationFields } from "../../../../records/reservation-fields.ts";
import { registerIcons } from "../../../../shell/icons.ts";
import { lockBodyScroll, unlockBodyScroll } from "../../../../utilities/body-scroll.ts";
import { patientInWindow } from "../patient.ts";
import "./panel.css";

registerIcons({ times: faXmark });

/**
 * A page of an outside service over the whole app, until it is closed. It holds a patient's data, so that it goes with
 * the session.
 */
export function openPanel(
  KIV: Kiv,
  id: string,
  patient: ReservationFields,
  content: HTMLElement[],
  onClose?: () => void,
): () => void {
  document.getElementById(id)?.dispatchEvent(new Event("close-panel"));
  const openedFrom = document.activeElement as HTMLElement | null;
  const panel = document.createElement("div");
  panel.id = id;
  panel.className = `qv-container-fixed-scroll${KIV.config.isMobile() ? " qv-z-high" : ""}`;
  panel.setAttribute("role", "dialog");
  panel.setAttribute("aria-modal", "true");
  panel.setAttribute("aria-label", t("Kiv Resource Send Prescription"));

  const closer = document.createElement("button");
  closer.type = "button";
  closer.className = "qv-panel__close qv-icon-times";
  closer.setAttribute("aria-label", t("Close"));

  const close = () => {
    if (!panel.isConnected) return;
    panel.remove();
    document.body.classList.remove("qv-has-panel");
    unlockBodyScroll();
    KIV.vent.off("session:reset", close);
    onClose?.();
    openedFrom?.focus();
  };
  closer.addEventListener("click", close);
  panel.addEventListener("close-panel", close);
  panel.addEventListener("keydown", ({ key }) => key === "Escape" && close());
  KIV.vent.on("session:reset", close);

  // The page below may be another patient's by the time the prescription is written.
  const whom = document.createElement("p");
  whom.className = "qv-panel__patient";
  whom.textContent = patientInWindow(patient);

  panel.append(closer, whom, ...content);
  document.getElementById("main-region")?.after(panel);
  document.body.classList.add("qv-has-panel");
  lockBodyScroll();
  closer.focus();
  return close;
}

/** Room for what the service draws, below the closing mark. */
export function panelContent<Name extends "div" | "iframe">(KIV: Kiv, name: Name, id: string) {
  const element = document.createElement(name);
  element.id = id;
  element.className = KIV.config.isMobile() ? "qv-m-10 qv-mt-70" : "qv-mt-50";
  return element;
}
