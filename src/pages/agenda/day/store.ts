import { combineReducers, type Reducer, type ThunkAction, type UnknownAction } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import { formatInstanceDate, formatTodayInstanceDate, parseInstanceDate } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { type PageStore, StoreFactory } from "../../../core/page/store-factory.ts";
import { type PatientSearchState, searchPatientReducer } from "../../../kit/clinic/patient-search.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { parseQueryString } from "../../../utilities/query.ts";

/** Selects the appointments of one day, or all appointments of one patient. */
export type AgendaQuery = { start_date?: string; userid?: string };

export interface AgendaReservationsState {
  querystring: AgendaQuery;
  isFetching: boolean;
  /**
   * Parameters of the latest request, except for refreshes in the background. Responses to earlier requests are
   * ignored.
   */
  fetchParams: Record<string, unknown>;
  items: ReservationFields[];
  /** The date at the clinic when the list was fetched. */
  today?: string;
  hasFailed: boolean;
  /** Explains to the user why the list could not be loaded. */
  failureText?: string;
}

export interface AgendaState {
  reservations: AgendaReservationsState;
  showOnlyMyAppointments: boolean;
  showOnlyMyAppointmentsOptionVisibility: boolean;
  searchPatient: PatientSearchState;
}

type AgendaAction =
  | { type: "UPDATE_QUERYSTRING"; querystring: AgendaQuery }
  | { type: "FETCH_RESERVATIONS"; fetchParams: AgendaReservationsState["fetchParams"] }
  | ({ type: "RECEIVE_RESERVATIONS"; reservations: ReservationFields[] } & Pick<
      AgendaReservationsState,
      "today" | "hasFailed" | "failureText"
    >)
  | { type: "TOGGLE_MY_APPOINTMENTS"; state: boolean };

/** Returns the action unchanged, so that the compiler checks its fields. */
export const createAgendaAction = (action: AgendaAction): AgendaAction => action;

const INITIAL_RESERVATIONS_STATE: AgendaReservationsState = {
  querystring: {},
  isFetching: false,
  fetchParams: {},
  items: [],
  hasFailed: false,
};

function reservations(state = INITIAL_RESERVATIONS_STATE, action: UnknownAction): AgendaReservationsState {
  const typedAction = action as AgendaAction;
  switch (typedAction.type) {
    case "UPDATE_QUERYSTRING":
      // Clears the list, so that the previous rows do not appear under the new heading.
      return { ...INITIAL_RESERVATIONS_STATE, querystring: typedAction.querystring };
    case "FETCH_RESERVATIONS":
      return { ...state, isFetching: true, fetchParams: typedAction.fetchParams };
    case "RECEIVE_RESERVATIONS":
      return {
        ...state,
        isFetching: false,
        items: typedAction.reservations,
        today: typedAction.today,
        hasFailed: typedAction.hasFailed,
        failureText: typedAction.failureText,
      };
    default:
      return state;
  }
}

const showOnlyMyAppointmentsReducer: Reducer<boolean> = (state = true, action) => {
  const typedAction = action as AgendaAction;
  return typedAction.type === "TOGGLE_MY_APPOINTMENTS" ? typedAction.state : state;
};

export const OWN_ONLY_STORAGE_KEY = "kivResourceShowOnlyMyAppointmentsPreference";

function getInitialQuery(KIV: Kiv, text: string): AgendaQuery {
  const fixedUserId = KIV.querystring.userid;
  if (!empty(fixedUserId)) return { userid: String(fixedUserId) };
  const { start_date, userid } = text && text !== "null" ? parseQueryString(text) : {};
  if (!empty(userid)) return { userid };
  // Replaces an impossible date (31 February) by today. Otherwise the platform would list every day.
  const parsedDay = start_date ? parseInstanceDate(KIV, start_date) : undefined;
  const isValidDay = parsedDay && !Number.isNaN(parsedDay.getTime());
  return { start_date: isValidDay ? formatInstanceDate(KIV, parsedDay) : formatTodayInstanceDate(KIV) };
}

const canHideColleagues = (KIV: Kiv): boolean =>
  !KIV.config.isPortalInstance() &&
  KIV.isAdvancedResourceLoggedIn() &&
  !empty(KIV.getLoggedUserDataField("is_operator_allowed_to_manage_only_assigned_resources"));

export type AgendaStore = PageStore<AgendaState>;
export type AgendaThunk<Result = Promise<void>> = ThunkAction<Result, AgendaState, unknown, UnknownAction>;

/**
 * Creates the store. `text` is the query from the route. Without a query, the list shows today. If the app was opened
 * for a single patient, the list always shows this patient.
 */
export const createAgendaStore = (KIV: Kiv, text: string): AgendaStore =>
  StoreFactory<AgendaState>(
    {
      reservations: { ...INITIAL_RESERVATIONS_STATE, querystring: getInitialQuery(KIV, text) },
      showOnlyMyAppointments: (KIV.localStorage.get(OWN_ONLY_STORAGE_KEY) as boolean | undefined) ?? true,
      showOnlyMyAppointmentsOptionVisibility: canHideColleagues(KIV),
    },
    combineReducers({
      reservations,
      showOnlyMyAppointments: showOnlyMyAppointmentsReducer,
      showOnlyMyAppointmentsOptionVisibility: (state: boolean = false) => state,
      searchPatient: searchPatientReducer,
    }) as unknown as Reducer<AgendaState>,
  );

export const useAgendaState = useSelector.withTypes<AgendaState>();
export const useAgendaDispatch = useDispatch.withTypes<AgendaStore["dispatch"]>();
