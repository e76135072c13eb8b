import {
  combineReducers,
  createSlice,
  type PayloadAction,
  type ThunkAction,
  type UnknownAction,
} from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import { appConstants } from "../../../core/app-constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { type PageStore, StoreFactory } from "../../../core/page/store-factory.ts";
import type { Id } from "../../../core/platform-data.ts";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { uploadDocumentReducer } from "../../../kit/clinic/documents-slice.ts";
import { searchPatientReducer } from "../../../kit/clinic/patient-search.ts";
import type { DeferredRequestDraft } from "../../../scheduling/deferred/request-draft.ts";
import { formatShortServiceNames } from "../../../scheduling/deferred/send-request.ts";
import { type BookableUser, type BookingField, getBookableUsers } from "../../../scheduling/store/index.ts";
import type { DeferredRequest } from "../../../services/deferred-requests.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";

const { CUSTOM_FIELD_SURVEY } = appConstants;

/** Fields by the names that the platform uses, in the order of the page. */
export type FieldSet = Record<string, BookingField>;
export interface RequestFields {
  customFields: FieldSet;
  prescriptionPolicyFields: FieldSet;
  communicationFields: FieldSet;
}

interface ApiRequestState {
  status: ApiStatus;
  error: string | null;
}

/** Details of the requested service, which the page lists above the form. */
export interface SummaryInfo {
  activity?: string;
  typology?: string;
  areaTitle?: string;
  areaAddress?: string;
  insurance?: string;
  resource?: string;
}

interface DeferredRequestState {
  deferredObject: DeferredRequest;
  summaryInfo: SummaryInfo | null;
  bookDeferredApi: ApiRequestState;
  /**
   * Whether a previous attempt to send the request got no response. The request may have reached the clinic all the
   * same.
   */
  isResultUnknown: boolean;
  /** Id of the phone call in which staff make the request. */
  phoneCallId?: string | undefined;
}

interface RequestFieldsState {
  /** null until the fields are loaded. */
  data: RequestFields | null;
  getRequestFieldsApi: ApiRequestState;
  /** Whether the form already had values when the user changed the patient. */
  hadValuesBefore?: boolean;
  surveysByUserid?: DeferredRequestDraft["valuesOfOtherPatients"];
}

interface PatientChange {
  previousUserid: Id | undefined;
  nextUserid: Id | undefined;
  hadValues: boolean;
}

const INITIAL_API_STATE: ApiRequestState = { status: ApiStatus.initial, error: null };

const deferredRequestSlice = createSlice({
  name: "global",
  initialState: {
    deferredObject: {},
    summaryInfo: null,
    bookDeferredApi: INITIAL_API_STATE,
    isResultUnknown: false,
  } as DeferredRequestState,
  reducers: {
    setRequestAndSummary(
      state,
      { payload }: PayloadAction<Pick<DeferredRequestState, "deferredObject" | "summaryInfo">>,
    ) {
      Object.assign(state, payload);
    },
    setSendingStatus(state, { payload }: PayloadAction<ApiRequestState>) {
      state.bookDeferredApi = payload;
    },
    setResultUnknown(state) {
      state.isResultUnknown = true;
    },
  },
  extraReducers: (builder) =>
    // Resets `isResultUnknown`, because no request has been sent for the new patient yet.
    builder.addCase(setSelectedUser, (state) => {
      state.isResultUnknown = false;
    }),
});

type FieldSetName = keyof RequestFields;
interface FieldValuePayload {
  key: string;
  value: unknown;
}

const createValueReducer =
  (fieldSetName: FieldSetName) =>
  ({ data }: RequestFieldsState, { payload: { key, value } }: PayloadAction<FieldValuePayload>) => {
    const field = data?.[fieldSetName][key];
    if (field) Object.assign(field, { data: value, error: false });
  };
const createErrorsReducer =
  (fieldSetName: FieldSetName) =>
  ({ data }: RequestFieldsState, { payload }: PayloadAction<string[]>) => {
    for (const key of payload) {
      const field = data?.[fieldSetName][key];
      if (field) field.error = true;
    }
  };

const requestFieldsSlice = createSlice({
  name: "requestFields",
  initialState: { data: null, getRequestFieldsApi: INITIAL_API_STATE } as RequestFieldsState,
  reducers: {
    setRequestFields(state, { payload }: PayloadAction<RequestFieldsState>) {
      Object.assign(state, payload);
    },
    setCustomFieldsValue: createValueReducer("customFields"),
    setPrescriptionPolicyFieldsValue: createValueReducer("prescriptionPolicyFields"),
    setCommunicationFieldsValue: createValueReducer("communicationFields"),
    setCustomFieldsErrors: createErrorsReducer("customFields"),
    setPrescriptionPolicyFieldsErrors: createErrorsReducer("prescriptionPolicyFields"),
    setCommunicationFieldsErrors: createErrorsReducer("communicationFields"),
    /**
     * Switches the surveys to those of the next patient, because a survey belongs to one patient. All other values
     * stay.
     */
    switchSurveys(state, { payload: { previousUserid = "", nextUserid, hadValues } }: PayloadAction<PatientChange>) {
      const surveys = Object.entries(state.data?.customFields ?? {}).filter(
        ([, { type }]) => type === CUSTOM_FIELD_SURVEY,
      );
      const previousSurveys = Object.fromEntries(surveys.map(([key, { data }]) => [key, data]));
      const nextSurveys = state.surveysByUserid?.[String(nextUserid)];
      state.surveysByUserid = { ...state.surveysByUserid, [String(previousUserid)]: previousSurveys };
      for (const [key, field] of surveys) field.data = nextSurveys?.[key] ?? null;
      state.hadValuesBefore = hadValues;
    },
  },
});

interface UserSelectState {
  usersList: BookableUser[];
  selectedUser: BookableUser | null;
}

const userSelectSlice = createSlice({
  name: "userSelect",
  initialState: { usersList: [], selectedUser: null } as UserSelectState,
  reducers: {
    setPeople(state, { payload }: PayloadAction<BookableUser[]>) {
      state.usersList = payload;
      // Clears the selected patient if that family member was removed on another device.
      if (!payload.some(({ id }) => String(id) === String(state.selectedUser?.id))) state.selectedUser = null;
    },
    setSelectedUser(state, { payload }: PayloadAction<BookableUser | null>) {
      state.selectedUser = payload;
    },
  },
});

export const { setRequestAndSummary, setSendingStatus, setResultUnknown } = deferredRequestSlice.actions;
export const {
  setRequestFields,
  setCustomFieldsValue,
  setPrescriptionPolicyFieldsValue,
  setCommunicationFieldsValue,
  setCustomFieldsErrors,
  setPrescriptionPolicyFieldsErrors,
  setCommunicationFieldsErrors,
  switchSurveys,
} = requestFieldsSlice.actions;
export const { setPeople, setSelectedUser } = userSelectSlice.actions;

const reducer = combineReducers({
  global: deferredRequestSlice.reducer,
  requestFields: requestFieldsSlice.reducer,
  userSelect: userSelectSlice.reducer,
  searchPatient: searchPatientReducer,
  uploadDocument: uploadDocumentReducer,
});

export type DeferredState = ReturnType<typeof reducer>;
export type DeferredStore = PageStore<DeferredState>;
export type DeferredThunk<Result = void> = ThunkAction<Result, DeferredState, unknown, UnknownAction>;

/**
 * Whether the clinic's own fields or the prescription fields have values, or files were added. Ignores surveys, because
 * each patient has their own.
 */
export function hasRequestFormValues({ requestFields: { data }, uploadDocument }: DeferredState): boolean {
  const fields = Object.values({ ...data?.customFields, ...data?.prescriptionPolicyFields });
  const hasValue = fields.some(({ type, data }) => type !== CUSTOM_FIELD_SURVEY && !realEmpty(data));
  return hasValue || uploadDocument.documents.data.length > 0;
}

export const useDeferredRequestState = useSelector.withTypes<DeferredState>();
export const useDeferredRequestDispatch = useDispatch.withTypes<DeferredStore["dispatch"]>();

export function buildSummaryInfo(KIV: Kiv, request: DeferredRequest): SummaryInfo | null {
  const { typologyTitle, areaTitle, areaAddress, insuranceTitle, resourceName } = request;
  const info = {
    activity: formatShortServiceNames(request),
    typology: empty(request.others) ? typologyTitle : undefined,
    areaTitle,
    areaAddress: empty(areaTitle) ? undefined : areaAddress,
    insurance: KIV.config.isSearchWidgetEnabled("insurances") ? insuranceTitle : undefined,
    resource: resourceName,
  };
  const filledEntries = Object.entries(info).filter(([, text]) => !empty(text));
  return filledEntries.length > 0 ? (Object.fromEntries(filledEntries) as SummaryInfo) : null;
}

/**
 * Creates the store of the request page. `userid` is the chosen patient, or null if the user has to choose one. If
 * `usersList` does not contain this id, the signed-in user is chosen.
 */
export function createDeferredPageStore(
  KIV: Kiv,
  request: DeferredRequest,
  userid?: Id | null,
  usersList = getBookableUsers(KIV),
): DeferredStore {
  const findUser = (id: unknown) => usersList.find((bookableUser) => String(bookableUser.id) === String(id));
  const initialUser = findUser(userid) ?? findUser(KIV.getLoggedUserId()) ?? usersList[0] ?? null;
  return StoreFactory<DeferredState>(
    {
      global: {
        deferredObject: request,
        summaryInfo: buildSummaryInfo(KIV, request),
        bookDeferredApi: INITIAL_API_STATE,
        isResultUnknown: false,
        phoneCallId: KIV.localStorage.get("phoneCallId"),
      },
      userSelect: { usersList, selectedUser: userid === null ? null : initialUser },
    },
    reducer,
  );
}
