import type { Id } from "../../core/envelope.ts";
import type { ApiStatus } from "../../core/requests/api-status.ts";
import type { PatientSearchState } from "../../kit/clinic/patient-search.ts";
import type { UploadDocumentState } from "../../kit/clinic/upload-document.ts";
import type { PoliciesRoot } from "../../records/policies-state.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import type { ComparedGroup, ComparedTimes, OtherInsurance } from "../comparison.ts";
import type { ListHeader, SlotRow, WeekRow } from "../grouping/rows.ts";
import type { Availability, SlotAnswer } from "../slot.ts";
import type { BookingState } from "./booking-state.ts";

/** Which search's slots the list shows. */
export const DEFAULT_VIEW = "default";
export const COMPARED_VIEW = "compared";
export const COMPARED_SIDE_BY_SIDE_VIEW = "comparedSideBySide";
export const NEIGHBOUR_VIEW = "neighbour";
export const RESOURCE_NEXT_AVAILABILITIES_VIEW = "resourceNextAvailabilities";
export type AvailabilitiesView =
  | typeof DEFAULT_VIEW
  | typeof COMPARED_VIEW
  | typeof COMPARED_SIDE_BY_SIDE_VIEW
  | typeof NEIGHBOUR_VIEW
  | typeof RESOURCE_NEXT_AVAILABILITIES_VIEW;

export const SPONSORED_ENABLED = "enabled";
export const SPONSORED_DISABLED = "disabled";

/** Criteria as the platform takes them; see `SearchObject`. */
export type SearchCriteria = Record<string, unknown>;

/** A search for several appointments together. */
export interface MultipleRequest {
  querystring: SearchCriteria;
  post: { activities: BookedActivity[]; nextResults?: unknown };
  loading: { enabled: false };
}

export const isMultipleRequest = (params: SearchCriteria | MultipleRequest | null): params is MultipleRequest =>
  params !== null && "post" in params;

export interface BookedActivity {
  activityid: Id;
  resourceids?: Id[];
  resource_consumerid?: Id;
}

/** What the platform wants to hear again of a place that it has searched. */
export interface AreaSearchState {
  searchid?: Id;
  nextResults?: unknown;
  providerSessionId?: string;
}

/** A week that was asked for; without a date, the first one that has slots. */
export interface WantedWeek {
  page: number;
  start_date?: string;
  /** Whether the places' searches go on from where they are, or start anew. */
  continues?: boolean;
  /** Weeks without a free slot are passed over; on the way back this takes care that the list moves at all. */
  before?: string;
  /** First days of the pages that are jumped over. */
  startDatePages?: Record<number, string>;
  /** Whose days a person reads one after another: the row stays where it is, also in a week without free times of its own. */
  followed?: { row: WeekRow; opened: Opened };
  /** Nobody has chosen the insurance: where it has no free times, those without it are shown. */
  isPayerFilledIn?: boolean;
}

export interface SearchResultSlice {
  /** One answer for each place. */
  rawResponse: readonly SlotAnswer[];
  searchParams: SearchCriteria | MultipleRequest | null;
  /** From 1. */
  pageCounter: number;
  multipleData: Record<string, AreaSearchState>;
  /** Page → its first day. */
  startDatePages: Record<number, string>;
  firstStartDate: string | null;
  emptyAvailabilities: boolean;
  /** When the shown answers came, in milliseconds. */
  searchedAt: number;
  /** The latest request. Answers to an earlier one are dropped, and a repeated search asks for it again. */
  wanted: WantedWeek | null;
}

export interface RetryBudget {
  /** Retries that are left. */
  attempts: number;
  /** The patient wants to wait, so the next retries need no question. */
  confirmed: boolean;
}

export interface ResourcePreview {
  resourceid: Id;
  areaid?: Id;
  data: (WeekRow & { firstAvaPreview?: string }) | null;
  apiStatus: ApiStatus;
}

/** How a part of the list is shown: on phones one of its days, and whether with all its times. */
export interface Opened {
  date?: string;
  /** Whoever has gone back begins with the last day. */
  isFromEnd?: boolean;
  /** Where in the window it stood before the list was drawn anew, in pixels. */
  top?: number;
  isExpanded: boolean;
}

export interface AvailabilitiesState extends BookingState, PoliciesRoot {
  /** The search being shown. */
  querystring: SearchCriteria;
  isMultiple: boolean;
  isMultipleArea: boolean;
  currentAvailabilitiesView: AvailabilitiesView;
  rescheduling: {
    prevReservation: ReservationFields;
    nextReservation: Partial<Availability>;
    confirmDialog: boolean;
    loading: boolean;
  };
  availabilities: SearchResultSlice;
  comparedAvailabilities: SearchResultSlice;
  neighbourAvailabilities: SearchResultSlice;
  resourceNextAvailabilities: {
    request: SearchResultSlice;
    previews: ResourcePreview[];
    /** The shown week that they are about. */
    week: WantedWeek | null;
    timer: ReturnType<typeof setTimeout> | null;
  };
  /** Ids of slots at which the patient has something else in the phone's calendar. */
  conflictingSlots: Id[];
  /** The booking summary is being prepared, or what it has sent is on its way. */
  loader: boolean;
  /** The list waits for a week. */
  isSearching: boolean;
  slots: { data: readonly SlotRow[]; header: ListHeader; retyFetchAttempts: RetryBudget };
  /** What somebody has opened in the shown week, by the part of the list. */
  opened: Record<string, Opened>;
  /** Both insurances in columns. */
  comparedSlots: {
    comparedData: readonly ComparedGroup[];
    currentData: readonly ComparedGroup[];
    header: Partial<ComparedTimes> & { currentInsuranceName?: string; comparedInsuranceName?: string };
    isFetching: boolean;
    selected: ComparedGroup | null;
    /** First day of what each column has not shown yet. */
    next: { compared?: string; current?: string };
  };
  deferredBanner: boolean;
  comparisonBanner: boolean;
  conflictsBanner: boolean;
  /** Another insurance, which takes requests only. */
  deferredComparisonData: OtherInsurance | null;
  neighbourDialog: boolean;
  retryDialog: boolean;
  lockRequestErrorDialog: boolean;
  availabilitiesFeedbackDialog: boolean;
  weekNavigation: { top: boolean; bottom: boolean };
  changeDate: boolean;
  sponsoredResources: { visible: boolean | null; enabled: typeof SPONSORED_ENABLED | typeof SPONSORED_DISABLED };
  uploadDocument: UploadDocumentState;
  searchPatient: PatientSearchState;
}

export const emptySearch = (searchParams: SearchResultSlice["searchParams"] = null): SearchResultSlice => ({
  rawResponse: [],
  searchParams,
  pageCounter: 1,
  multipleData: {},
  startDatePages: {},
  firstStartDate: null,
  emptyAvailabilities: false,
  searchedAt: 0,
  wanted: null,
});
