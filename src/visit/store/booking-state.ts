import type { Id } from "../../core/envelope.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import type { Availability } from "../slot.ts";

export interface BookingField<Value = unknown> {
  required: boolean;
  error?: boolean | null;
  data: Value;
  /** What the app has taken for it from the profile. */
  filledIn?: unknown;
  /** The request from the website that it was taken from. */
  filledBy?: string | undefined;
  /** Kind of a question that the clinic added; see `secondaryConstants`. */
  type?: number | null;
  /** Id of the field's element, and of the document chosen in it. */
  id: string;
  options: {
    surveyid?: Id;
    /** As they were worded when the answer was chosen. */
    choices?: string[];
  };
  validation: {
    type: "!empty" | "empty" | "length";
    rule?: "=" | "!=" | ">" | "<" | ">=" | "<=" | null;
    value?: number | null;
  };
}

export const bookingFieldNames = [
  "waiting_list",
  "insurance_card_number",
  "communication_email",
  "communication_phone",
  "prescription_code",
  "prescription_priority",
  "prescription_summary",
  "prescription_doctor",
  "privacy",
] as const;
export type BookingFieldName = (typeof bookingFieldNames)[number];

export interface BookingData extends Partial<Record<BookingFieldName, BookingField>> {
  userid?: Id | null;
  /** Whom the prescription is for that the time was searched with, as far as that is known. */
  prescribedid?: Id | undefined;
  /** Who is known not to be that patient. */
  notPrescribed?: Id[] | undefined;
  /** Whether there were answers already when the person was changed. */
  isAnsweredBefore?: boolean | undefined;
  /** What the clinic's website was told could not be loaded. */
  lacksAnswers?: boolean;
  /** By person: what belongs to them alone, for whoever goes back to them. It is never sent. */
  ofOthers?: Record<string, Record<string, unknown>> | undefined;
  /** By the slot's `client_availabilityid`, then by `custom_0` … `custom_4`. */
  customFields?: Record<string, Record<string, BookingField>>;
  /** Notes by the slot's `client_availabilityid`. */
  summary?: Record<string, BookingField<string>>;
}

export type BookingMode = "BOOK" | "PAY";
/** How far a booking has got; `src/booking/steps.ts` says what leads from one to the next. */
export type BookingStep = "form" | "checking" | "away" | "sending" | "crowded" | "unknown" | "booked";
export interface BookableUser {
  id: Id;
  name: string;
}

/** What the booking summary keeps in the store that it shares with the slot list. */
export interface BookingState {
  selectedAvailabilities: Availability[];
  usersList: BookableUser[];
  bookingData: BookingData;
  /** `code` is what the patient typed last. */
  /** `isDearer`: the error is that it would take away a discount that is no worse. */
  coupon: { isLoading: boolean; error: boolean; isDearer?: boolean; code?: string };
  previousAvailability: Availability | null;
  /** Slot or solution that the route names. */
  id: Id | null;
  retryInsertReservation: { enabled: boolean; attempts: number; maxAttempts: number; showDialog: boolean };
  /** By `client_availabilityid`. */
  requests: Record<string, Record<string, unknown>> | null;
  bookingMode: BookingMode | null;
  bookingStep: BookingStep;
  sincro: { alert: unknown; run: boolean; reservation: ReservationFields; error: boolean };
}
