import { createSlice, type PayloadAction, type ThunkAction, type UnknownAction } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { type PageStore, StoreFactory } from "../../core/page/store-factory.ts";
import type { DossierAuth } from "../../core/session/dossier-auth.ts";
import { getDossierAuth } from "../../health-record/access.ts";
import type { DossierDocumentFields } from "../../health-record/document.ts";
import type { DossierUserInfo } from "../../records/health-record-person.ts";
import { healthRecordUser } from "../../records/health-record-user.ts";
import type { Episode } from "./episodes.ts";

/** What the patient has given to prove who they are, kept for a code that the clinic's system asks for besides. */
export interface ActivationData {
  userIdNumber: string;
  episodeLegacyId: string;
}

export interface DossierState {
  /** Whose record this is, for as long as the store lives; null where nobody has been chosen. */
  currentUserId: Id | null;
  /** The signed-in user first, then the relatives. */
  users: DossierUserInfo[];
  /** The access record. Unlike the stored one it may say that the device has just not known the person. */
  auth: DossierAuth;
  episodes: {
    requesting: boolean;
    /** Counts the requests: only the latest is heard. */
    request: number;
    /** Missing until the first list has come. */
    data?: Episode[];
    /** Why there is no list; empty where the person has been told. */
    failure?: string;
  };
  activation: {
    authData: ActivationData | null;
    otpView: "verify" | "blocked" | null;
    /** Where the clinic's system has sent its code. */
    otpSentMessage: string;
    wrongOtpError: boolean;
  };
}

const slice = createSlice({
  name: "dossier",
  initialState: {} as DossierState,
  reducers: {
    refreshUsers(state, { payload }: PayloadAction<DossierUserInfo[]>) {
      state.users = payload;
    },
    setDossierAuthCopy(state, { payload }: PayloadAction<DossierAuth>) {
      state.auth = payload;
    },
    setActivation(state, { payload }: PayloadAction<Partial<DossierState["activation"]>>) {
      Object.assign(state.activation, payload);
    },
    requestEpisodes({ episodes }) {
      episodes.requesting = true;
      episodes.request++;
      delete episodes.failure;
    },
    episodesReceived({ episodes }, { payload }: PayloadAction<Episode[]>) {
      episodes.data = payload;
      episodes.requesting = false;
      delete episodes.failure;
    },
    episodesFailed({ episodes }, { payload }: PayloadAction<string>) {
      episodes.failure = payload;
      episodes.requesting = false;
    },
    dropEpisodes({ episodes }) {
      delete episodes.data;
    },
    /** The page is left: whatever is still under way concerns nobody. */
    closeRecord({ episodes }) {
      episodes.request++;
      episodes.requesting = false;
      delete episodes.data;
    },
    setEpisodeDocument({ episodes }, { payload }: PayloadAction<DossierDocumentFields>) {
      for (const { downloads } of episodes.data ?? []) {
        const at = downloads.findIndex(({ downloadid }) => String(downloadid) === String(payload.downloadid));
        if (at >= 0) downloads[at] = payload;
      }
    },
    /** Whoever has opened a document knows it. */
    markDocumentKnown({ episodes }, { payload }: PayloadAction<Id>) {
      for (const { downloads } of episodes.data ?? []) {
        for (const document of downloads) {
          if (String(document.downloadid) === String(payload) && String(document.downloads) === "0")
            document.downloads = "1";
        }
      }
    },
  },
});

export const {
  refreshUsers,
  setDossierAuthCopy,
  setActivation,
  requestEpisodes,
  episodesReceived,
  episodesFailed,
  dropEpisodes,
  closeRecord,
  setEpisodeDocument,
  markDocumentKnown,
} = slice.actions;

export type DossierStore = PageStore<DossierState>;
/** An action that talks to the platform: `dispatch(operation(KIV, …))`. */
export type Operation<Result = Promise<void>> = ThunkAction<Result, DossierState, unknown, UnknownAction>;

export const createDossierStore = (KIV: Kiv, userid: Id | null): DossierStore =>
  StoreFactory<DossierState>(
    {
      currentUserId: userid,
      users: healthRecordUser(KIV)._getDossierUsers(),
      auth: getDossierAuth(KIV),
      episodes: { requesting: false, request: 0 },
      activation: { authData: null, otpView: null, otpSentMessage: "", wrongOtpError: false },
    },
    slice.reducer,
  );

export const useDossier = useSelector.withTypes<DossierState>();
export const useDossierDispatch = useDispatch.withTypes<DossierStore["dispatch"]>();

export const currentUser = ({ users, currentUserId }: DossierState): DossierUserInfo | undefined =>
  users.find(({ id }) => String(id) === String(currentUserId));
