import type { Id } from "../../core/platform-data.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import type { Availability } from "../slot.ts";

export interface BookingField<Value = unknown> {
  required: boolean;
  error?: boolean | null;
  data: Value;
  /** The value that the app has prefilled from the profile. */
  prefilledValue?: unknown;
  /** Id of the request from the clinic's website that contained this value. */
  prefilledByRequest?: string | undefined;
  /** Type of a question that the clinic has added, see `appConstants`. */
  type?: number | null;
  /** Id of the form element, and of the document that was uploaded there. */
  id: string;
  options: {
    surveyid?: Id;
    /**
     * The texts of all options when the patient answered. After a change of the language, the answer is found by its
     * position in this list.
     */
    choices?: string[];
  };
  validation: {
    type: "!empty" | "empty" | "length";
    rule?: "=" | "!=" | ">" | "<" | ">=" | "<=" | null;
    value?: number | null;
  };
}

export const bookingFormFieldNames = [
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
export type BookingFormFieldName = (typeof bookingFormFieldNames)[number];

export interface BookingData extends Partial<Record<BookingFormFieldName, BookingField>> {
  userid?: Id | null;
  /** The patient of the prescription with which the slot was searched, if known. */
  prescribedPatientId?: Id | undefined;
  /** Patients to whom this prescription does not belong. */
  excludedPatientIds?: Id[] | undefined;
  /** The form already contained values when the patient was changed. The page then warns that they were kept. */
  hadValuesBefore?: boolean | undefined;
  /** The values that the patient has typed on the clinic's website could not be loaded. */
  isWebsiteRequestMissing?: boolean;
  /**
   * Key: patient id. Personal values of other patients, restored when that patient is chosen again. They are never
   * sent.
   */
  valuesOfOtherPatients?: Record<string, Record<string, unknown>> | undefined;
  /** Key: the slot's `client_availabilityid`, then `custom_0` … `custom_4`. */
  customFields?: Record<string, Record<string, BookingField>>;
  /** Notes. Key: the slot's `client_availabilityid`. */
  summary?: Record<string, BookingField<string>>;
}

export type BookingMode = "BOOK" | "PAY";
/** The current step of the booking. `src/pages/booking/booking-steps.ts` defines what leads to the next step. */
export type BookingStep = "form" | "checking" | "away" | "sending" | "crowded" | "unknown" | "booked";
export interface BookableUser {
  id: Id;
  name: string;
}

/** State of the booking summary, in the same store as the list of slots. */
export interface BookingState {
  selectedAvailabilities: Availability[];
  usersList: BookableUser[];
  bookingData: BookingData;
  /** `code` is the latest code that the user has typed. */
  /** `isWorseThanDiscount`: the coupon was refused, because it would replace a discount that is at least as good. */
  coupon: { isLoading: boolean; error: boolean; isWorseThanDiscount?: boolean; code?: string };
  previousAvailability: Availability | null;
  /** Id of the slot or solution in the route. */
  id: Id | null;
  retryInsertReservation: { enabled: boolean; attempts: number; maxAttempts: number; showDialog: boolean };
  /** The data that the booking sends for each appointment. Key: the slot's `client_availabilityid`. */
  requests: Record<string, Record<string, unknown>> | null;
  bookingMode: BookingMode | null;
  bookingStep: BookingStep;
  sincro: { alert: unknown; run: boolean; reservation: ReservationFields; error: boolean };
}
