import type { ComponentType } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import type { UiIconName } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import type { ReservationsState, ReservationsStore } from "../store.ts";

/** The section of the appointment's page that contains the action's button. */
export type ActionSection = "offer" | "header" | "call" | "price" | "attendance" | "changes" | "links" | "receipt";

export interface ActionContext {
  KIV: Kiv;
  reservation: ReservationFields;
  dispatch: ReservationsStore["dispatch"];
  getState: () => ReservationsState;
  openDialog: () => void;
}

export interface ActionDialogProps {
  reservation: ReservationFields;
  open: boolean;
  onClose: () => void;
}

/** An action that a patient can take for an appointment. `index.ts` lists all actions. */
export interface AppointmentAction {
  name: string;
  place: ActionSection;
  label(KIV: Kiv, reservation: ReservationFields): string;
  icon?: UiIconName;
  buttonStyle?: { type?: "solid" | "light" | "text"; danger?: boolean };
  isShown(KIV: Kiv, reservation: ReservationFields): boolean;
  isDisabled?(reservation: ReservationFields): boolean;
  /** Returns a text that is shown above the button. */
  note?(KIV: Kiv, reservation: ReservationFields, state: ReservationsState): string;
  /**
   * Runs the action. The button shows a spinner until the promise settles. If it rejects with a reason, the patient
   * sees an alert.
   */
  run?(context: ActionContext): void | Promise<void>;
  Dialog?: ComponentType<ActionDialogProps>;
  /** Replaces the standard button for actions that need more than a click. */
  Control?: ComponentType<{ name: string; reservation: ReservationFields }>;
}
