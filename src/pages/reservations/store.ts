import { createSlice, type PayloadAction, type ThunkAction, type UnknownAction } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { type PageStore, StoreFactory } from "../../core/page/store-factory.ts";
import type { CheckinConfiguration } from "../../records/checkin-code.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { AdditionalData, AppointmentSettings, ByInstance, ListQuery } from "./requests.ts";

export interface ReservationsState {
  additionalData: AdditionalData;
  /** The appointment that the page shows, one of the list. */
  reservation: ReservationFields | null;
  /** The one that the page is to show as soon as the list has come. */
  awaited: Id | null;
  reservations: {
    requesting: boolean;
    /** Query of the latest list request. */
    fetchParams: ListQuery;
    data: ReservationFields[];
    /** Whether the list has come. Until then there is at most the appointment that was handed over. */
    isWhole: boolean;
    /** The appointment that was handed over shows without a request. */
    notFetch: boolean;
  };
  /** The appointment that was booked or moved just now. */
  justChosen: Id | null;
  /** Whose appointments these are. */
  userid: Id | null;
  checkinConfigs: ByInstance<CheckinConfiguration>;
  checkedInBanner: CheckedInBanner;
}

interface CheckedInBanner {
  show: boolean;
  type: "success" | "danger" | null;
  /** Key of a text, or a text of the platform. */
  msg: string;
}

const noBanner: CheckedInBanner = { show: false, type: null, msg: "" };

const initialState: ReservationsState = {
  additionalData: { kiv_configurations: {} },
  reservation: null,
  awaited: null,
  reservations: { requesting: true, fetchParams: {}, data: [], isWhole: false, notFetch: false },
  justChosen: null,
  userid: null,
  checkinConfigs: {},
  checkedInBanner: noBanner,
};

const slice = createSlice({
  name: "reservations",
  initialState,
  reducers: {
    setRequesting({ reservations }, { payload }: PayloadAction<boolean>) {
      reservations.requesting = payload;
    },
    setFetchParams({ reservations }, { payload }: PayloadAction<ListQuery>) {
      reservations.fetchParams = payload;
    },
    reservationsReceived({ reservations }, { payload }: PayloadAction<ReservationFields[]>) {
      reservations.data = payload;
      reservations.isWhole = true;
      reservations.requesting = false;
    },
    /** What is known of a change before the list tells of it. */
    amendReservation(state, { payload }: PayloadAction<{ resid: Id; fields: ReservationFields }>) {
      for (const one of [...state.reservations.data, state.reservation]) {
        if (one?.resid === payload.resid) Object.assign(one, payload.fields);
      }
    },
    setNotFetch({ reservations }, { payload }: PayloadAction<boolean>) {
      reservations.notFetch = payload;
    },
    awaitReservation(state, { payload }: PayloadAction<Id>) {
      state.awaited = payload;
    },
    selectReservation(state, { payload }: PayloadAction<ReservationFields | null>) {
      state.reservation = payload;
      state.awaited = null;
    },
    setAdditionalData(state, { payload }: PayloadAction<AdditionalData>) {
      state.additionalData = payload;
    },
    setUser(state, { payload }: PayloadAction<Id | null>) {
      state.userid = payload;
      // Should the new person's list fail to come, nobody else's may stand under that name.
      Object.assign(state.reservations, { data: [], isWhole: false });
      state.reservation = null;
    },
    setCheckinConfigs(state, { payload }: PayloadAction<ReservationsState["checkinConfigs"] | undefined>) {
      state.checkinConfigs = { ...payload };
    },
    setCheckedInBanner(state, { payload }: PayloadAction<CheckedInBanner>) {
      state.checkedInBanner = payload;
    },
    closeCheckedInBanner(state) {
      state.checkedInBanner = noBanner;
    },
  },
});

export const {
  setRequesting,
  setFetchParams,
  reservationsReceived,
  amendReservation,
  setNotFetch,
  awaitReservation,
  selectReservation,
  setAdditionalData,
  setUser,
  setCheckinConfigs,
  setCheckedInBanner,
  closeCheckedInBanner,
} = slice.actions;

export type ReservationsStore = PageStore<ReservationsState>;
/** An action that talks to the platform: `dispatch(operation(KIV, …))`. */
export type Operation<Result = Promise<void>> = ThunkAction<Result, ReservationsState, unknown, UnknownAction>;

/** An appointment that another page hands over, with the settings that came with it. */
export interface Seed {
  reservation: ReservationFields;
  checkinConfigs?: ByInstance<CheckinConfiguration>;
  kivConfigurations?: ByInstance<AppointmentSettings>;
}

export function createReservationsStore(KIV: Kiv, userid?: Id, seed?: Seed): ReservationsStore {
  const ownId = KIV.isFromKEZ111() ? undefined : KIV.getLoggedUserId();
  const seeded = seed && {
    additionalData: { kiv_configurations: seed.kivConfigurations ?? {} },
    reservations: { requesting: false, fetchParams: {}, data: [seed.reservation], isWhole: false, notFetch: true },
    checkinConfigs: seed.checkinConfigs ?? {},
    justChosen: seed.reservation.resid ?? null,
  };
  return StoreFactory({ ...initialState, userid: userid ?? ownId ?? null, ...seeded }, slice.reducer);
}

/** The address may name another person than the store was made for. */
export function followPerson({ getState, dispatch }: ReservationsStore, userid: Id | undefined): void {
  if (!empty(userid) && String(userid) !== String(getState().userid)) dispatch(setUser(userid ?? null));
}

export const useReservations = useSelector.withTypes<ReservationsState>();
export const useReservationsDispatch = useDispatch.withTypes<ReservationsStore["dispatch"]>();
