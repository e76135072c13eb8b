import type { RecentPatient } from "../../pages/booking/patient/staff-patient-choice.tsx";
import type { PendingBooking } from "../../pages/booking/pending-bookings.ts";
import type { InterruptedBooking, LastBooking } from "../../pages/booking/saved-booking.ts";
import type { ContactStore } from "../../pages/contactus/store.ts";
import type { SharedDocumentLink } from "../../pages/dossier/shared/show-shared-document.ts";
import type { HomeStore } from "../../pages/home/store.ts";
import type { SavedRecovery } from "../../pages/login/recovery/store.ts";
import type { SignInParameters } from "../../pages/login/sign-in/sign-in-template-data.ts";
import type { SearchAddress } from "../../pages/new-search/criteria/criterion-types.ts";
import type { AppointmentSettings, SettingsByClinic } from "../../pages/reservations/requests.ts";
import type { CheckinConfiguration } from "../../records/checkin-code.ts";
import type { PrescriptionSearch } from "../../records/prescription-search.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import type { UserFields } from "../../records/user-fields.ts";
import type { ChosenSlot } from "../../scheduling/booking-draft.ts";
import type { BookingDraftCriteria, CriteriaFields } from "../../scheduling/criteria.ts";
import type { Availability, SearchContinuation, SlotResponse, Solution } from "../../scheduling/slot.ts";
import type { AvailabilitiesState } from "../../scheduling/store/index.ts";
import type { UnsentForm } from "../../scheduling/unsent-forms.ts";
import type { DeferredRequest } from "../../services/deferred-requests.ts";
import type { PendingPayments } from "../../services/pending-payments.ts";
import type { WebsiteRequest } from "../../staff/website-request.ts";
import type { SignInLink } from "../navigation/link-rules.ts";
import type { PageRoute } from "../navigation/page-route.ts";
import type { AlertOptions } from "../page/commands.ts";
import type { PendingChange } from "../page/pending-changes.ts";
import type { Id } from "../platform-data.ts";
import type { LoginData } from "../session/login.ts";
import type { Drafts } from "./drafts.ts";

/**
 * Lists the values of `KIV.localStorage` and `KIV.permanentLocalStorage` by name, with their types.
 *
 * The tables decide which values are deleted when the user changes (`window-store.ts`, `switch-user.ts`). They are
 * objects instead of types, because the app needs the names at run time. `typePlaceholder` stands in for each value, so
 * that the table contains its type.
 *
 * This file imports only types, so it loads no other code of the app.
 */
const typePlaceholder = undefined as never;

/**
 * The booking draft (`src/scheduling/`) and the appointment that was booked from it. Staff have a separate set of these
 * values and of `valuesUntilNextBooking` for each phone call.
 */
export interface BookingDraftValues {
  chosenSlot: ChosenSlot;
  last_availability_selected: Availability | Solution;
  last_availability_searchObject: CriteriaFields;
  /**
   * The time in seconds at which the user has made a request to the clinic that is not sent yet, for example because
   * the user must sign in first.
   */
  deferredRequestedAt: number;
  last_availabilities_searched: SlotResponse[];
  last_availabilities_additional_parameters: {
    multipleData: Record<string, SearchContinuation>;
    page_route: PageRoute;
  };
  lastAddressSearched: SearchAddress;
  searchByPrescription: PrescriptionSearch;
  /**
   * The prescription that the platform has found. Searches do not use it until the user has chosen one of its services.
   */
  foundPrescription: PrescriptionSearch;
  /** The patient to whom staff have assigned a prescription, and the code of the prescription. */
  prescriptionPatient: { code: unknown; userid: Id };
  complete_profile_flow_params_to_add_reservation: InterruptedBooking;
  complete_profile_flow_proceed: boolean;
  last_availability_booked: LastBooking;
  /** The request from the clinic's website that this booking answers. */
  callWebsiteRequest: WebsiteRequest;
  /** The website request that staff have marked as not answered by this booking. They can undo that. */
  declinedWebsiteRequest: WebsiteRequest;
}

/**
 * Values of one window (`KIV.localStorage`) and one owner. A visitor's values are kept after the sign-in. They are
 * restored after an expired session if the same user signs in again, and deleted at the sign-out or when another user
 * signs in.
 */
interface UserWindowValues extends Record<`${string}ForcedVisibility`, unknown>, BookingDraftValues {
  /** Unsent forms of bookings and deferred requests (`src/scheduling/unsent-forms.ts`). */
  unsentForms: Record<string, UnsentForm>;

  // The previous page, and the page where a detour began.
  lastPage: string;
  lastPageRoute: string;
  lastPageUrl: string;
  anchorPage: string;
  anchorPageRoute: string | null;
  outerReturnRoute: PageRoute;
  /** The alert for the next page. */
  alert: AlertOptions;

  conflictWithDeviceCalendarDialog: boolean;
  KIVShowSurveyCriteria: { activityid?: unknown };

  /**
   * Scripts of clinics may set these values. The next booking form uses them as its first waiting-list choice and note,
   * and deletes them.
   */
  last_availability_waiting_list: unknown;
  last_availability_summary: string;
  /**
   * Set when a payment may open outside the phone app. When the patient returns, the app opens the list of appointments
   * with fresh data.
   */
  paymentAnchor: 1;
  /**
   * The route of a payment that continues on the provider's page, and the URL of the clinic's page around the app.
   * Deleted when the payment page is left or the app restarts.
   */
  providerPayment: { route: string | undefined; parentPageUrl: string | undefined };

  /** Memory-only values. `toJSON` returns the part of them that is written to browser storage. */
  memory: Partial<MemoryOnlyValues> & { toJSON(): Pick<Partial<MemoryOnlyValues>, "drafts"> | undefined };

  // Values of the clinic's staff.
  /** The id of the current phone call, and the archived values of earlier calls (`src/staff/phone-calls.ts`). */
  phoneCallId: string;
  archivedPhoneCalls: Record<string, Partial<WindowValues>>;
  /** The ongoing appointment from which a doctor books the patient's next one. */
  ongoingAppointment:
    | (Pick<ReservationFields, "resid" | "start_date" | "startTime"> & { patientName: string })
    | undefined;

  /** The time in seconds at which the user has left for another site that signs them in and returns here. */
  externalSignInStartedAt: number;
  /**
   * The time in milliseconds at which this user's first detour began. Entries in the browser's history contain this
   * time, so that the app ignores the return routes of the previous user.
   */
  userArrivedAt: number;
  /** The visitor of a kiosk has seen the last page of the session. */
  isKioskSessionDone: true;
  fromRegister: string;
  /** The time in milliseconds at which another verification code can be requested. */
  verificationCodeResendAt: number;
  familyToAdd: Partial<UserFields> & { savedAt?: number; accountHolderLogin?: string };

  "kiv-admin-show-only-future-toggle": boolean;
  "kiv-admin-show-cancel-reservation-toggle": boolean;
  kivResourceShowOnlyMyAppointmentsPreference: boolean;

  unreadNotifications: number;
  campaignsSeen: Record<string, true>;
  campaignsClicked: Record<string, true>;
  /** Parameters of the link that has opened a kiosk, which no longer apply to the current visitor. */
  expiredLinkParameters: string[];
  /** The times in seconds at which the background tasks last ran. */
  background: { check_recache?: number; reservations?: number };
}

/**
 * Values of one owner that are only kept in memory (`KIV.localStorage.memory`), for example because they are too large
 * or too private for browser storage. A reload deletes all of them except the drafts.
 */
export interface MemoryOnlyValues {
  /** Drafts that are too private for browser storage. At a kiosk all drafts are stored here. */
  drafts: Drafts;
  /** The state of the page with free slots for each pending booking in `bookings_without_answer`. */
  bookingPages: Record<string, AvailabilitiesState>;
  /** The route of an appointment whose unsaved note the user wants to continue. */
  noteToOpen: string;
  /** The booking that was sent and has no response yet. */
  submittedBooking: { completion: Promise<void>; patient: Id | null };
  /**
   * The health record that the user wants to open, and its page. Kept while the user enters the code or the password.
   */
  healthRecordAwaitingCode: { userid: string; route: string; state: object | null };
  /** When the locks of slots end: milliseconds of this device's clock, by session and slot. */
  slotLockEnds: Record<string, number>;
  homePage: HomeStore;
  contactForm: ContactStore;
}

/** Values of one owner that are deleted when the session expires. The platform sends most of them again. */
export const valuesUntilSessionEnd = {
  last_reservation_added: typePlaceholder as ReservationFields,
  last_reservation_added_checkin_configs: typePlaceholder as SettingsByClinic<CheckinConfiguration>,
  last_reservation_added_kiv_configurations: typePlaceholder as SettingsByClinic<AppointmentSettings>,
  last_reservation_modified: typePlaceholder as ReservationFields,
  last_reservation_modified_checkin_configs: typePlaceholder as SettingsByClinic<CheckinConfiguration>,
  last_reservation_modified_kiv_configurations: typePlaceholder as SettingsByClinic<AppointmentSettings>,
  from_summary_reservation: typePlaceholder as 1,
  rescheduleReservation: typePlaceholder as ReservationFields,
  sharedDocumentReturnRoute: typePlaceholder as SharedDocumentLink,
  /** Bookings of a one-time user that are not paid or not confirmed yet, with the alert about them. */
  pendingOneTimeBookings: typePlaceholder as { resid: string; alert: AlertOptions }[],
  // Values about the patients of the clinic's staff.
  recentResUser: typePlaceholder as RecentPatient,
  newPatientForm: typePlaceholder as string,
  patientBookingDetails: typePlaceholder as UserFields,
};

/** Values of one owner that are deleted when the next booking begins. */
export const valuesUntilNextBooking = {
  draftCriteria: typePlaceholder as BookingDraftCriteria,
  searchObjects: typePlaceholder as object[],
  deferredObject: typePlaceholder as DeferredRequest,
  deferredAutoRequestRoute: typePlaceholder as string,
  deferredRequestFields: typePlaceholder as string[],
};

/** Values that a visitor loses at the sign-in, because the user who signs in may be somebody else. */
export const valuesUntilSignIn = {
  /** Drafts of forms that have not been sent. Only the draft of the page from which the visitor signs in is kept. */
  drafts: typePlaceholder as Drafts,
  /** The memory-only drafts, stored during a restart of the app. */
  memoryDraftsAtRestart: typePlaceholder as Drafts,
  /** The last page that a visitor has opened, apart from the sign-in and the registration. */
  visitedPage: typePlaceholder as string,
  /** Changes whose outcome is unknown. */
  changes: typePlaceholder as PendingChange[],
  /** Alerts about previous pages that were still shown when the app was left. */
  unreadAlerts: typePlaceholder as AlertOptions[],
  forgotPasswordOptions: typePlaceholder as SignInParameters,
  passwordRecovery: typePlaceholder as SavedRecovery,
};

/** Values of the window that are kept when the user changes. */
export const valuesKeptForNextUser = {
  GoogleMapAPISessionToken: typePlaceholder as string,
  /** The language that the app had before it changed to the user's own. */
  languageBeforeChange: typePlaceholder as { lang: string; changedFor: string },
  /** The time in seconds at which the phone app has last renewed an expired session. */
  sessionRenewedAt: typePlaceholder as number,
  /**
   * The website request that staff have opened last. If it is not booked yet, it is kept for the next member of staff
   * after a sign-out.
   */
  lastWebsiteRequest: typePlaceholder as WebsiteRequest,
  /** The number of the current kiosk session. Each visitor gets the next number. */
  kioskSessionNumber: typePlaceholder as number,
  /** The time in milliseconds at which a kiosk was last touched before the app was left. */
  lastTouchedAt: typePlaceholder as number,
};

export type WindowValues = UserWindowValues &
  typeof valuesUntilSessionEnd &
  typeof valuesUntilNextBooking &
  typeof valuesUntilSignIn &
  typeof valuesKeptForNextUser;

/**
 * Values of a session, which all windows of the browser share (`KIV.permanentLocalStorage`). `userid` is kept after the
 * session, until another user signs in. The window of a link has its own copy (`link-session.ts`).
 */
interface SessionValues {
  sessionid: string;
  /** The link from the clinic that has opened this window's session, and its token. */
  link: SignInLink;
  linkToken: string;
  /** The time at which the code was last sent, or true if it was not sent yet. */
  loginCodePending: true | number;
  /** The route of the invitation that has opened the session, until it is accepted. */
  invitation: string;
  /**
   * The last session has ended before a required verification was completed, so its user may not be the owner of the
   * account. Other windows therefore keep the values of their own user.
   */
  wasLeftUnverified: true;
  /** The time in seconds at which the user has accepted the privacy policy, if the platform does not save it. */
  privacyAcceptedAt: number;
  /** The time in milliseconds at which an expired password was changed, in any window. */
  passwordChangedAt: number;
  /** The time in seconds at which the session of a one-time user has begun or was last extended, in any window. */
  OneTimeUserCountdownKillSession: number;
  /** The login data with which the phone app signs in. */
  login_data: LoginData;
  /** The kind of contact to which the verification code was sent. */
  contactToConfirm: "email" | "phone";
  /** The session's time limits as JSON text. `dossierAuth` is JSON text, too. */
  timeouts: string;
  dossierAuth: string;
  dossierOTPVerification: number;
  dossierSubSession: number;
}

/** Shared values that are kept after an expired session, until the user signs out. */
export const valuesUntilSignOut = {
  bookings_without_answer: typePlaceholder as PendingBooking[],
  /** Changes in the phone app whose outcome is unknown. */
  changes: typePlaceholder as PendingChange[],
};

/** Shared values that are kept until another user signs in. */
export const valuesUntilNextUser = {
  userid: typePlaceholder as Id,
  /** The session has expired. Every window keeps the user's values until the next sign-in. */
  isSessionExpired: typePlaceholder as true,
  notificationsRead: typePlaceholder as number,
};

/**
 * Shared values that contain entries of several users, because one user may be paying by a link while another signs in.
 */
export const valuesOfSeveralUsers = {
  payments_under_way: typePlaceholder as PendingPayments,
};

/** Values of the device, for all users. */
export const deviceValues = {
  AppRateCounter: typePlaceholder as number,
  AppRateVersion: typePlaceholder as string | number | undefined,
  firstAccessApp: typePlaceholder as number,
  userLastAccessVersion: typePlaceholder as string,
  forceMsg: typePlaceholder as string,
  lastRecacheTimestamp: typePlaceholder as number,
};

export type SharedValues = SessionValues &
  typeof valuesUntilSignOut &
  typeof valuesUntilNextUser &
  typeof valuesOfSeveralUsers &
  typeof deviceValues;
