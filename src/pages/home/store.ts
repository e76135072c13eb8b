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

/** Page of the app that a campaign opens. For a search, `query` has the criteria, otherwise the route. */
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

/** `isLoaded` stays true while data from an earlier visit to the page are fetched again. */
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

const waiting: FetchState = { requesting: true, isLoaded: false };
const received: FetchState = { requesting: false, isLoaded: true };

/** Marks data as being fetched, or as not fetched any more after an error. In both cases the loaded data stay. */
const setRequesting = <State extends FetchState>(state: State, requesting: boolean): State => ({
  ...state,
  requesting,
  isLoaded: state.isLoaded || !requesting,
});

const reservations: Reducer<HomeState["reservations"], HomeAction> = (state = { ...waiting, data: [] }, action) => {
  if (action.type === "REQUEST_RESERVATIONS") return setRequesting(state, action.state);
  return action.type === "RECEIVE_RESERVATIONS" ? { ...received, data: action.reservations } : state;
};

const dossier: Reducer<HomeState["dossier"], HomeAction> = (state = { ...waiting, newDocument: false }, action) => {
  if (action.type === "REQUEST_NEW_DOWNLOADS") return setRequesting(state, action.state);
  return action.type === "RECEIVE_NEW_DOWNLOADS" ? { ...received, newDocument: action.newDocument } : state;
};

const campaigns: Reducer<HomeState["campaigns"], HomeAction> = (state = { ...waiting, data: [] }, action) => {
  if (action.type === "REQUEST_CAMPAIGNS") return setRequesting(state, action.state);
  return action.type === "RECEIVE_CAMPAIGNS" ? { ...received, data: action.state } : state;
};

export type HomeStore = PageStore<HomeState>;

export const createHomeStore = (): HomeStore =>
  StoreFactory<HomeState>(undefined, { reservations, dossier, campaigns } as never);

export const useHome = useSelector.withTypes<HomeState>();
export type HomeDispatch = (action: HomeAction) => void;
export const useHomeDispatch = (): HomeDispatch => useDispatch();
