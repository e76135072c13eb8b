import type { Id } from "../../core/platform-data.ts";
import type { ApiStatus } from "../../core/requests/api-status.ts";
import type { UploadedDocumentsState } from "../../kit/clinic/documents-slice.ts";
import type { PatientSearchState } from "../../kit/clinic/patient-search.ts";
import type { StateWithInsuranceCards } from "../../records/insurance-cards-state.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import type { SlotListHeader, SlotRow, WeekRow } from "../grouping/row-types.ts";
import type { ComparedSlotGroup, FirstSlotComparison, SuggestedInsurance } from "../insurance-comparison.ts";
import type { Availability, SearchContinuation, SlotResponse } from "../slot.ts";
import type { BookingState } from "./booking-state.ts";

/**
 * The search whose slots the list shows: the user's own search, the search with the other insurance (alone or in two
 * columns), the search at other locations, or the search for one doctor.
 */
export const DEFAULT_VIEW = "default";
export const COMPARED_VIEW = "compared";
export const COMPARED_SIDE_BY_SIDE_VIEW = "comparedSideBySide";
export const NEIGHBOUR_VIEW = "neighbour";
export const RESOURCE_NEXT_AVAILABILITIES_VIEW = "resourceNextAvailabilities";
export type ShownSearchView =
  | typeof DEFAULT_VIEW
  | typeof COMPARED_VIEW
  | typeof COMPARED_SIDE_BY_SIDE_VIEW
  | typeof NEIGHBOUR_VIEW
  | typeof RESOURCE_NEXT_AVAILABILITIES_VIEW;

export const SPONSORED_FILTER_ENABLED = "enabled";
export const SPONSORED_FILTER_DISABLED = "disabled";

/** Criteria with the platform's names, see `SearchObject`. */
export type SearchCriteria = Record<string, unknown>;

/** A search for several appointments that are booked together. */
export interface MultipleAppointmentsSearch {
  querystring: SearchCriteria;
  post: { activities: ServiceToBook[]; nextResults?: unknown };
  loading: { enabled: false };
}

export const isMultipleAppointmentsSearch = (
  params: SearchCriteria | MultipleAppointmentsSearch | null,
): params is MultipleAppointmentsSearch => params !== null && "post" in params;

export interface ServiceToBook {
  activityid: Id;
  resourceids?: Id[];
  resource_consumerid?: Id;
}

/** A week to search for. Without a date, the first week that has slots. */
export interface RequestedWeek {
  page: number;
  start_date?: string;
  /** Continues the previous search at each location. Otherwise the platform starts a new search. */
  continuesSearch?: boolean;
  /**
   * Set when the user goes back a week: the result has to begin before this date. Otherwise the page before is
   * searched, because this week has no slots.
   */
  mustStartBefore?: string;
  /**
   * Key: page number. The first days of the weeks between the first page and a date that the user has chosen. These
   * weeks get pages, so that going back leads through them.
   */
  startDatePages?: Record<number, string>;
  /** The row that the user is reading day by day. It keeps its position in the list, even in a week without slots. */
  pinnedRow?: { row: WeekRow; partView: ListPartView };
  /** The app has prefilled the insurance. If there are no slots with it, slots without insurance are shown. */
  isInsurancePrefilled?: boolean;
}

export interface SearchResultSlice {
  /** One response for each location. */
  rawResponse: readonly SlotResponse[];
  searchParams: SearchCriteria | MultipleAppointmentsSearch | null;
  /** Begins with 1. */
  pageCounter: number;
  multipleData: Record<string, SearchContinuation>;
  /** Key: page number. Value: its first day. */
  startDatePages: Record<number, string>;
  firstStartDate: string | null;
  emptyAvailabilities: boolean;
  /** When the shown responses arrived, in milliseconds. */
  searchedAt: number;
  /** The latest requested week. Responses to earlier requests are ignored, and a retry requests this week again. */
  requestedWeek: RequestedWeek | null;
}

export interface RetryBudget {
  /** Number of retries that are left. */
  attempts: number;
  /** The patient has agreed to wait, so the app retries without asking. */
  confirmed: boolean;
}

export interface DoctorNextSlot {
  resourceid: Id;
  areaid?: Id;
  data: (WeekRow & { firstAvaPreview?: string }) | null;
  apiStatus: ApiStatus;
}

/** How one part of the list is shown: the chosen day on phones, and whether all slots are visible. */
export interface ListPartView {
  date?: string;
  /** Shows the last day first, because the user has come back from the following week. */
  startsWithLastDay?: boolean;
  /**
   * Distance in pixels between the top of the window and the buttons that change the day, before another week was
   * loaded. The page then scrolls until the distance is the same again, so that the buttons do not move away from the
   * user's finger.
   */
  top?: number;
  isExpanded: boolean;
}

export interface AvailabilitiesState extends BookingState, StateWithInsuranceCards {
  /** Criteria of the user's own search, also while the list shows another search. */
  querystring: SearchCriteria;
  isMultiple: boolean;
  isMultipleArea: boolean;
  currentAvailabilitiesView: ShownSearchView;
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
    previews: DoctorNextSlot[];
    /** The shown week, in which these doctors have no slots. */
    week: RequestedWeek | null;
    timer: ReturnType<typeof setTimeout> | null;
  };
  /** Ids of slots that overlap with events in the phone's calendar. */
  conflictingSlots: Id[];
  /** The booking summary is loading or sending. */
  loader: boolean;
  /** The list is waiting for the slots of a week. */
  isSearching: boolean;
  slots: { data: readonly SlotRow[]; header: SlotListHeader; retyFetchAttempts: RetryBudget };
  /** How the parts of the shown week are displayed. Key: part of the list. */
  partViews: Record<string, ListPartView>;
  /** The two columns of the insurance comparison: the searched insurance and the other one. */
  comparedSlots: {
    comparedData: readonly ComparedSlotGroup[];
    currentData: readonly ComparedSlotGroup[];
    header: Partial<FirstSlotComparison> & { currentInsuranceName?: string; comparedInsuranceName?: string };
    isFetching: boolean;
    selected: ComparedSlotGroup | null;
    /** The search with which each column continues. */
    next: { compared?: SearchResultSlice; current?: SearchResultSlice };
  };
  deferredBanner: boolean;
  comparisonBanner: boolean;
  conflictsBanner: boolean;
  /** Another insurance for which the clinic only accepts requests. */
  deferredComparisonData: SuggestedInsurance | null;
  neighbourDialog: boolean;
  retryDialog: boolean;
  lockRequestErrorDialog: boolean;
  availabilitiesFeedbackDialog: boolean;
  weekNavigation: { top: boolean; bottom: boolean };
  changeDate: boolean;
  sponsoredResources: {
    visible: boolean | null;
    enabled: typeof SPONSORED_FILTER_ENABLED | typeof SPONSORED_FILTER_DISABLED;
  };
  uploadDocument: UploadedDocumentsState;
  searchPatient: PatientSearchState;
}

export const createEmptySearch = (searchParams: SearchResultSlice["searchParams"] = null): SearchResultSlice => ({
  rawResponse: [],
  searchParams,
  pageCounter: 1,
  multipleData: {},
  startDatePages: {},
  firstStartDate: null,
  emptyAvailabilities: false,
  searchedAt: 0,
  requestedWeek: null,
});
