import {
  combineReducers,
  createSlice,
  type PayloadAction,
  type ThunkAction,
  type UnknownAction,
} from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { type PageStore, StoreFactory } from "../../../core/page/store-factory.ts";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { secondaryConstants } from "../../../core/secondary-constants.ts";
import { searchPatientReducer } from "../../../kit/clinic/patient-search.ts";
import { uploadDocumentReducer } from "../../../kit/clinic/upload-document.ts";
import type { DeferredObject } from "../../../services/deferred.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import type { KeptAnswers } from "../../../visit/deferred/kept-answers.ts";
import { titlesOf } from "../../../visit/deferred/sending.ts";
import { type BookableUser, type BookingField, getBookableUsers } from "../../../visit/store/index.ts";

const { CUSTOM_FIELD_SURVEY } = secondaryConstants;

/** By the name under which the platform takes the answer, in the order of the page. */
export type FieldSet = Record<string, BookingField>;
export interface RequestFields {
  customFields: FieldSet;
  prescriptionPolicyFields: FieldSet;
  communicationFields: FieldSet;
}

interface ApiState {
  status: ApiStatus;
  error: string | null;
}

/** What is asked for, as far as it is known. */
export interface SummaryInfo {
  activity?: string;
  typology?: string;
  areaTitle?: string;
  areaAddress?: string;
  insurance?: string;
  resource?: string;
}

interface GlobalState {
  deferredObject: DeferredObject;
  summaryInfo: SummaryInfo | null;
  bookDeferredApi: ApiState;
  /** An earlier try may have reached the clinic. */
  isUnanswered: boolean;
}

interface RequestFieldsState {
  /** Nothing until they are known. */
  data: RequestFields | null;
  getRequestFieldsApi: ApiState;
  /** Whether there were answers already when the person was changed. */
  isAnsweredBefore?: boolean;
  ofOthers?: KeptAnswers["ofOthers"];
}

interface ChangeOfPerson {
  before: Id | undefined;
  next: Id | undefined;
  isAnswered: boolean;
}

const idle: ApiState = { status: ApiStatus.initial, error: null };

const globalSlice = createSlice({
  name: "global",
  initialState: { deferredObject: {}, summaryInfo: null, bookDeferredApi: idle, isUnanswered: false } as GlobalState,
  reducers: {
    setDeferredObject(state, { payload }: PayloadAction<Pick<GlobalState, "deferredObject" | "summaryInfo">>) {
      Object.assign(state, payload);
    },
    setBookDeferredApi(state, { payload }: PayloadAction<ApiState>) {
      state.bookDeferredApi = payload;
    },
    setUnanswered(state) {
      state.isUnanswered = true;
    },
  },
  extraReducers: (builder) =>
    // Nothing has been sent for the next one yet.
    builder.addCase(setSelectedUser, (state) => {
      state.isUnanswered = false;
    }),
});

type SetName = keyof RequestFields;
interface FieldValue {
  key: string;
  value: unknown;
}

const setValue =
  (set: SetName) =>
  ({ data }: RequestFieldsState, { payload: { key, value } }: PayloadAction<FieldValue>) => {
    const field = data?.[set][key];
    if (field) Object.assign(field, { data: value, error: false });
  };
const setErrors =
  (set: SetName) =>
  ({ data }: RequestFieldsState, { payload }: PayloadAction<string[]>) => {
    for (const key of payload) {
      const field = data?.[set][key];
      if (field) field.error = true;
    }
  };

const fieldsSlice = createSlice({
  name: "requestFields",
  initialState: { data: null, getRequestFieldsApi: idle } as RequestFieldsState,
  reducers: {
    setRequestFields(state, { payload }: PayloadAction<RequestFieldsState>) {
      Object.assign(state, payload);
    },
    setCustomFieldsValue: setValue("customFields"),
    setPrescriptionPolicyFieldsValue: setValue("prescriptionPolicyFields"),
    setCommunicationFieldsValue: setValue("communicationFields"),
    setCustomFieldsErrors: setErrors("customFields"),
    setPrescriptionPolicyFieldsErrors: setErrors("prescriptionPolicyFields"),
    setCommunicationFieldsErrors: setErrors("communicationFields"),
    /** Questionnaires are answered as one person, and wait for them; all else stays for the next one. */
    passAnswersOn(state, { payload: { before = "", next, isAnswered } }: PayloadAction<ChangeOfPerson>) {
      const surveys = Object.entries(state.data?.customFields ?? {}).filter(
        ([, { type }]) => type === CUSTOM_FIELD_SURVEY,
      );
      const own = Object.fromEntries(surveys.map(([key, { data }]) => [key, data]));
      const found = state.ofOthers?.[String(next)];
      state.ofOthers = { ...state.ofOthers, [String(before)]: own };
      for (const [key, field] of surveys) field.data = found?.[key] ?? null;
      state.isAnsweredBefore = isAnswered;
    },
  },
});

interface UserSelectState {
  usersList: BookableUser[];
  selectedUser: BookableUser | null;
}

const userSlice = createSlice({
  name: "userSelect",
  initialState: { usersList: [], selectedUser: null } as UserSelectState,
  reducers: {
    setPeople(state, { payload }: PayloadAction<BookableUser[]>) {
      state.usersList = payload;
      // Removed on another device.
      if (!payload.some(({ id }) => String(id) === String(state.selectedUser?.id))) state.selectedUser = null;
    },
    setSelectedUser(state, { payload }: PayloadAction<BookableUser | null>) {
      state.selectedUser = payload;
    },
  },
});

export const { setDeferredObject, setBookDeferredApi, setUnanswered } = globalSlice.actions;
export const {
  setRequestFields,
  setCustomFieldsValue,
  setPrescriptionPolicyFieldsValue,
  setCommunicationFieldsValue,
  setCustomFieldsErrors,
  setPrescriptionPolicyFieldsErrors,
  setCommunicationFieldsErrors,
  passAnswersOn,
} = fieldsSlice.actions;
export const { setPeople, setSelectedUser } = userSlice.actions;

const reducer = combineReducers({
  global: globalSlice.reducer,
  requestFields: fieldsSlice.reducer,
  userSelect: userSlice.reducer,
  searchPatient: searchPatientReducer,
  uploadDocument: uploadDocumentReducer,
});

export type DeferredState = ReturnType<typeof reducer>;
export type DeferredStore = PageStore<DeferredState>;
export type DeferredAction<Result = void> = ThunkAction<Result, DeferredState, unknown, UnknownAction>;

/** Whether anything was said about the person, beyond questionnaires. */
export function hasAnswers({ requestFields: { data }, uploadDocument }: DeferredState): boolean {
  const fields = Object.values({ ...data?.customFields, ...data?.prescriptionPolicyFields });
  const isAnswered = fields.some(({ type, data }) => type !== CUSTOM_FIELD_SURVEY && !realEmpty(data));
  return isAnswered || uploadDocument.documents.data.length > 0;
}

export const useDeferred = useSelector.withTypes<DeferredState>();
export const useDeferredDispatch = useDispatch.withTypes<DeferredStore["dispatch"]>();

export function buildSummaryInfo(KIV: Kiv, request: DeferredObject): SummaryInfo | null {
  const { typologyTitle, areaTitle, areaAddress, insuranceTitle, resourceName } = request;
  const info = {
    activity: titlesOf(request),
    typology: empty(request.others) ? typologyTitle : undefined,
    areaTitle,
    areaAddress: empty(areaTitle) ? undefined : areaAddress,
    insurance: KIV.config.isSearchWidgetEnabled("insurances") ? insuranceTitle : undefined,
    resource: resourceName,
  };
  const known = Object.entries(info).filter(([, text]) => !empty(text));
  return known.length > 0 ? (Object.fromEntries(known) as SummaryInfo) : null;
}

/** `userid`: whom the route names, null when that has to be asked. Whoever is not of the family is left out. */
export function createDeferredPageStore(
  KIV: Kiv,
  request: DeferredObject,
  userid?: Id | null,
  usersList = getBookableUsers(KIV),
): DeferredStore {
  const person = (id: unknown) => usersList.find((one) => String(one.id) === String(id));
  const named = person(userid) ?? person(KIV.getLoggedUserId()) ?? usersList[0] ?? null;
  return StoreFactory<DeferredState>(
    {
      global: {
        deferredObject: request,
        summaryInfo: buildSummaryInfo(KIV, request),
        bookDeferredApi: idle,
        isUnanswered: false,
      },
      userSelect: { usersList, selectedUser: userid === null ? null : named },
    },
    reducer,
  );
}
