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
import { type ListOptions, loadListOptions } from "./list-options.ts";
import type { PatientCard } from "./patient-card.ts";

export interface GlobalState extends ListOptions {
  userid: Id | null;
  /** URL of the report of all appointments. Empty if the user may not see it. */
  statistics: string;
  hideSearchSection: boolean;
  hideAddPatient: boolean;
  hideEditPatient: boolean;
  hideToggles: boolean;
}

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
  global: GlobalState;
  user: LoadState<Partial<PatientCard>>;
  reservations: ReservationsState;
  searchPatient: PatientSearchState;
}

const emptyCard: ConsoleState["user"] = { data: {}, status: "" };
const emptyReservations: ReservationsState = { data: {}, rawData: [], status: "" };

const globalSlice = createSlice({
  name: "global",
  initialState: {} as GlobalState,
  reducers: {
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

const userSlice = createSlice({
  name: "user",
  initialState: emptyCard,
  reducers: {
    showCard: (_, { payload }: PayloadAction<PatientCard>) => ({ data: payload, status: ApiStatus.fulfilled }),
  },
});

export const { showCard } = userSlice.actions;

const reservationsSlice = createSlice({
  name: "reservations",
  initialState: emptyReservations,
  reducers: {
    reservationsRequested(state) {
      state.status = ApiStatus.pending;
    },
    reservationsReceived: (_, { payload }: PayloadAction<Pick<ReservationsState, "data" | "rawData">>) => ({
      ...payload,
      status: ApiStatus.fulfilled,
    }),
    reservationsFailed: (state, { payload }: PayloadAction<string | undefined>) => ({
      ...state,
      failure: payload,
      status: ApiStatus.rejected,
    }),
  },
  extraReducers: (builder) =>
    // Removes the previous patient's appointments, so that they never appear under another name.
    builder.addCase(setUserid, () => emptyReservations),
});

export const { reservationsRequested, reservationsReceived, reservationsFailed } = reservationsSlice.actions;

export type ConsoleStore = PageStore<ConsoleState>;
export type ConsoleThunk<Result = Promise<void>> = ThunkAction<Result, ConsoleState, unknown, UnknownAction>;

function getReportUrl(KIV: Kiv): string {
  const isAllowed =
    KIV.isAdminLoggedIn() &&
    KIV.config.isDesktop() &&
    !empty(KIV.getLoggedUserDataField("is_operator_allowed_view_statistics"));
  const reports = (KIV.config.getAccessPointConfig("backoffice") as { reports?: string } | undefined)?.reports;
  return isAllowed && reports ? `${reports}&report=reservationsKiv` : "";
}

export function createPatientConsoleStore(KIV: Kiv, userid: Id | null): ConsoleStore {
  const usesLegacySearch = KIV.config.isSettingOn("forceKivPatientSearchOnLegacy");
  const options = usesLegacySearch ? { optFutureRes: false, optCancelledRes: true } : loadListOptions(KIV);
  const global: GlobalState = {
    userid,
    ...options,
    statistics: getReportUrl(KIV),
    hideSearchSection: shouldHideAdminElements(KIV),
    hideAddPatient: !canOperatorCreatePatient(KIV),
    hideEditPatient: !canOperatorUpdatePatient(KIV),
    hideToggles: usesLegacySearch,
  };
  return StoreFactory<ConsoleState>(
    { global },
    {
      global: globalSlice.reducer,
      user: userSlice.reducer,
      reservations: reservationsSlice.reducer,
      searchPatient: searchPatientReducer,
    },
  );
}

export const useConsole = useSelector.withTypes<ConsoleState>();
/**
 * Returns true while staff search for the next patient and the previous one is still shown. Buttons are then disabled,
 * so that nobody changes the wrong patient.
 */
export const useIsSearchingNextPatient = (): boolean =>
  useConsole(({ searchPatient: { selectedUser, patients }, user }) => {
    const isSearching = !selectedUser && patients.searchText !== "";
    return isSearching && user.status === ApiStatus.fulfilled;
  });
export const useConsoleDispatch = useDispatch.withTypes<ConsoleStore["dispatch"]>();
