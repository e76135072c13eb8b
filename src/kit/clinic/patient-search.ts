import { createSlice, type PayloadAction } from "@reduxjs/toolkit";
import type { Kiv } from "../../core/kiv.ts";
import { getResponseItems, type Id } from "../../core/platform-data.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import { createPlatformThunk } from "../../core/requests/platform-thunk.ts";
import { ALWAYS_SETTLE_OPTIONS } from "../../core/requests/requests.ts";
import { getPatientSearchFieldNames } from "../../core/requests/suggestion-requests.ts";
import { getUserFacingMessage, UserFacingError } from "../../core/requests/user-facing-error.ts";
import { shouldHidePatientContacts } from "../../records/patient-contacts.ts";
import { applyClinicBirthdayFormat, getFullName, type UserFields } from "../../records/user-fields.ts";
import { getUserById, searchPatients, type UserRequestFailure } from "../../records/user-requests.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { escapeHtml } from "../../utilities/text.ts";

export interface PatientSearchRow {
  /** The patient's name. The search field shows it after the patient has been selected. */
  firstRow: string;
  secondRow: string;
  memberid: Id;
  /** The patient's record. Results of a search contain only some of its fields. */
  raw: UserFields;
}

export interface PatientSearchState {
  patients: {
    data: PatientSearchRow[];
    error: string | null;
    status: ApiStatus;
    /** The text of the latest search. Null if the text was too short, "" if the field was empty. */
    searchText?: string | null;
    /** Id of the latest search. Responses to earlier searches are ignored. */
    latestRequestId?: string;
  };
  patient: {
    error: string | null;
    status: ApiStatus;
    /**
     * Id of the latest request. Undefined after a patient has been selected or deselected, so that a patient who is
     * still being fetched is ignored.
     */
    latestRequestId?: string;
  };
  selectedUser: PatientSearchRow | null;
}

const FIRST_ROW_FIELDS = ["fname", "social_name", "lname", "lname_2", "lname2", "memberid"];
const CONTACT_FIELDS = ["phone", "email", "email2", "email_cc", "hometel", "otherphone", "worktel", "skypeid"];

/**
 * Returns the names of the fields in the second row. It always begins with the birthday, to distinguish patients who
 * have the same name. The clinic's setting selects the other fields.
 */
function getSecondRowFieldNames(KIV: Kiv): string[] {
  const chosenNames = getPatientSearchFieldNames(KIV).filter((name) => !FIRST_ROW_FIELDS.includes(name));
  const names = chosenNames.length > 0 ? chosenNames : ["idnumber", "phone", "email"];
  return ["birthday", ...names].filter((name) => !(shouldHidePatientContacts(KIV) && CONTACT_FIELDS.includes(name)));
}

function createPatientRow(KIV: Kiv, user: UserFields): PatientSearchRow {
  const raw = applyClinicBirthdayFormat(user);
  const details = new Set(getSecondRowFieldNames(KIV).map((name) => raw[name as keyof UserFields]));
  return {
    firstRow: getFullName(raw).trim(),
    secondRow: [...details].filter((detail) => !empty(detail)).join(" · "),
    memberid: raw.memberid ?? raw.userid ?? raw.id ?? "",
    raw,
  };
}

interface PatientQuery {
  query: string | null;
  /** The spellings of `query` to search for, for example with different apostrophes. */
  searchTexts?: readonly string[];
  optFutureRes?: boolean;
}

/** Returns the patients who match a text, or an empty list if there is no text. */
export const getPatients = createPlatformThunk(
  "searchPatient/getPatients",
  async (KIV, { query, searchTexts, optFutureRes }: PatientQuery) => {
    if (!query || empty(query)) return [];
    const responses = await Promise.all(
      (searchTexts ?? [query]).map((text) => searchPatients(KIV, { query: text, optFutureRes }, ALWAYS_SETTLE_OPTIONS)),
    );
    const rows = responses
      .flatMap((response) => (response.result === "OK" ? getResponseItems(response.return) : []))
      .map((user) => createPatientRow(KIV, user));
    // Ignores a failed spelling if another spelling has found patients, because some platforms return an error instead
    // of an empty list. If no spelling has found a patient, shows the error instead of an empty list, because staff could
    // otherwise register a patient who already has a record.
    const failedResponse = responses.find(({ result }) => result !== "OK");
    if (failedResponse && rows.length === 0) throw new UserFacingError(failedResponse.msg);
    return [...new Map(rows.map((row) => [String(row.memberid), row])).values()];
  },
);

/** Pages that show the error themselves pass the object, so that no alert appears. */
type PatientIdOrFetchOptions = Id | { id: Id; isErrorShownOnPage: true };

/** Error code for a patient who does not exist, so trying again is pointless. */
export const UNKNOWN_PATIENT_ERROR_CODE = "UNKNOWN_PATIENT";

/** Fetches a patient by id, for example from the page's URL, and selects the patient. */
export const getPatient = createPlatformThunk(
  "searchPatient/getPatient",
  async (KIV, reference: PatientIdOrFetchOptions) => {
    const isErrorShownOnPage = typeof reference === "object";
    const id = isErrorShownOnPage ? reference.id : reference;
    try {
      // Rejects the user's own record, because staff are not patients.
      if (KIV.isAdminLoggedIn() && String(id) === String(KIV.getLoggedUserId())) await Promise.reject({ error: null });
      return [
        createPatientRow(
          KIV,
          (await getUserById(KIV, id, ALWAYS_SETTLE_OPTIONS)) ?? (await Promise.reject({ error: null })),
        ),
      ];
    } catch (failure) {
      const { error } = (failure ?? {}) as Partial<UserRequestFailure>;
      const msg =
        error === null ? t("KIV Searched Patient Not Exists", [escapeHtml(id)]) : t("KIV Searched Patient Not Loaded");
      // `error` is undefined if an alert has already been shown.
      if (error !== undefined && !isErrorShownOnPage) KIV.execute("KIV:alert", { type: "danger", msg });
      throw Object.assign(new UserFacingError(msg), error === null && { code: UNKNOWN_PATIENT_ERROR_CODE });
    }
  },
);

/** Whether the patient could not be fetched, so that the page can offer to try again. */
export const hasPatientFetchFailed = ({ patient, selectedUser }: PatientSearchState): boolean =>
  patient.status === ApiStatus.rejected && selectedUser === null;

const initialState: PatientSearchState = {
  patients: { data: [], error: null, status: ApiStatus.initial },
  patient: { error: null, status: ApiStatus.initial },
  selectedUser: null,
};

const slice = createSlice({
  name: "searchPatient",
  initialState,
  reducers: {
    setSelectedUser(state, { payload }: PayloadAction<PatientSearchRow | null>) {
      state.patient.latestRequestId = undefined;
      state.selectedUser = payload;
    },
  },
  extraReducers: (builder) =>
    builder
      .addCase(getPatients.pending, ({ patients }, { meta }) => {
        patients.status = ApiStatus.pending;
        patients.error = null;
        patients.latestRequestId = meta.requestId;
        patients.searchText = meta.arg.query;
      })
      .addCase(getPatients.fulfilled, ({ patients }, { payload, meta }) => {
        if (patients.latestRequestId !== meta.requestId) return;
        patients.status = ApiStatus.fulfilled;
        patients.data = payload;
      })
      .addCase(getPatients.rejected, ({ patients }, { error, meta }) => {
        if (patients.latestRequestId !== meta.requestId) return;
        patients.status = ApiStatus.rejected;
        patients.error = getUserFacingMessage(error) || t("KIV Patient Search Failed");
      })
      .addCase(getPatient.pending, ({ patient }, { meta }) => {
        patient.status = ApiStatus.pending;
        patient.latestRequestId = meta.requestId;
      })
      .addCase(getPatient.fulfilled, (state, { payload: [row], meta }) => {
        state.patient.status = ApiStatus.fulfilled;
        if (row && state.patient.latestRequestId === meta.requestId) state.selectedUser = row;
      })
      .addCase(getPatient.rejected, ({ patient }, { error }) => {
        patient.status = ApiStatus.rejected;
        patient.error = getUserFacingMessage(error) || null;
      }),
});

export const { setSelectedUser } = slice.actions;
/** Use this reducer under the key `searchPatient`. */
export const searchPatientReducer = slice.reducer;
