import { createSlice, type PayloadAction, type ThunkAction, type UnknownAction } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { type PageStore, StoreFactory } from "../../core/page/store-factory.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import { type PatientSearchState, searchPatientReducer } from "../../kit/clinic/patient-search.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { canOperatorCreatePatient, canOperatorUpdatePatient, hidesAdminElements } from "../../staff/rights.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { SplitAppointments } from "./appointments.ts";
import type { PatientCard } from "./card.ts";
import { type ListOptions, readListOptions } from "./options.ts";

export interface GlobalState extends ListOptions {
  userid: Id | null;
  /** Address of the report of all appointments; empty for who may not see it. */
  statistics: string;
  hideSearchSection: boolean;
  hideAddPatient: boolean;
  hideEditPatient: boolean;
  hideToggles: boolean;
}

interface Slot<Data> {
  data: Data;
  status: ApiStatus | "";
}

export interface ReservationsState extends Slot<SplitAppointments> {
  /** As the platform has sent them. */
  rawData: ReservationFields[];
  /** Why there are none. */
  failure?: string;
}

export interface ConsoleState {
  global: GlobalState;
  user: Slot<Partial<PatientCard>>;
  reservations: ReservationsState;
  searchPatient: PatientSearchState;
}

const noCard: ConsoleState["user"] = { data: {}, status: "" };
const noReservations: ReservationsState = { data: {}, rawData: [], status: "" };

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
  initialState: noCard,
  reducers: {
    showCard: (_, { payload }: PayloadAction<PatientCard>) => ({ data: payload, status: ApiStatus.fulfilled }),
  },
});

export const { showCard } = userSlice.actions;

const reservationsSlice = createSlice({
  name: "reservations",
  initialState: noReservations,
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
    // Nothing of the patient before may stand under another name.
    builder.addCase(setUserid, () => noReservations),
});

export const { reservationsRequested, reservationsReceived, reservationsFailed } = reservationsSlice.actions;

export type ConsoleStore = PageStore<ConsoleState>;
export type Operation<Result = Promise<void>> = ThunkAction<Result, ConsoleState, unknown, UnknownAction>;

function reportAddress(KIV: Kiv): string {
  const isOffered =
    KIV.isAdminLoggedIn() &&
    KIV.config.isDesktop() &&
    !empty(KIV.getLoggedUserDataField("is_operator_allowed_view_statistics"));
  const reports = (KIV.config.getAccessPointConfig("backoffice") as { reports?: string } | undefined)?.reports;
  return isOffered && reports ? `${reports}&report=reservationsKiv` : "";
}

export function createPatientConsoleStore(KIV: Kiv, userid: Id | null): ConsoleStore {
  const searchOnLegacy = KIV.config.isSettingOn("forceKivPatientSearchOnLegacy");
  const options = searchOnLegacy ? { optFutureRes: false, optCancelledRes: true } : readListOptions(KIV);
  const global: GlobalState = {
    userid,
    ...options,
    statistics: reportAddress(KIV),
    hideSearchSection: hidesAdminElements(KIV),
    hideAddPatient: !canOperatorCreatePatient(KIV),
    hideEditPatient: !canOperatorUpdatePatient(KIV),
    hideToggles: searchOnLegacy,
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
/** Whoever has typed the next caller's name must change nothing of the one who still stands there. */
export const useNextAwaited = (): boolean =>
  useConsole(({ searchPatient: { selectedUser, patients }, user }) => {
    const isLookedFor = !selectedUser && patients.searched !== "";
    return isLookedFor && user.status === ApiStatus.fulfilled;
  });
export const useConsoleDispatch = useDispatch.withTypes<ConsoleStore["dispatch"]>();
