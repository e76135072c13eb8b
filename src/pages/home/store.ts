import type { Reducer } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import type { Id } from "../../core/envelope.ts";
import { type PageStore, StoreFactory } from "../../core/page/store-factory.ts";

export interface NextAppointment {
  id: Id;
  resourceName: string;
  resourceImage: string;
  startTime: string;
  /** As it is shown. */
  date: string;
  showResource: boolean;
  activityTitle: string;
  typologyTitle: string;
  areaImage: string;
}

/** A page of the app; for a search `query` holds its criteria, otherwise the route. */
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
    /** Address of a page elsewhere, opened when no page of the app is named. */
    target?: string;
    internal?: InternalTarget | null;
  };
}

/** `isKnown` stays true while what an earlier visit has brought is being fetched again. */
interface Fetched {
  requesting: boolean;
  isKnown: boolean;
}

export interface HomeState {
  reservations: Fetched & { data: NextAppointment[] };
  dossier: Fetched & { newDocument: boolean };
  campaigns: Fetched & { data: Campaign[] };
}

type Action =
  | { type: "REQUEST_RESERVATIONS" | "REQUEST_NEW_DOWNLOADS" | "REQUEST_CAMPAIGNS"; state: boolean }
  | { type: "RECEIVE_RESERVATIONS"; reservations: NextAppointment[] }
  | { type: "RECEIVE_NEW_DOWNLOADS"; newDocument: boolean }
  | { type: "RECEIVE_CAMPAIGNS"; state: Campaign[] };

const waiting: Fetched = { requesting: true, isKnown: false };
const received: Fetched = { requesting: false, isKnown: true };

/** Given up, what was known still stands. */
const asked = <State extends Fetched>(state: State, requesting: boolean): State => ({
  ...state,
  requesting,
  isKnown: state.isKnown || !requesting,
});

const reservations: Reducer<HomeState["reservations"], Action> = (state = { ...waiting, data: [] }, action) => {
  if (action.type === "REQUEST_RESERVATIONS") return asked(state, action.state);
  return action.type === "RECEIVE_RESERVATIONS" ? { ...received, data: action.reservations } : state;
};

const dossier: Reducer<HomeState["dossier"], Action> = (state = { ...waiting, newDocument: false }, action) => {
  if (action.type === "REQUEST_NEW_DOWNLOADS") return asked(state, action.state);
  return action.type === "RECEIVE_NEW_DOWNLOADS" ? { ...received, newDocument: action.newDocument } : state;
};

const campaigns: Reducer<HomeState["campaigns"], Action> = (state = { ...waiting, data: [] }, action) => {
  if (action.type === "REQUEST_CAMPAIGNS") return asked(state, action.state);
  return action.type === "RECEIVE_CAMPAIGNS" ? { ...received, data: action.state } : state;
};

export type HomeStore = PageStore<HomeState>;

export const createHomeStore = (): HomeStore =>
  StoreFactory<HomeState>(undefined, { reservations, dossier, campaigns } as never);

export const useHome = useSelector.withTypes<HomeState>();
export type HomeDispatch = (action: Action) => void;
export const useHomeDispatch = (): HomeDispatch => useDispatch();
