import type { Reducer } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import { type PageStore, StoreFactory } from "../../core/page/store-factory.ts";
import type { Id } from "../../core/platform-data.ts";

export interface NextAppointment {
  id: Id;
  resourceName: string;
  resourceImage: string;
  startTime: string;
  /** Date for display, with the weekday. */
  date: string;
  showResource: boolean;
  activityTitle: string;
  typologyTitle: string;
  areaImage: string;
}

/** Page of the app that a campaign opens. `query` contains the criteria of a search, or the route of any other page. */
interface InternalTarget {
  page: string;
  query?: string;
}

export interface Campaign {
  campaigns__campaignid: Id;
  templates__homepage_properties: {
    title: string;
    subtitle: string;
    color_title: string;
    color_subtitle: string;
    background_image?: string | null;
    /** External URL. Opened if `internal` is empty. */
    target?: string;
    internal?: InternalTarget | null;
  };
}

/** `isLoaded` becomes true after the first response or error, and stays true while the data are fetched again. */
interface FetchState {
  requesting: boolean;
  isLoaded: boolean;
}

export interface HomeState {
  reservations: FetchState & { data: NextAppointment[] };
  dossier: FetchState & { newDocument: boolean };
  campaigns: FetchState & { data: Campaign[] };
}

type HomeAction =
  | { type: "REQUEST_RESERVATIONS" | "REQUEST_NEW_DOWNLOADS" | "REQUEST_CAMPAIGNS"; state: boolean }
  | { type: "RECEIVE_RESERVATIONS"; reservations: NextAppointment[] }
  | { type: "RECEIVE_NEW_DOWNLOADS"; newDocument: boolean }
  | { type: "RECEIVE_CAMPAIGNS"; state: Campaign[] };

const loadingFetchState: FetchState = { requesting: true, isLoaded: false };
const loadedFetchState: FetchState = { requesting: false, isLoaded: true };

/**
 * Returns the state after a request has started (`requesting` is true) or failed (false). In both cases the loaded data
 * stay.
 */
const createStateWithRequesting = <State extends FetchState>(state: State, requesting: boolean): State => ({
  ...state,
  requesting,
  isLoaded: state.isLoaded || !requesting,
});

const reservations: Reducer<HomeState["reservations"], HomeAction> = (
  state = { ...loadingFetchState, data: [] },
  action,
) => {
  if (action.type === "REQUEST_RESERVATIONS") return createStateWithRequesting(state, action.state);
  return action.type === "RECEIVE_RESERVATIONS" ? { ...loadedFetchState, data: action.reservations } : state;
};

const dossier: Reducer<HomeState["dossier"], HomeAction> = (
  state = { ...loadingFetchState, newDocument: false },
  action,
) => {
  if (action.type === "REQUEST_NEW_DOWNLOADS") return createStateWithRequesting(state, action.state);
  return action.type === "RECEIVE_NEW_DOWNLOADS" ? { ...loadedFetchState, newDocument: action.newDocument } : state;
};

const campaigns: Reducer<HomeState["campaigns"], HomeAction> = (state = { ...loadingFetchState, data: [] }, action) => {
  if (action.type === "REQUEST_CAMPAIGNS") return createStateWithRequesting(state, action.state);
  return action.type === "RECEIVE_CAMPAIGNS" ? { ...loadedFetchState, data: action.state } : state;
};

export type HomeStore = PageStore<HomeState>;

export const createHomeStore = (): HomeStore =>
  StoreFactory<HomeState>(undefined, { reservations, dossier, campaigns } as never);

export const useHomeState = useSelector.withTypes<HomeState>();
export type HomeDispatch = (action: HomeAction) => void;
export const useHomeDispatch = (): HomeDispatch => useDispatch();
