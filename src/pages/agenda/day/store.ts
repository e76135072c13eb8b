import { combineReducers, type Reducer, type ThunkAction, type UnknownAction } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import { formatInstanceDate, formatTodayInstanceDate, parseInstanceDate } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { type PageStore, StoreFactory } from "../../../core/page/store-factory.ts";
import { type PatientSearchState, searchPatientReducer } from "../../../kit/clinic/patient-search.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { parseQueryString } from "../../../utilities/query.ts";

/** A day, or all days of one patient. */
export type AgendaQuery = { start_date?: string; userid?: string };

export interface AgendaReservations {
  querystring: AgendaQuery;
  isFetching: boolean;
  /** The latest request; answers to earlier ones belong to another day or patient. */
  fetchParams: Record<string, unknown>;
  items: ReservationFields[];
  /** The clinic's day when they were fetched. */
  today?: string;
  hasFailed: boolean;
  /** Why there are none. */
  failure?: string;
}

export interface AgendaState {
  reservations: AgendaReservations;
  showOnlyMyAppointments: boolean;
  showOnlyMyAppointmentsOptionVisibility: boolean;
  searchPatient: PatientSearchState;
}

type AgendaAction =
  | { type: "UPDATE_QUERYSTRING"; querystring: AgendaQuery }
  | { type: "FETCH_RESERVATIONS"; fetchParams: AgendaReservations["fetchParams"] }
  | ({ type: "RECEIVE_RESERVATIONS"; reservations: ReservationFields[] } & Pick<
      AgendaReservations,
      "today" | "hasFailed" | "failure"
    >)
  | { type: "TOGGLE_MY_APPOINTMENTS"; state: boolean };

/** For `dispatch`: the compiler then knows what each action carries. */
export const agendaAction = (action: AgendaAction): AgendaAction => action;

const noReservations: AgendaReservations = {
  querystring: {},
  isFetching: false,
  fetchParams: {},
  items: [],
  hasFailed: false,
};

function reservations(state = noReservations, action: UnknownAction): AgendaReservations {
  const known = action as AgendaAction;
  switch (known.type) {
    case "UPDATE_QUERYSTRING":
      // The rows of another day or patient must not stand under the new heading.
      return { ...noReservations, querystring: known.querystring };
    case "FETCH_RESERVATIONS":
      return { ...state, isFetching: true, fetchParams: known.fetchParams };
    case "RECEIVE_RESERVATIONS":
      return {
        ...state,
        isFetching: false,
        items: known.reservations,
        today: known.today,
        hasFailed: known.hasFailed,
        failure: known.failure,
      };
    default:
      return state;
  }
}

const showOnlyMine: Reducer<boolean> = (state = true, action) => {
  const known = action as AgendaAction;
  return known.type === "TOGGLE_MY_APPOINTMENTS" ? known.state : state;
};

export const OWN_ONLY = "kivResourceShowOnlyMyAppointmentsPreference";

function firstQuery(KIV: Kiv, text: string): AgendaQuery {
  const fixed = KIV.querystring.userid;
  if (!empty(fixed)) return { userid: String(fixed) };
  const { start_date, userid } = text && text !== "null" ? parseQueryString(text) : {};
  if (!empty(userid)) return { userid };
  // The platform lists every day for one that there is none of, such as 31 February.
  const day = start_date ? parseInstanceDate(KIV, start_date) : undefined;
  const isDay = day && !Number.isNaN(day.getTime());
  return { start_date: isDay ? formatInstanceDate(KIV, day) : formatTodayInstanceDate(KIV) };
}

const offersOwnOnly = (KIV: Kiv): boolean =>
  !KIV.config.isPortalInstance() &&
  KIV.isAdvancedResourceLoggedIn() &&
  !empty(KIV.getLoggedUserDataField("is_operator_allowed_to_manage_only_assigned_resources"));

export type AgendaStore = PageStore<AgendaState>;
export type Operation<Result = Promise<void>> = ThunkAction<Result, AgendaState, unknown, UnknownAction>;

/** The route's text says what the page opens with; without one it is today. */
export const createAgendaStore = (KIV: Kiv, text: string): AgendaStore =>
  StoreFactory<AgendaState>(
    {
      reservations: { ...noReservations, querystring: firstQuery(KIV, text) },
      showOnlyMyAppointments: (KIV.localStorage.get(OWN_ONLY) as boolean | undefined) ?? true,
      showOnlyMyAppointmentsOptionVisibility: offersOwnOnly(KIV),
    },
    combineReducers({
      reservations,
      showOnlyMyAppointments: showOnlyMine,
      showOnlyMyAppointmentsOptionVisibility: (state: boolean = false) => state,
      searchPatient: searchPatientReducer,
    }) as unknown as Reducer<AgendaState>,
  );

export const useAgenda = useSelector.withTypes<AgendaState>();
export const useAgendaDispatch = useDispatch.withTypes<AgendaStore["dispatch"]>();
