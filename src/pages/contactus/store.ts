import type { Reducer } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import type { Kiv } from "../../core/kiv.ts";
import { forgetDraft, keepDraft, readDraft, UNWRITTEN, type Words } from "../../core/memory/drafts.ts";
import { type PageStore, StoreFactory } from "../../core/page/store-factory.ts";
import { isUnproven } from "../../core/session/owed-proof.ts";
import { phraseKeys, t } from "../../phrases/translator.ts";
import { type ChoiceList, choiceLists } from "./settings.ts";

export interface FormField {
  value: string;
  placeholder: string;
  required: boolean;
  /** Whether the field's choice dialog is open. */
  open: boolean;
  enabled: boolean;
  validation: { type: "VALIDATION_TYPE_NOT_EMPTY"; error: boolean };
}

export type FieldKey = "selectSupportType" | "name" | "email" | "phone" | "textArea" | "selectAdditionalInfo";

interface SupportState {
  /** A message is on its way. */
  sendButtonLoader: boolean;
  /** It has arrived. */
  showThumbsUp: boolean;
  fields: Record<FieldKey, FormField>;
}

export interface ContactState {
  support: SupportState;
}

/** What each action sets. */
const changes = {
  FILL_NAME_FIELD: ["name", "value"],
  FILL_EMAIL_FIELD: ["email", "value"],
  FILL_PHONE_FIELD: ["phone", "value"],
  FILL_TEXTAREA_FIELD: ["textArea", "value"],
  CHOOSE_SUPPORT_TYPE_OPTION: ["selectSupportType", "value"],
  CHOOSE_ADDITIONAL_INFO_OPTION: ["selectAdditionalInfo", "value"],
  SET_SHOW_SUPPORT_TYPE: ["selectSupportType", "open"],
  SET_SHOW_ADDITIONAL_INFO: ["selectAdditionalInfo", "open"],
  ERROR_SUPPORT_TYPE_FIELD: ["selectSupportType", "error"],
  ERROR_NAME_FIELD: ["name", "error"],
  ERROR_EMAIL_FIELD: ["email", "error"],
  ERROR_PHONE_FIELD: ["phone", "error"],
  ERROR_TEXTAREA_FIELD: ["textArea", "error"],
  ERROR_ADDITIONAL_INFO_FIELD: ["selectAdditionalInfo", "error"],
} as const satisfies Record<string, readonly [FieldKey, "value" | "open" | "error"]>;

const flags = { SET_SEND_BUTTON_LOADER: "sendButtonLoader", SET_SHOW_THUMS_UP: "showThumbsUp" } as const;

export type ContactActionType = keyof typeof changes | keyof typeof flags;
export type ContactAction = {
  type: ContactActionType;
  value: string | boolean;
};

const withValue = (field: FormField, part: "value" | "open" | "error", value: ContactAction["value"]): FormField =>
  part === "error"
    ? { ...field, validation: { ...field.validation, error: Boolean(value) } }
    : {
        ...field,
        [part]: value,
        ...(part === "value" && value && { validation: { ...field.validation, error: false } }),
      };

const isOneOf = <Table extends object>(table: Table, type: PropertyKey): type is keyof Table =>
  Object.hasOwn(table, type);

function change(state: SupportState, { type, value }: ContactAction): SupportState {
  if (isOneOf(flags, type)) return { ...state, [flags[type]]: Boolean(value) };
  if (!isOneOf(changes, type)) return state;
  const [key, part] = changes[type];
  return { ...state, fields: { ...state.fields, [key]: withValue(state.fields[key], part, value) } };
}

const field = (placeholder: string, value = "", enabled = true): FormField => ({
  value,
  placeholder,
  required: true,
  open: false,
  enabled,
  validation: { type: "VALIDATION_TYPE_NOT_EMPTY", error: false },
});

const choice = (list: ChoiceList) => field(t(list.label), "", list.enabled);

const placeholders = phraseKeys({
  name: "Kiv Contactus Name",
  email: "Kiv Contactus Email",
  phone: "Kiv Contactus Phone",
  textArea: "Kiv Contactus Message",
});

function startingFields(KIV: Kiv): SupportState["fields"] {
  const { fname, lname, lname_2, email, phone } =
    (!KIV.linkSession && !isUnproven(KIV) && KIV.getLoggedUserData()) || {};
  const name = [fname?.split(" ")[0], lname, lname_2].filter(Boolean).join(" ");
  const [supportType, additionalInfo] = choiceLists(KIV);
  return {
    selectSupportType: choice(supportType),
    name: field(t(placeholders.name), name),
    email: field(t(placeholders.email), email ?? ""),
    phone: field(t(placeholders.phone), phone ?? ""),
    textArea: field(t(placeholders.textArea)),
    selectAdditionalInfo: choice(additionalInfo),
  };
}

const DRAFT = `${UNWRITTEN}support-message`;
const words: Words = { kind: "message", route: "contactus/support" };

function choicesOf(KIV: Kiv): Partial<Record<FieldKey, readonly string[]>> {
  const [supportType, additionalInfo] = choiceLists(KIV);
  return { selectSupportType: supportType.values, selectAdditionalInfo: additionalInfo.values };
}

/** What was typed before a look at another page, a new sign-in or a change of language. */
function typedFields(KIV: Kiv): SupportState["fields"] {
  const fields = startingFields(KIV);
  const typed = readDraft(KIV, DRAFT);
  const choices = choicesOf(KIV);
  for (const key of Object.keys(fields) as FieldKey[]) {
    const value = typed[key];
    // Whoever signs in on the way need not type what the clinic knows.
    if (typeof value !== "string" || !value) continue;
    if (!choices[key]) fields[key] = { ...fields[key], value };
    else if (choices[key].includes(value)) fields[key] = { ...fields[key], value: t(value) };
  }
  return fields;
}

function keepTyped(KIV: Kiv, store: ContactStore): void {
  const owner = String(KIV.getLoggedUserId() || "");
  const choices = choicesOf(KIV);
  const typed = (fields = store.getState().support.fields) => {
    // A choice is kept by its key: the language may be another one when it is read.
    const entries = Object.entries(fields).map(([key, { value }]) => [
      key,
      choices[key as FieldKey]?.find((one) => t(one) === value) ?? value,
    ]);
    return Object.fromEntries(entries) as Record<FieldKey, string>;
  };
  const untouched = JSON.stringify(typed(startingFields(KIV)));
  let last = JSON.stringify(typed());
  store.subscribe(() => {
    const values = typed();
    const now = JSON.stringify(values);
    if (store.getState().support.showThumbsUp || (now !== last && now === untouched)) forgetDraft(KIV, DRAFT);
    else if (now !== last) keepDraft(KIV, DRAFT, values, owner, values.textArea ? words : undefined);
    last = now;
  });
}

export type ContactStore = PageStore<ContactState>;
export type ContactDispatch = (action: ContactAction) => void;

export function createContactStore(KIV: Kiv): ContactStore {
  const starting: SupportState = { sendButtonLoader: false, showThumbsUp: false, fields: typedFields(KIV) };
  const support: Reducer<SupportState, ContactAction> = (state = starting, action) => change(state, action);
  const store = StoreFactory<ContactState>(undefined, { support } as never);
  keepTyped(KIV, store);
  return store;
}

export const useSupport = <Part>(select: (state: SupportState) => Part): Part =>
  useSelector((state: ContactState) => select(state.support));
export const useContactDispatch = (): ContactDispatch => useDispatch();
