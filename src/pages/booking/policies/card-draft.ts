import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { deleteDraft, loadDraft, saveDraft } from "../../../core/storage/drafts.ts";
import { fillField, type PolicyThunk } from "./actions.ts";

const getCardDraftName = (userid: Id | null) => `insurance-card-${userid}`;
const TEXT_FIELD_NAMES = ["holder", "number", "expiration"] as const;

/** Saves the typed values of a new card. Leaves out photos, because they are too large for the browser's storage. */
export const saveCardDraft =
  (KIV: Kiv): PolicyThunk =>
  (_, getState) => {
    const { userid, addPolicyFields: fields } = getState().policies;
    const typed = Object.fromEntries(TEXT_FIELD_NAMES.map((name) => [name, fields[name].value]));
    saveDraft(KIV, getCardDraftName(userid), { ...typed, insuranceid: String(fields.name.value?.value ?? "") });
  };

export const deleteCardDraft =
  (KIV: Kiv): PolicyThunk =>
  (_, getState) =>
    deleteDraft(KIV, getCardDraftName(getState().policies.userid));

/** Fills the empty form of a new card with the saved draft, unless the draft's insurer is not offered here. */
export const fillFromCardDraft =
  (KIV: Kiv): PolicyThunk =>
  (dispatch, getState) => {
    const { userid, addPolicyFields: fields } = getState().policies;
    const draft = loadDraft(KIV, getCardDraftName(userid));
    const insurer = fields.name.options.options?.find(({ value }) => String(value) === draft.insuranceid);
    if (TEXT_FIELD_NAMES.some((name) => fields[name].value) || (draft.insuranceid && !insurer)) return;
    // Sets the insurer first, because a new insurer clears the card number.
    if (insurer) dispatch(fillField("name", insurer));
    for (const name of TEXT_FIELD_NAMES) if (draft[name]) dispatch(fillField(name, String(draft[name])));
  };
