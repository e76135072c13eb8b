import { createSlice, type PayloadAction, type ThunkAction, type UnknownAction } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import type { Kiv } from "../../core/kiv.ts";
import { type PageStore, StoreFactory } from "../../core/page/store-factory.ts";
import type { Id } from "../../core/platform-data.ts";
import type { CheckinConfiguration } from "../../records/checkin-code.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { AppointmentSettings, ListQuery, ReceivedClinicSettings, SettingsByClinic } from "./requests.ts";

export interface ReservationsState {
  additionalData: ReceivedClinicSettings;
  /** The appointment that the page shows. */
  reservation: ReservationFields | null;
  /** Id of the appointment to select when the list has loaded. */
  residToSelect: Id | null;
  reservations: {
    requesting: boolean;
    /** Query of the latest request for the list. */
    fetchParams: ListQuery;
    data: ReservationFields[];
    /** Whether the complete list has loaded. Before that, `data` contains at most an appointment from another page. */
    hasCompleteList: boolean;
    /** Skips the next request for the list, because another page has passed on the appointment. */
    notFetch: boolean;
  };
  /** Id of the appointment that the user has just booked or rescheduled. */
  recentlyBookedResid: Id | null;
  /** Id of the user whose appointments are listed. */
  userid: Id | null;
  checkinConfigs: SettingsByClinic<CheckinConfiguration>;
  checkedInBanner: CheckedInBannerState;
}

interface CheckedInBannerState {
  show: boolean;
  type: "success" | "danger" | null;
  /** A translation key, or a text from the platform. */
  msg: string;
}

const HIDDEN_CHECKED_IN_BANNER_STATE: CheckedInBannerState = { show: false, type: null, msg: "" };

const initialState: ReservationsState = {
  additionalData: { kiv_configurations: {} },
  reservation: null,
  residToSelect: null,
  reservations: { requesting: true, fetchParams: {}, data: [], hasCompleteList: false, notFetch: false },
  recentlyBookedResid: null,
  userid: null,
  checkinConfigs: {},
  checkedInBanner: HIDDEN_CHECKED_IN_BANNER_STATE,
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
      reservations.hasCompleteList = true;
      reservations.requesting = false;
    },
    /** Updates some fields of an appointment in the list and on its page, without fetching the list again. */
    updateReservationFields(state, { payload }: PayloadAction<{ resid: Id; fields: ReservationFields }>) {
      for (const reservation of [...state.reservations.data, state.reservation]) {
        if (reservation?.resid === payload.resid) Object.assign(reservation, payload.fields);
      }
    },
    setSkipsNextFetch({ reservations }, { payload }: PayloadAction<boolean>) {
      reservations.notFetch = payload;
    },
    setResidToSelect(state, { payload }: PayloadAction<Id>) {
      state.residToSelect = payload;
    },
    selectReservation(state, { payload }: PayloadAction<ReservationFields | null>) {
      state.reservation = payload;
      state.residToSelect = null;
    },
    setReceivedClinicSettings(state, { payload }: PayloadAction<ReceivedClinicSettings>) {
      state.additionalData = payload;
    },
    setListUser(state, { payload }: PayloadAction<Id | null>) {
      state.userid = payload;
      // Clears the list, so that the previous user's appointments are not shown under another name if the request
      // fails.
      Object.assign(state.reservations, { data: [], hasCompleteList: false });
      state.reservation = null;
    },
    setCheckinConfigs(state, { payload }: PayloadAction<ReservationsState["checkinConfigs"] | undefined>) {
      state.checkinConfigs = { ...payload };
    },
    setCheckedInBanner(state, { payload }: PayloadAction<CheckedInBannerState>) {
      state.checkedInBanner = payload;
    },
    closeCheckedInBanner(state) {
      state.checkedInBanner = HIDDEN_CHECKED_IN_BANNER_STATE;
    },
  },
});

export const {
  setRequesting,
  setFetchParams,
  reservationsReceived,
  updateReservationFields,
  setSkipsNextFetch,
  setResidToSelect,
  selectReservation,
  setReceivedClinicSettings,
  setListUser,
  setCheckinConfigs,
  setCheckedInBanner,
  closeCheckedInBanner,
} = slice.actions;

export type ReservationsStore = PageStore<ReservationsState>;
export type ReservationsThunk<Result = Promise<void>> = ThunkAction<Result, ReservationsState, unknown, UnknownAction>;

/** An appointment that another page has saved, with the clinic's settings. */
export interface PreloadedReservation {
  reservation: ReservationFields;
  checkinConfigs?: SettingsByClinic<CheckinConfiguration>;
  kivConfigurations?: SettingsByClinic<AppointmentSettings>;
}

export function createReservationsStore(KIV: Kiv, userid?: Id, preloaded?: PreloadedReservation): ReservationsStore {
  const signedInUserId = KIV.isFromKEZ111() ? undefined : KIV.getLoggedUserId();
  const preloadedState = preloaded && {
    additionalData: { kiv_configurations: preloaded.kivConfigurations ?? {} },
    reservations: {
      requesting: false,
      fetchParams: {},
      data: [preloaded.reservation],
      hasCompleteList: false,
      notFetch: true,
    },
    checkinConfigs: preloaded.checkinConfigs ?? {},
    recentlyBookedResid: preloaded.reservation.resid ?? null,
  };
  return StoreFactory({ ...initialState, userid: userid ?? signedInUserId ?? null, ...preloadedState }, slice.reducer);
}

/** Switches the list to the user in the URL, if the store was created for another user. */
export function switchToRequestedUser({ getState, dispatch }: ReservationsStore, userid: Id | undefined): void {
  if (!empty(userid) && String(userid) !== String(getState().userid)) dispatch(setListUser(userid ?? null));
}

export const useReservationsState = useSelector.withTypes<ReservationsState>();
export const useReservationsDispatch = useDispatch.withTypes<ReservationsStore["dispatch"]>();
