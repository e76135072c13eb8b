import type { Kiv } from "../../../core/kiv.ts";
import { deleteDraft, loadDraft, saveDraft } from "../../../core/memory/drafts.ts";
import type { Id } from "../../../core/platform-data.ts";
import { fillField, type PolicyAction } from "./actions.ts";

const draftName = (userid: Id | null) => `insurance-card-${userid}`;
const texts = ["holder", "number", "expiration"] as const;

/** Saves what is typed for a new card. Photos are too large for the browser's storage. */
export const saveCardDraft =
  (KIV: Kiv): PolicyAction =>
  (_, getState) => {
    const { userid, addPolicyFields: fields } = getState().policies;
    const typed = Object.fromEntries(texts.map((name) => [name, fields[name].value]));
    saveDraft(KIV, draftName(userid), { ...typed, insuranceid: String(fields.name.value?.value ?? "") });
  };

export const deleteCardDraft =
  (KIV: Kiv): PolicyAction =>
  (_, getState) =>
    deleteDraft(KIV, draftName(getState().policies.userid));

/** Fills the empty form of a new card with the saved draft, unless the draft's insurer is not offered here. */
export const fillFromCardDraft =
  (KIV: Kiv): PolicyAction =>
  (dispatch, getState) => {
    const { userid, addPolicyFields: fields } = getState().policies;
    const draft = loadDraft(KIV, draftName(userid));
    const insurer = fields.name.options.options?.find(({ value }) => String(value) === draft.insuranceid);
    if (texts.some((name) => fields[name].value) || (draft.insuranceid && !insurer)) return;
    // The insurer first, because a new insurer empties the card's number.
    if (insurer) dispatch(fillField("name", insurer));
    for (const name of texts) if (draft[name]) dispatch(fillField(name, String(draft[name])));
  };
