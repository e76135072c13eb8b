import type { UploadedDocument } from "../../kit/clinic/upload-document.ts";
import type { Booked, InterruptedBooking, SentBooking } from "../../pages/booking/kept-booking.ts";
import type { RecentPatient } from "../../pages/booking/patient/patient-choice.tsx";
import type { ContactStore } from "../../pages/contactus/store.ts";
import type { Way } from "../../pages/dossier/shared/shared-document.ts";
import type { HomeStore } from "../../pages/home/store.ts";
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
import type { LinkedRequest } from "../../staff/linked-request.ts";
import type { Answers, VisitFields } from "../../visit/answers.ts";
import type { KeptAnswers } from "../../visit/deferred/kept-answers.ts";
import type { Availability, SlotAnswer, Solution } from "../../visit/slot.ts";
import type { AvailabilitiesState } from "../../visit/store/index.ts";
import type { AreaSearchState } from "../../visit/store/state.ts";
import type { ChosenTime, KeptForm } from "../../visit/visit.ts";
import type { Id } from "../envelope.ts";
import type { ClinicsLink } from "../navigation/link-rules.ts";
import type { PageRoute } from "../navigation/page-route.ts";
import type { AlertOptions } from "../page/commands.ts";
import type { Entry } from "../page/open-changes.ts";
import type { LoginData } from "../session/login.ts";
import type { Drafts } from "./drafts.ts";

/**
 * Everything that outlives a page, by its name in the stores, which take nothing else, with its form, whose it is and
 * until when. So this file knows the types of every room, and nothing but their types.
 *
 * Each value is kept with its owner and given to nobody else (`window-store.ts`); who comes and goes is told by one
 * function (`hand-over.ts`). Only what has another owner, or another end, than the rest of its store is named when the app
 * runs: `form` stands for its value there.
 */
const form = undefined as never;

/**
 * The visit that is being put together (`src/visit/visit.ts`) and its booking. Staff have one for each of their calls, with
 * `untilNextVisit` below.
 */
export interface CallValues {
  visitTime: ChosenTime;
  last_availability_selected: Availability | Solution;
  last_availability_searchObject: VisitFields;
  summaryBookingData: KeptForm;
  deferredAnswers: KeptAnswers<unknown>;
  /** Seconds: when the clinic was asked for something that waits for the sign-in. */
  requestAskedAt: number;
  last_availabilities_searched: SlotAnswer[];
  last_availabilities_additional_parameters: { multipleData: Record<string, AreaSearchState>; page_route: PageRoute };
  lastAddressSearched: AddressOfArea;
  searchByPrescription: PrescriptionSearch;
  /** What has been found but not yet chosen from. No search knows of it. */
  foundPrescription: PrescriptionSearch;
  /** For whom staff have used a prescription first, by its code. */
  prescriptionUsedFor: { code: unknown; userid: Id };
  complete_profile_flow_params_to_add_reservation: InterruptedBooking;
  complete_profile_flow_proceed: boolean;
  last_availability_booked: Booked;
  /** From the clinic's website: what the booking answers. */
  requestOfCall: LinkedRequest;
  /** Staff have said that it does not, and may take that back. */
  declinedRequest: LinkedRequest;
}

/**
 * Of one window (`KIV.localStorage`): a person's, or the visit's of somebody who has not signed in yet, who takes it along.
 * It waits for its person when the clinic ends the session, and ends with the sign-out or when somebody else comes.
 */
interface OwnValues extends Record<`${string}ForcedVisibility`, unknown>, CallValues {
  // Where the person was, and where a detour began.
  lastPage: string;
  lastPageRoute: string;
  lastPageUrl: string;
  anchorPage: string;
  anchorPageRoute: string | null;
  anchorBehind: PageRoute;
  /** Shown on the next page. */
  alert: AlertOptions;

  conflictWithDeviceCalendarDialog: boolean;
  KIVShowSurveyCriteria: { activityid?: unknown };

  /** Scripts of clinics may leave them for the next summary. */
  last_availability_waiting_list: unknown;
  last_availability_summary: string;
  /** Set while a payment page covers the phone app. */
  paymentAnchor: 1;
  /**
   * The route of a payment that was left to its provider, and the address of the clinic's page around it, until its page is
   * left in the app or the app starts again.
   */
  paymentLeft: { route: string | undefined; around: string | undefined };

  /** Kept out of the browser's stores by its `toJSON`, which gives them nothing. */
  memory: Partial<InMemory> & { toJSON(): undefined };

  // Of the clinic's staff.
  /** The call that they are busy with, and what the interrupted ones have left (`src/staff/calls.ts`). */
  call: string;
  calls: Record<string, Partial<WindowValues>>;
  /** What they have written about their patients (`src/visit/written.ts`). */
  written: Record<string, object>;
  /** From whose page a doctor went on to book the patient's next visit. */
  visitUnderWay: (Pick<ReservationFields, "resid" | "start_date" | "startTime"> & { whom: string }) | undefined;

  // Sign-in and registration.
  /** Seconds: when somebody left for a page that signs them in and leads back here. */
  signsOnSince: number;
  /** Milliseconds: tells the ways that this person has left in the browser's history from those of the one before. */
  hereSince: number;
  /** This person has read the last page of their turn at a kiosk. */
  isTurnDone: true;
  fromRegister: string;
  /** Milliseconds: when whoever waits for a code to their contact may ask for another one. */
  contactCodeAgainAt: number;
  familyToAdd: Partial<UserFields> & { keptAt?: number; holdersName?: string };

  "kiv-admin-show-only-future-toggle": boolean;
  "kiv-admin-show-cancel-reservation-toggle": boolean;
  kivResourceShowOnlyMyAppointmentsPreference: boolean;

  unreadNotifications: number;
  campaignsSeen: Record<string, true>;
  campaignsClicked: Record<string, true>;
  /** What the link that opened a kiosk asked for, and is over for this person. */
  endedLink: string[];
  /** Seconds: when each task last ran. */
  background: { check_recache?: number; reservations?: number };
}

/**
 * Of the same, but written to no store (`KIV.localStorage.memory`): too large for it, or for nobody else to find. It ends
 * with a reload.
 */
export interface InMemory {
  /** What patients say to doctors. */
  drafts: Drafts;
  /** What was chosen for `summaryBookingData` and `deferredAnswers`. */
  bookingFiles: UploadedDocument[];
  requestFiles: { activityid: Id | undefined; files: UploadedDocument[] };
  /** The files of `calls` and of `written`. */
  callFiles: Record<string, Partial<InMemory>>;
  writtenFiles: Record<string, UploadedDocument[]>;
  /** The pages of `bookings_without_answer`. */
  bookingPages: Record<string, AvailabilitiesState>;
  /** The route of an appointment whose unsaved note the user wants to go on with. */
  noteToOpen: string;
  /** The booking that is on its way. */
  bookingUnderWay: { settled: Promise<void>; patient: Id | null };
  /** Whose record somebody wanted to see, and what of it, before they were asked for its code. */
  recordBehindCode: { userid: string; route: string; state: object | null };
  homePage: HomeStore;
  contactForm: ContactStore;
}

/** Of the same, but nothing that waits for a person: the platform tells it anew. */
export const untilSessionEnds = {
  last_reservation_added: form as ReservationFields,
  last_reservation_added_checkin_configs: form as ByInstance<CheckinConfiguration>,
  last_reservation_added_kiv_configurations: form as ByInstance<AppointmentSettings>,
  last_reservation_modified: form as ReservationFields,
  last_reservation_modified_checkin_configs: form as ByInstance<CheckinConfiguration>,
  last_reservation_modified_kiv_configurations: form as ByInstance<AppointmentSettings>,
  from_summary_reservation: form as 1,
  rescheduleReservation: form as ReservationFields,
  sharedDocumentWay: form as Way,
  /** What somebody without an account has booked and has yet to pay, or the clinic to confirm, and what they are told of it. */
  openVisits: form as { resid: string; told: AlertOptions }[],
  // Of the patients of the clinic's staff.
  recentResUser: form as RecentPatient,
  newPatientForm: form as string,
  patientBookingDetails: form as UserFields,
};

/** Of the same, until another visit is begun. */
export const untilNextVisit = {
  visitAnswers: form as Answers,
  searchObjects: form as object[],
  deferredObject: form as DeferredObject,
  deferredAutoRequestRoute: form as string,
  deferredAsked: form as string[],
};

/** Of the same, but a visitor takes none of it along: whoever signs in next may be somebody else. */
export const untilSignIn = {
  /** What stands in forms that have not been sent. That from which the visitor signs in goes along. */
  drafts: form as Drafts,
  /** Those of `InMemory`, on the way from one start of the app to the next. */
  unwrittenAtRestart: form as Drafts,
  /** The latest one that is no step of a sign-in. */
  visitedPage: form as string,
  /** Without a known outcome. */
  changes: form as Entry[],
  /** Messages about left pages that stood there when the app was left. */
  unread: form as AlertOptions[],
  forgotPasswordOptions: form as SignInParameters,
  passwordRecovery: form as KeptRecovery,
};

/** Of one window, whoever sits there. */
export const ofWindow = {
  GoogleMapAPISessionToken: form as string,
  /** In force until somebody chose another one. */
  ownLanguage: form as { lang: string; changedFor: string },
  /** Seconds: when the phone app has last signed in anew in place of an ended session. */
  signedInAnewAt: form as number,
  /**
   * The request from the clinic's website that staff have opened last (`src/staff/linked-request.ts`). After a sign-out it
   * waits for the next member of staff.
   */
  openRequest: form as LinkedRequest,
  /** At a kiosk, the number of the person whose turn it is. */
  turn: form as number,
  /** Milliseconds: when somebody has last touched a kiosk, before the app was left. */
  touchedAt: form as number,
};

export type WindowValues = OwnValues &
  typeof untilSessionEnds &
  typeof untilNextVisit &
  typeof untilSignIn &
  typeof ofWindow;

/**
 * Of all windows of the browser (`KIV.permanentLocalStorage`): a session's. `userid` stays behind, since the device is
 * that person's until somebody else signs in. The window of a link keeps the same for itself (`link-session.ts`).
 */
interface SessionValues {
  sessionid: string;
  /** The link that has opened the session of its window, and its token. */
  link: ClinicsLink;
  linkToken: string;
  /** True, or the time at which the code was last sent. */
  loginCodePending: true | number;
  /** The route of the invitation that has opened the session, until it is accepted. */
  invitation: string;
  /** Whoever was here last has left without showing who they are: other windows still await their person. */
  leftUnproven: true;
  /** Milliseconds: when the password that was due has been chosen, in whatever window. */
  passwordChosenAt: number;
  /** When somebody without an account has last begun anew, in whatever window. */
  OneTimeUserCountdownKillSession: number;
  /** What the phone app signs in with. */
  login_data: LoginData;
  /** Where the code for it has gone. */
  contactToConfirm: "email" | "phone";
  /** As JSON, like `dossierAuth`. */
  timeouts: string;
  dossierAuth: string;
  dossierOTPVerification: number;
  dossierSubSession: number;
}

/** Of the same, also through the end of a session that its person has not ended. */
export const untilSignOut = {
  bookings_without_answer: form as SentBooking[],
  /** Without a known outcome, in the phone app. */
  changes: form as Entry[],
};

/** Of the same, until somebody else signs in. */
export const untilNextPerson = {
  userid: form as Id,
  /** The clinic has ended the session: every window keeps what that person was doing. */
  isAwaited: form as true,
  notificationsRead: form as number,
};

/** Of the same, but each entry names its person, who may be paying by a link while somebody else signs in. */
export const ofSeveral = {
  payments_under_way: form as PaymentsUnderWay,
};

/** Of whoever uses the device. */
export const ofDevice = {
  AppRateCounter: form as number,
  AppRateVersion: form as string | number | undefined,
  firstAccessApp: form as number,
  userLastAccessVersion: form as string,
  forceMsg: form as string,
  lastRecacheTimestamp: form as number,
};

export type SharedValues = SessionValues &
  typeof untilSignOut &
  typeof untilNextPerson &
  typeof ofSeveral &
  typeof ofDevice;
