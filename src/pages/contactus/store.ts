import { createSlice, type PayloadAction } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import type { Kiv } from "../../core/kiv.ts";
import { forgetDraft, keepDraft, readDraft, UNWRITTEN, type Words } from "../../core/memory/drafts.ts";
import { type PageStore, StoreFactory } from "../../core/page/store-factory.ts";
import { isUnproven } from "../../core/session/owed-proof.ts";
import { choiceLists } from "./settings.ts";

const unanswered = { selectSupportType: "", name: "", email: "", phone: "", textArea: "", selectAdditionalInfo: "" };

/** Of a choice the key of its text: the language may be another one when it is read. */
type Answers = typeof unanswered;
export type FieldKey = keyof Answers;

export interface ContactState {
  /** A message is on its way. */
  sendButtonLoader: boolean;
  /** It has arrived. */
  showThumbsUp: boolean;
  answers: Answers;
  /** What still needs an answer. */
  missing: FieldKey[];
}

const initialState: ContactState = { sendButtonLoader: false, showThumbsUp: false, answers: unanswered, missing: [] };

const slice = createSlice({
  name: "support",
  initialState,
  reducers: {
    answer(state, { payload }: PayloadAction<Partial<Answers>>) {
      Object.assign(state.answers, payload);
      state.missing = state.missing.filter((key) => !payload[key]);
    },
    askAgain(state, { payload }: PayloadAction<FieldKey[]>) {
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

export const { answer, askAgain, sendingBegun, sendingEnded } = slice.actions;

function knownAnswers(KIV: Kiv): Answers {
  const { fname, lname, lname_2, email, phone } =
    (!KIV.linkSession && !isUnproven(KIV) && KIV.getLoggedUserData()) || {};
  const name = [fname?.split(" ")[0], lname, lname_2].filter(Boolean).join(" ");
  return { ...unanswered, name, email: email ?? "", phone: phone ?? "" };
}

const DRAFT = `${UNWRITTEN}support-message`;
const words: Words = { kind: "message", route: "contactus/support" };

/** What was typed before a look at another page, a new sign-in or a change of language. */
function typedAnswers(KIV: Kiv): Partial<Answers> {
  const [supportType, additionalInfo] = choiceLists(KIV);
  const choices: Partial<Record<string, string[]>> = {
    selectSupportType: supportType.values,
    selectAdditionalInfo: additionalInfo.values,
  };
  const typed = Object.entries(readDraft(KIV, DRAFT)).filter(
    // Whoever signs in on the way need not type what the clinic knows.
    ([key, value]) => value && (choices[key]?.includes(String(value)) ?? true),
  );
  return Object.fromEntries(typed);
}

function keepTyped(KIV: Kiv, { getState, subscribe }: ContactStore): void {
  const owner = String(KIV.getLoggedUserId() || "");
  const untouched = JSON.stringify(knownAnswers(KIV));
  let last = JSON.stringify(getState().answers);
  subscribe(() => {
    const { answers, showThumbsUp } = getState();
    const now = JSON.stringify(answers);
    if (showThumbsUp || (now !== last && now === untouched)) forgetDraft(KIV, DRAFT);
    else if (now !== last) keepDraft(KIV, DRAFT, answers, owner, answers.textArea ? words : undefined);
    last = now;
  });
}

export type ContactStore = PageStore<ContactState>;

export function createContactStore(KIV: Kiv): ContactStore {
  const answers = { ...knownAnswers(KIV), ...typedAnswers(KIV) };
  const store = StoreFactory<ContactState>({ ...initialState, answers }, slice.reducer);
  keepTyped(KIV, store);
  return store;
}

export const useSupport = useSelector.withTypes<ContactState>();
export const useContactDispatch = useDispatch.withTypes<ContactStore["dispatch"]>();
