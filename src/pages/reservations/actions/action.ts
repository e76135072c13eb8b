import type { ComponentType } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import type { UiIconName } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import type { ReservationsState, ReservationsStore } from "../store.ts";

/** Block of the appointment's page that an action stands in. */
export type ActionPlace = "offer" | "header" | "call" | "price" | "attendance" | "changes" | "links" | "receipt";

export interface ActionContext {
  KIV: Kiv;
  reservation: ReservationFields;
  dispatch: ReservationsStore["dispatch"];
  getState: () => ReservationsState;
  /** Opens the action's dialog. */
  ask: () => void;
}

export interface ActionDialogProps {
  reservation: ReservationFields;
  open: boolean;
  onClose: () => void;
}

/** Something that a patient can do to an appointment. Each has a file of its own and a place in the list beside it. */
export interface AppointmentAction {
  name: string;
  place: ActionPlace;
  label(KIV: Kiv, reservation: ReservationFields): string;
  icon?: UiIconName;
  look?: { type?: "solid" | "light" | "text"; danger?: boolean };
  isShown(KIV: Kiv, reservation: ReservationFields): boolean;
  isDisabled?(reservation: ReservationFields): boolean;
  /** A line above the button. */
  note?(KIV: Kiv, reservation: ReservationFields, state: ReservationsState): string;
  /** The button shows that it works for as long as a promise takes. A failure with a reason is told to the patient. */
  run?(context: ActionContext): void | Promise<void>;
  Dialog?: ComponentType<ActionDialogProps>;
  /** Stands in the place of the button where a plain one is not enough. */
  Control?: ComponentType<{ name: string; reservation: ReservationFields }>;
}
