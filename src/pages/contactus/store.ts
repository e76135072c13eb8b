import { createSlice, type PayloadAction } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import type { Kiv } from "../../core/kiv.ts";
import { type PageStore, StoreFactory } from "../../core/page/store-factory.ts";
import { isUnverified } from "../../core/session/pending-verification.ts";
import {
  deleteDraft,
  type FreeTextInfo,
  loadDraft,
  MEMORY_ONLY_DRAFT_PREFIX,
  saveDraft,
} from "../../core/storage/drafts.ts";
import { getChoiceLists } from "./settings.ts";

const emptyFormValues = {
  selectSupportType: "",
  name: "",
  email: "",
  phone: "",
  textArea: "",
  selectAdditionalInfo: "",
};

/**
 * Values of the form. For a choice from a list, the value is the translation key, because the user may change the
 * language.
 */
type FormValues = typeof emptyFormValues;
export type FieldKey = keyof FormValues;

export interface ContactState {
  /** True while the message is being sent. */
  sendButtonLoader: boolean;
  /** True after the message was sent. */
  showThumbsUp: boolean;
  formValues: FormValues;
  /** Required fields that were empty at the last attempt to send the form, and are still empty. */
  missing: FieldKey[];
}

const initialState: ContactState = {
  sendButtonLoader: false,
  showThumbsUp: false,
  formValues: emptyFormValues,
  missing: [],
};

const slice = createSlice({
  name: "support",
  initialState,
  reducers: {
    setFormValues(state, { payload }: PayloadAction<Partial<FormValues>>) {
      Object.assign(state.formValues, payload);
      state.missing = state.missing.filter((key) => !payload[key]);
    },
    setMissingFields(state, { payload }: PayloadAction<FieldKey[]>) {
      state.missing = payload;
    },
    sendingBegun(state) {
      state.sendButtonLoader = true;
    },
    sendingEnded(state, { payload: isSent }: PayloadAction<boolean>) {
      state.sendButtonLoader = false;
      state.showThumbsUp = isSent;
    },
  },
});

export const { setFormValues, setMissingFields, sendingBegun, sendingEnded } = slice.actions;

function getProfileValues(KIV: Kiv): FormValues {
  const { fname, lname, lname_2, email, phone } =
    (!KIV.linkSession && !isUnverified(KIV) && KIV.getLoggedUserData()) || {};
  const name = [fname?.split(" ")[0], lname, lname_2].filter(Boolean).join(" ");
  return { ...emptyFormValues, name, email: email ?? "", phone: phone ?? "" };
}

const SUPPORT_MESSAGE_DRAFT_STORAGE_KEY = `${MEMORY_ONLY_DRAFT_PREFIX}support-message`;
const messageDraftInfo: FreeTextInfo = { kind: "message", route: "contactus/support" };

/**
 * Returns the values of the saved draft, for a user who has opened another page, signed in or changed the language
 * meanwhile. Leaves out choices that the clinic's lists do not contain.
 */
function loadDraftValues(KIV: Kiv): Partial<FormValues> {
  const [supportType, additionalInfo] = getChoiceLists(KIV);
  const choices: Partial<Record<string, string[]>> = {
    selectSupportType: supportType.values,
    selectAdditionalInfo: additionalInfo.values,
  };
  const draftEntries = Object.entries(loadDraft(KIV, SUPPORT_MESSAGE_DRAFT_STORAGE_KEY)).filter(
    // Leaves out empty values, so that the profile's values fill these fields if the user has signed in meanwhile.
    ([key, value]) => value && (choices[key]?.includes(String(value)) ?? true),
  );
  return Object.fromEntries(draftEntries);
}

function saveDraftOnChange(KIV: Kiv, { getState, subscribe }: ContactStore): void {
  const owner = String(KIV.getLoggedUserId() || "");
  const initialJson = JSON.stringify(getProfileValues(KIV));
  let previousJson = JSON.stringify(getState().formValues);
  subscribe(() => {
    const { formValues, showThumbsUp } = getState();
    const currentJson = JSON.stringify(formValues);
    if (showThumbsUp || (currentJson !== previousJson && currentJson === initialJson))
      deleteDraft(KIV, SUPPORT_MESSAGE_DRAFT_STORAGE_KEY);
    else if (currentJson !== previousJson)
      saveDraft(
        KIV,
        SUPPORT_MESSAGE_DRAFT_STORAGE_KEY,
        formValues,
        owner,
        formValues.textArea ? messageDraftInfo : undefined,
      );
    previousJson = currentJson;
  });
}

export type ContactStore = PageStore<ContactState>;

export function createContactStore(KIV: Kiv): ContactStore {
  const formValues = { ...getProfileValues(KIV), ...loadDraftValues(KIV) };
  const store = StoreFactory<ContactState>({ ...initialState, formValues }, slice.reducer);
  saveDraftOnChange(KIV, store);
  return store;
}

export const useContactState = useSelector.withTypes<ContactState>();
export const useContactDispatch = useDispatch.withTypes<ContactStore["dispatch"]>();
