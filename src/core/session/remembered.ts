import type { Booked, InterruptedBooking, SentBooking } from "../../pages/booking/kept-booking.ts";
import type { RecentPatient } from "../../pages/booking/patient/operator-patient.tsx";
import type { Way } from "../../pages/dossier/shared/shared-document.ts";
import type { KeptRecovery } from "../../pages/login/recovery/store.ts";
import type { SignInParameters } from "../../pages/login/sign-in/context.ts";
import type { AddressOfArea } from "../../pages/new-search/criteria/types.ts";
import type { AppointmentSettings, ByInstance } from "../../pages/reservations/requests.ts";
import type { CheckinConfiguration } from "../../records/checkin-code.ts";
import type { PrescriptionSearch } from "../../records/prescription-search.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import type { UserFields } from "../../records/user-fields.ts";
import type { DeferredObject } from "../../services/deferred.ts";
import type { PaymentsUnderWay } from "../../services/payments-under-way.ts";
import type { Answers, VisitFields } from "../../visit/answers.ts";
import type { KeptAnswers } from "../../visit/deferred/kept-answers.ts";
import type { Prepaid } from "../../visit/prepaid.ts";
import type { Availability, SlotAnswer, Solution } from "../../visit/slot.ts";
import type { AreaSearchState } from "../../visit/store/state.ts";
import type { ChosenTime, KeptForm } from "../../visit/visit.ts";
import type { Id } from "../envelope.ts";
import type { PageRoute } from "../navigation/page-route.ts";
import type { AlertOptions } from "../page/commands.ts";
import type { Entry } from "../page/open-changes.ts";
import type { LoginData } from "./login.ts";

/**
 * Everything that outlives a page, by its name in the stores, which take nothing else. So this file knows the types of
 * every room, and nothing but their types.
 */

interface Owned<Value> {
  ownerid?: Id | undefined;
  value: Value;
}

/** What one window keeps, in `KIV.localStorage`. */
export interface WindowValues extends Record<`${string}ForcedVisibility`, unknown> {
  // Where the person was, and where a detour began.
  lastPage: string;
  lastPageRoute: string;
  lastPageUrl: string;
  anchorPage: string;
  anchorPageRoute: string | null;
  anchorBehind: PageRoute;
  /** Shown on the next page. */
  alert: AlertOptions;

  // The visit that is being put together (`src/visit/visit.ts`).
  visitAnswers: Owned<Answers>;
  visitTime: Owned<ChosenTime>;
  last_availability_selected: Availability | Solution;
  last_availability_searchObject: VisitFields;
  searchObjects: object[];
  deferredObject: DeferredObject;
  deferredAutoRequestRoute: string;
  deferredAsked: string[];
  summaryBookingData: KeptForm;
  deferredAnswers: KeptAnswers<unknown>;
  /** Seconds: when the clinic was asked for something that waits for the sign-in. */
  requestAskedAt: number;
  last_availabilities_searched: SlotAnswer[];
  last_availabilities_additional_parameters: { multipleData: Record<string, AreaSearchState>; page_route: PageRoute };
  conflictWithDeviceCalendarDialog: boolean;
  KIVShowSurveyCriteria: { activityid?: unknown };
  lastAddressSearched: AddressOfArea;
  searchByPrescription: PrescriptionSearch;
  /** What has been found but not yet chosen from. No search knows of it. */
  foundPrescription: PrescriptionSearch;

  // A booking, and what comes of it.
  complete_profile_flow_params_to_add_reservation: InterruptedBooking;
  complete_profile_flow_proceed: boolean;
  booking_without_answer: SentBooking;
  last_availability_booked: Booked;
  last_reservation_added: ReservationFields;
  last_reservation_added_checkin_configs: ByInstance<CheckinConfiguration>;
  last_reservation_added_kiv_configurations: ByInstance<AppointmentSettings>;
  last_reservation_modified: ReservationFields;
  last_reservation_modified_checkin_configs: ByInstance<CheckinConfiguration>;
  last_reservation_modified_kiv_configurations: ByInstance<AppointmentSettings>;
  /** Scripts of clinics may leave them for the next summary. */
  last_availability_waiting_list: unknown;
  last_availability_summary: string;
  from_summary_reservation: 1;
  rescheduleReservation: ReservationFields;
  /** Without a known outcome. */
  changes: Entry[];
  /** Messages about left pages that stood there when the app was left. */
  unread: AlertOptions[];
  kiosk_prepaid: Prepaid;
  /** Set while a payment page covers the phone app. */
  paymentAnchor: 1;
  /** Why the clinic refused to take a payment, by request. */
  refused_payment_requests: Record<string, string>;

  // Sign-in and registration.
  visitorid: Id;
  contactToConfirm: "email" | "phone";
  fromRegister: string;
  forgotPasswordOptions: SignInParameters;
  passwordRecovery: KeptRecovery;
  familyToAdd: Partial<UserFields> & { keptAt?: number };
  otpLoginTimestamp: number;
  OneTimeUserCountdownKillSession: number;

  // The clinic's staff.
  recentResUser: RecentPatient;
  newPatientForm: string;
  patientBookingDetails: UserFields;
  "kiv-admin-show-only-future-toggle": boolean;
  "kiv-admin-show-cancel-reservation-toggle": boolean;
  kivResourceShowOnlyMyAppointmentsPreference: boolean;

  sharedDocumentWay: Way;
  unreadNotifications: number;
  campaignsSeen: Record<string, true>;
  campaignsClicked: Record<string, true>;
  endedLink: string[];
  GoogleMapAPISessionToken: string;
  /** Seconds: when each task last ran. */
  background: { check_recache?: number; reservations?: number };

  localStorageDisposableList: (keyof WindowValues & string)[];
  querystringDisposableList: string[];
}

/** What all windows of the browser share, in `KIV.permanentLocalStorage`. */
export interface SharedValues {
  sessionid: string;
  userid: Id;
  /** True, or the time at which the code was last sent. */
  loginCodePending: true | number;
  /** As JSON, like `dossierAuth`. */
  timeouts: string;
  /** What the phone app signs in with. */
  login_data: LoginData;

  dossierAuth: string;
  dossierOTPVerification: number;
  dossierSubSession: number;
  notificationsRead: number;
  notificationsReadBy: Id;
  payments_under_way: PaymentsUnderWay;

  AppRateCounter: number;
  AppRateVersion: string | number | undefined;
  firstAccessApp: number;
  userLastAccessVersion: string;
  forceMsg: string;
  lastRecacheTimestamp: number;
}
