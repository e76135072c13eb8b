import { createSlice, type PayloadAction, type ThunkAction, type UnknownAction } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import type { Kiv } from "../../core/kiv.ts";
import { type PageStore, StoreFactory } from "../../core/page/store-factory.ts";
import type { Id } from "../../core/platform-data.ts";
import type { DossierAuth } from "../../core/session/dossier-auth.ts";
import { getDossierAuth } from "../../health-record/access.ts";
import type { DossierDocumentFields } from "../../health-record/document.ts";
import type { DossierUserInfo } from "../../records/base-health-record-user.ts";
import { getLoggedHealthRecordUser } from "../../records/health-record-user.ts";
import type { Episode } from "./episodes.ts";

/** What the patient entered to verify their identity. It is sent again with the code of the clinic's own system. */
export interface IdentityData {
  userIdNumber: string;
  episodeLegacyId: string;
}

export interface DossierState {
  /** Id of the person whose record the store contains. Null if no person has been selected. */
  currentUserId: Id | null;
  /** The signed-in user first, then the family members. */
  users: DossierUserInfo[];
  /**
   * Copy of the access data in browser storage. Only this copy can contain the state that biometrics have just failed.
   */
  auth: DossierAuth;
  episodes: {
    requesting: boolean;
    /** Number of the latest request. Responses of earlier requests are ignored. */
    request: number;
    /** Undefined until a list has been fetched, and after the list was cleared. */
    data?: Episode[];
    /** Why the list could not be fetched. Empty if the user has been notified already. */
    errorMessage?: string;
  };
  activation: {
    authData: IdentityData | null;
    otpView: "verify" | "blocked" | null;
    /** The message that says where the clinic's system has sent its code. */
    otpSentMessage: string;
    wrongOtpError: boolean;
  };
}

const dossierSlice = createSlice({
  name: "dossier",
  initialState: {} as DossierState,
  reducers: {
    setUsers(state, { payload }: PayloadAction<DossierUserInfo[]>) {
      state.users = payload;
    },
    setDossierAuthCopy(state, { payload }: PayloadAction<DossierAuth>) {
      state.auth = payload;
    },
    setActivation(state, { payload }: PayloadAction<Partial<DossierState["activation"]>>) {
      Object.assign(state.activation, payload);
    },
    episodesRequested({ episodes }) {
      episodes.requesting = true;
      episodes.request++;
      delete episodes.errorMessage;
    },
    episodesReceived({ episodes }, { payload }: PayloadAction<Episode[]>) {
      episodes.data = payload;
      episodes.requesting = false;
      delete episodes.errorMessage;
    },
    episodesFailed({ episodes }, { payload }: PayloadAction<string>) {
      episodes.errorMessage = payload;
      episodes.requesting = false;
    },
    clearEpisodes({ episodes }) {
      delete episodes.data;
    },
    /** Clears the episodes when the user leaves the page, and ignores the response of a pending request. */
    clearEpisodesAndIgnoreResponse({ episodes }) {
      episodes.request++;
      episodes.requesting = false;
      delete episodes.data;
    },
    setEpisodeDocument({ episodes }, { payload }: PayloadAction<DossierDocumentFields>) {
      for (const { downloads } of episodes.data ?? []) {
        const index = downloads.findIndex(({ downloadid }) => String(downloadid) === String(payload.downloadid));
        if (index >= 0) downloads[index] = payload;
      }
    },
    /** Marks a document as opened, so that it is no longer shown as new. */
    markDocumentOpened({ episodes }, { payload }: PayloadAction<Id>) {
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
  setUsers,
  setDossierAuthCopy,
  setActivation,
  episodesRequested,
  episodesReceived,
  episodesFailed,
  clearEpisodes,
  clearEpisodesAndIgnoreResponse,
  setEpisodeDocument,
  markDocumentOpened,
} = dossierSlice.actions;

export type DossierStore = PageStore<DossierState>;
/** A store action that can read the store and dispatch other actions, for example `dispatch(fetchEpisodes(KIV))`. */
export type DossierThunk<Result = Promise<void>> = ThunkAction<Result, DossierState, unknown, UnknownAction>;

export const createDossierStore = (KIV: Kiv, userid: Id | null): DossierStore =>
  StoreFactory<DossierState>(
    {
      currentUserId: userid,
      users: getLoggedHealthRecordUser(KIV)._getDossierUsers(),
      auth: getDossierAuth(KIV),
      episodes: { requesting: false, request: 0 },
      activation: { authData: null, otpView: null, otpSentMessage: "", wrongOtpError: false },
    },
    dossierSlice.reducer,
  );

export const useDossier = useSelector.withTypes<DossierState>();
export const useDossierDispatch = useDispatch.withTypes<DossierStore["dispatch"]>();

export const getRecordOwner = ({ users, currentUserId }: DossierState): DossierUserInfo | undefined =>
  users.find(({ id }) => String(id) === String(currentUserId));
