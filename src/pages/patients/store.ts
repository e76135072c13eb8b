/*
 * Holds the state of the patient console in a Redux store: settings and permissions, the patient's
 * card, the appointments and the patient search. Permissions and list options are worked out once,
 * when the store is created, and handed in as the starting state. Choosing another userid empties
 * the appointments at once, while the card of the previous patient stays until showCard replaces
 * it. The hook for the search for the next patient relies on this overlap.
 */
import { createSlice, type PayloadAction, type ThunkAction, type UnknownAction } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import type { Kiv } from "../../core/kiv.ts";
import { type PageStore, StoreFactory } from "../../core/page/store-factory.ts";
import type { Id } from "../../core/platform-data.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import { type PatientSearchState, searchPatientReducer } from "../../kit/clinic/patient-search.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import {
  canOperatorCreatePatient,
  canOperatorUpdatePatient,
  shouldHideAdminElements,
} from "../../staff/staff-permissions.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { SplitAppointments } from "./appointment-item.ts";
import { type AppointmentListOptions, loadAppointmentListOptions } from "./appointment-list-options.ts";
import type { PatientCard } from "./patient-card.ts";

export interface ConsoleGlobalState extends AppointmentListOptions {
  userid: Id | null;
  /** URL of the report of all appointments. Empty if the user may not see it. */
  statistics: string;
  /**
   * This flag and the three below are settled when the store is created, and no reducer here
   * changes them.
   */
  hideSearchSection: boolean;
  hideAddPatient: boolean;
  hideEditPatient: boolean;
  hideToggles: boolean;
}

/**
 * The status lies outside ApiStatus until something has been requested or shown.
 */
interface LoadState<Data> {
  data: Data;
  status: ApiStatus | "";
}

export interface ReservationsState extends LoadState<SplitAppointments> {
  /** The appointments as the platform has sent them. */
  rawData: ReservationFields[];
  /** Why the appointments could not be fetched. */
  failure?: string;
}

export interface ConsoleState {
  global: ConsoleGlobalState;
  user: LoadState<Partial<PatientCard>>;
  reservations: ReservationsState;
  searchPatient: PatientSearchState;
}

const emptyPatientCardState: ConsoleState["user"] = { data: {}, status: "" };
/**
 * Serves both as the initial state and as the state to return to when the userid changes.
 */
const emptyReservationsState: ReservationsState = { data: {}, rawData: [], status: "" };

/**
 * The cast of the empty initial state holds because createPatientConsoleStore hands in a complete
 * global state.
 */
const globalSlice = createSlice({
  name: "global",
  initialState: {} as ConsoleGlobalState,
  reducers: {
    // Assigning to the state is allowed here, since Redux Toolkit runs reducers on an Immer draft.
    setUserid(state, { payload }: PayloadAction<Id | null>) {
      state.userid = payload;
    },
    setOptFutureRes(state, { payload }: PayloadAction<boolean>) {
      state.optFutureRes = payload;
    },
    setOptCancelledRes(state, { payload }: PayloadAction<boolean>) {
      state.optCancelledRes = payload;
    },
  },
});

export const { setUserid, setOptFutureRes, setOptCancelledRes } = globalSlice.actions;

const patientCardSlice = createSlice({
  name: "user",
  initialState: emptyPatientCardState,
  reducers: {
    // The card arrives complete, so this slice goes straight to fulfilled and has no pending or
    // rejected state.
    showCard: (_, { payload }: PayloadAction<PatientCard>) => ({ data: payload, status: ApiStatus.fulfilled }),
  },
});

export const { showCard } = patientCardSlice.actions;

const reservationsSlice = createSlice({
  name: "reservations",
  initialState: emptyReservationsState,
  reducers: {
    // Changes the status alone, so the appointments already loaded stay in the state during a new
    // request.
    reservationsRequested(state) {
      state.status = ApiStatus.pending;
    },
    // Built without the old state, which drops the failure of an earlier attempt.
    reservationsReceived: (_, { payload }: PayloadAction<Pick<ReservationsState, "data" | "rawData">>) => ({
      ...payload,
      status: ApiStatus.fulfilled,
    }),
    // Keeps data and rawData, so a failed request does not empty the list that was there before.
    reservationsFailed: (state, { payload }: PayloadAction<string | undefined>) => ({
      ...state,
      failure: payload,
      status: ApiStatus.rejected,
    }),
  },
  // setUserid belongs to the global slice. Reacting to the same action changes both slices in one
  // dispatch, so there is no moment with the new id and the old list. Setting the same userid
  // again empties the list too.
  extraReducers: (builder) =>
    // Removes the previous patient's appointments, so that they never appear under another name.
    builder.addCase(setUserid, () => emptyReservationsState),
});

export const { reservationsRequested, reservationsReceived, reservationsFailed } = reservationsSlice.actions;

export type ConsoleStore = PageStore<ConsoleState>;
export type ConsoleThunk<Result = Promise<void>> = ThunkAction<Result, ConsoleState, unknown, UnknownAction>;

function getAppointmentsReportUrl(KIV: Kiv): string {
  // All three conditions must hold: an admin login, a desktop and the operator's own permission
  // for statistics.
  const isAllowed =
    KIV.isAdminLoggedIn() &&
    KIV.config.isDesktop() &&
    !empty(KIV.getLoggedUserDataField("is_operator_allowed_view_statistics"));
  const reports = (KIV.config.getAccessPointConfig("backoffice") as { reports?: string } | undefined)?.reports;
  // The report is appended with "&", so the configured address must already carry a query:
  // "base?a=1" becomes "base?a=1&report=reservationsKiv".
  return isAllowed && reports ? `${reports}&report=reservationsKiv` : "";
}

export function createPatientConsoleStore(KIV: Kiv, userid: Id | null): ConsoleStore {
  const usesLegacySearch = KIV.config.isSettingOn("forceKivPatientSearchOnLegacy");
  // The legacy search works with fixed options, without future and with cancelled appointments,
  // and ignores the loaded ones. The toggles are hidden in that case, as there is nothing to
  // choose.
  const options = usesLegacySearch ? { optFutureRes: false, optCancelledRes: true } : loadAppointmentListOptions(KIV);
  const global: ConsoleGlobalState = {
    userid,
    ...options,
    statistics: getAppointmentsReportUrl(KIV),
    hideSearchSection: shouldHideAdminElements(KIV),
    hideAddPatient: !canOperatorCreatePatient(KIV),
    hideEditPatient: !canOperatorUpdatePatient(KIV),
    hideToggles: usesLegacySearch,
  };
  return StoreFactory<ConsoleState>(
    { global },
    {
      global: globalSlice.reducer,
      user: patientCardSlice.reducer,
      reservations: reservationsSlice.reducer,
      searchPatient: searchPatientReducer,
    },
  );
}

export const useConsoleState = useSelector.withTypes<ConsoleState>();
/**
 * Returns true while staff search for the next patient and the previous one is still shown. Buttons are then disabled,
 * so that staff do not change the wrong patient.
 */
export const useIsSearchingNextPatient = (): boolean =>
  useConsoleState(({ searchPatient: { selectedUser, patients }, user }) => {
    // With no selected user and "mar" typed, this is true, and the buttons are disabled if a card
    // is shown. Selecting a user or clearing the text ends it. The selector returns a plain
    // boolean, so components render again only when it flips, not at each keystroke.
    const isSearching = !selectedUser && patients.searchText !== "";
    return isSearching && user.status === ApiStatus.fulfilled;
  });
export const useConsoleDispatch = useDispatch.withTypes<ConsoleStore["dispatch"]>();
