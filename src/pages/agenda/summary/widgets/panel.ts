import { faXmark } from "@fortawesome/free-solid-svg-icons";
import type { Kiv } from "../../../../core/kiv.ts";
import type { ReservationFields } from "../../../../records/reservation-fields.ts";
import { registerIcons } from "../../../../shell/icon-classes.ts";
import { t } from "../../../../translations/translator.ts";
import { lockBodyScroll, unlockBodyScroll } from "../../../../utilities/body-scroll.ts";
import { getPatientNameAndBirthday } from "../appointment-patient.ts";
import "./panel.css";

registerIcons({ times: faXmark });

/**
 * Opens an external service in a panel that covers the whole app. Returns a function that closes the panel. The panel
 * also closes when the session ends, because it shows patient data.
 */
export function openServicePanel(
  KIV: Kiv,
  id: string,
  patient: ReservationFields,
  content: HTMLElement[],
  onClose?: () => void,
): () => void {
  document.getElementById(id)?.dispatchEvent(new Event("close-panel"));
  const previousFocusElement = document.activeElement as HTMLElement | null;
  const panelElement = document.createElement("div");
  panelElement.id = id;
  panelElement.className = `qv-container-fixed-scroll${KIV.config.isMobile() ? " qv-z-high" : ""}`;
  panelElement.setAttribute("role", "dialog");
  panelElement.setAttribute("aria-modal", "true");
  panelElement.setAttribute("aria-label", t("Kiv Resource Send Prescription"));

  const closeButtonElement = document.createElement("button");
  closeButtonElement.type = "button";
  closeButtonElement.className = "qv-panel__close qv-icon-times";
  closeButtonElement.setAttribute("aria-label", t("Close"));

  const close = () => {
    if (!panelElement.isConnected) return;
    panelElement.remove();
    document.body.classList.remove("qv-has-panel");
    unlockBodyScroll();
    KIV.vent.off("session:reset", close);
    onClose?.();
    previousFocusElement?.focus();
  };
  closeButtonElement.addEventListener("click", close);
  panelElement.addEventListener("close-panel", close);
  panelElement.addEventListener("keydown", ({ key }) => key === "Escape" && close());
  KIV.vent.on("session:reset", close);

  // Shows the patient's name, because the page below may belong to another patient by the time the doctor has finished.
  const patientElement = document.createElement("p");
  patientElement.className = "qv-panel__patient";
  patientElement.textContent = getPatientNameAndBirthday(patient);

  panelElement.append(closeButtonElement, patientElement, ...content);
  document.getElementById("main-region")?.after(panelElement);
  document.body.classList.add("qv-has-panel");
  lockBodyScroll();
  closeButtonElement.focus();
  return close;
}

/** Creates the element in which the service shows its page, below the close button. */
export function createPanelContentElement<Name extends "div" | "iframe">(KIV: Kiv, name: Name, id: string) {
  const element = document.createElement(name);
  element.id = id;
  element.className = KIV.config.isMobile() ? "qv-m-10 qv-mt-70" : "qv-mt-50";
  return element;
}
