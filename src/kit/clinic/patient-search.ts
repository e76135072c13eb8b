import { createSlice, type PayloadAction } from "@reduxjs/toolkit";
import { type Id, itemsOf } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import { platformAction } from "../../core/requests/platform-action.ts";
import { Refusal, reasonOf } from "../../core/requests/refusal.ts";
import { certain } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import { hidesContacts } from "../../records/patient-contacts.ts";
import { fullName, type UserFields, withClinicsBirthday } from "../../records/user-fields.ts";
import { getUserById, searchPatients, type UserRequestFailure } from "../../records/user-requests.ts";
import { empty } from "../../utilities/emptiness.ts";
import { escapeMarkup } from "../../utilities/text.ts";

/** A patient as the search shows one. */
export interface PatientSearchRow {
  /** Names the patient; also the field's text once the patient is chosen. */
  firstRow: string;
  secondRow: string;
  memberid: Id;
  raw: UserFields;
}

export interface PatientSearchState {
  patients: {
    data: PatientSearchRow[];
    error: string | null;
    status: ApiStatus;
    /** The text that they were found for; null for one that is too short, "" while nobody is looked for. */
    searched?: string | null;
    /** The latest search; answers to earlier ones are dropped. */
    latest?: string;
  };
  patient: {
    error: string | null;
    status: ApiStatus;
    /** The latest request, until somebody else is chosen; answers to earlier ones must not change the patient. */
    latest?: string;
  };
  selectedUser: PatientSearchRow | null;
}

/** What tells two patients of the same name apart. */
function toRow(KIV: Kiv, found: UserFields): PatientSearchRow {
  const raw = withClinicsBirthday(found);
  const contacts = hidesContacts(KIV) ? [] : [raw.phone, raw.email];
  const details = [raw.birthday, raw.idnumber, ...contacts];
  return {
    firstRow: fullName(raw).trim(),
    secondRow: details.filter((detail) => !empty(detail)).join(" · "),
    memberid: raw.memberid ?? raw.userid ?? raw.id ?? "",
    raw,
  };
}

interface PatientQuery {
  /** As it was typed. */
  query: string | null;
  /** Each way in which the clinic may have written it. */
  texts?: readonly string[];
  optFutureRes?: boolean;
}

/** Finds patients by a text; without one there are none. */
export const getPatients = platformAction(
  "searchPatient/getPatients",
  async (KIV, { query, texts, optFutureRes }: PatientQuery) => {
    if (!query || empty(query)) return [];
    const answers = await Promise.all(
      (texts ?? [query]).map((text) => searchPatients(KIV, { query: text, optFutureRes }, certain)),
    );
    const refused = answers.find(({ result }) => result !== "OK");
    if (refused) throw new Refusal(refused.msg);
    const rows = answers.flatMap((answer) => itemsOf(answer.return)).map((user) => toRow(KIV, user));
    return [...new Map(rows.map((row) => [String(row.memberid), row])).values()];
  },
);

/** A page that says by itself why the patient is not there needs no alert. */
type Asked = Id | { id: Id; isToldOnPage: true };

/** The code of a rejection: there is no such patient, and another try would find none either. */
export const UNKNOWN_PATIENT = "UNKNOWN_PATIENT";

/** Fetches one patient, whom the page's address names, and chooses the patient. */
export const getPatient = platformAction("searchPatient/getPatient", async (KIV, asked: Asked) => {
  const isToldOnPage = typeof asked === "object";
  const id = isToldOnPage ? asked.id : asked;
  try {
    // The platform shows everybody their own record, and staff are no patients.
    if (KIV.isAdminLoggedIn() && String(id) === String(KIV.getLoggedUserId())) await Promise.reject({ error: null });
    return [toRow(KIV, (await getUserById(KIV, id, certain)) ?? (await Promise.reject({ error: null })))];
  } catch (failure) {
    const { error } = (failure ?? {}) as Partial<UserRequestFailure>;
    const msg =
      error === null ? t("KIV Searched Patient Not Exists", [escapeMarkup(id)]) : t("KIV Searched Patient Not Loaded");
    // Of an exception the person knows already.
    if (error !== undefined && !isToldOnPage) KIV.execute("KIV:alert", { type: "danger", msg });
    throw Object.assign(new Refusal(msg), error === null && { code: UNKNOWN_PATIENT });
  }
});

/** The patient was asked for and has not come; another try may bring them. */
export const isPatientMissing = ({ patient, selectedUser }: PatientSearchState): boolean =>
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
      state.patient.latest = undefined;
      state.selectedUser = payload;
    },
  },
  extraReducers: (builder) =>
    builder
      .addCase(getPatients.pending, ({ patients }, { meta }) => {
        patients.status = ApiStatus.pending;
        patients.error = null;
        patients.latest = meta.requestId;
        patients.searched = meta.arg.query;
      })
      .addCase(getPatients.fulfilled, ({ patients }, { payload, meta }) => {
        if (patients.latest !== meta.requestId) return;
        patients.status = ApiStatus.fulfilled;
        patients.data = payload;
      })
      .addCase(getPatients.rejected, ({ patients }, { error, meta }) => {
        if (patients.latest !== meta.requestId) return;
        patients.status = ApiStatus.rejected;
        patients.error = reasonOf(error) || t("KIV Patient Search Failed");
      })
      .addCase(getPatient.pending, ({ patient }, { meta }) => {
        patient.status = ApiStatus.pending;
        patient.latest = meta.requestId;
      })
      .addCase(getPatient.fulfilled, (state, { payload: [row], meta }) => {
        state.patient.status = ApiStatus.fulfilled;
        if (row && state.patient.latest === meta.requestId) state.selectedUser = row;
      })
      .addCase(getPatient.rejected, ({ patient }, { error }) => {
        patient.status = ApiStatus.rejected;
        patient.error = reasonOf(error) || null;
      }),
});

export const { setSelectedUser } = slice.actions;
/** Mounted under the key `searchPatient`. */
export const searchPatientReducer = slice.reducer;
