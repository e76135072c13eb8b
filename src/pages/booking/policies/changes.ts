/*
 * Adds a card, uploads its photos or deletes it, and brings the policies state in line with the
 * result. Each exported action gathers its data from the state and hands it to the shared change
 * action, which runs it through makeChange, drives the loader and shows errors. After a success
 * the action's own made callback updates the stored list and the view. Requests take time, so the
 * code checks with isStillFor that the patient is still the same before it touches the loader or
 * the list afterwards.
 */
import { toEuropeanDate } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { type ChangeKind, makeChange, type Result } from "../../../core/page/ledger.ts";
import type { Entry } from "../../../core/page/open-changes.ts";
import type { Outcome } from "../../../core/page/outcome.ts";
import { t } from "../../../phrases/translator.ts";
import {
  POLICY_VIEW_INFO_ADD,
  POLICY_VIEW_LIST,
  setError,
  setFieldError,
  setInnerLoader,
  setSelected,
  setShowDeletePolicyConfirm,
  setShowDialog,
  setUserPolicies,
} from "../../../records/policies-state.ts";
import { type PolicySubscription, sorted } from "../../../records/policy.ts";
import { followAppWideRefusal } from "../../../shell/refusals.ts";
import { textOfMarkup } from "../../../utilities/text.ts";
import { isFromSummary, isStillFor, type PolicyAction, rulesOf, setPolicyViewType } from "./actions.ts";
import { deleteCardDraft } from "./draft.ts";
import { insuranceCardPhotos, newInsuranceCard, removedInsuranceCard } from "./kinds.ts";
import {
  deletePolicySubscription,
  postPolicySubscription,
  putPolicySubscriptionImages,
  storedCards,
} from "./requests.ts";

/** A card that is complete now serves the booking which it was completed for. */
const finish =
  (KIV: Kiv, policy: PolicySubscription): PolicyAction =>
  (dispatch, getState) => {
    const { policies } = getState();
    // Takes out the old copy of the card first, so an updated card replaces it instead of
    // appearing twice. Ids are compared as strings because a new card's id is turned into one.
    const others = policies.userPolicies.filter(
      (one) => String(one.policy_subscriptionid) !== String(policy.policy_subscriptionid),
    );
    dispatch(setUserPolicies(sorted([...others, policy])));
    dispatch(deleteCardDraft(KIV));
    // Uses the state read at the start. Only a card of the insurance that the booking asks for
    // becomes the selected one, but the dialog closes either way.
    if (isFromSummary(policies)) {
      if (policies.availabilitySelected.insuranceid === policy.insuranceid) dispatch(setSelected(policy));
      dispatch(setShowDialog(false));
    }
    dispatch(setPolicyViewType(KIV, POLICY_VIEW_LIST));
  };

/**
 * What one action hands to change. For card 12, both the photo upload and the deletion use the
 * matter "insurance-card:12", while a new card has no id and uses patient and insurer, as in
 * "insurance-card:7:50".
 */
interface CardChange<Data extends object> extends Pick<Entry<Data>, "matter" | "about" | "data"> {
  send(outcome: Outcome, before?: PolicySubscription): Promise<Result["answer"]>;
  /** Shows it in the dialog. */
  made(result: Result<PolicySubscription>): void;
}

/** The dialog speaks to whoever still stands in front of it; who has left it, or the person it was about, hears on the page. */
const change =
  <Data extends object>(
    KIV: Kiv,
    kind: ChangeKind<Data, PolicySubscription>,
    { made, ...wanted }: CardChange<Data>,
  ): PolicyAction<Promise<Result<PolicySubscription>>> =>
  async (dispatch, getState) => {
    // Remembers the patient for whom the change starts, because the state may hold another one
    // when the answer arrives.
    const { userid } = getState().policies;
    const isShown = () => isStillFor(getState, userid);
    dispatch(setError(null));
    dispatch(setInnerLoader(true));
    const result = await makeChange(KIV, kind, {
      ...wanted,
      isShown,
      async send(outcome, before) {
        const answer = await wanted.send(outcome, before);
        // A refusal that is handled for the whole app counts as no answer here, so the dialog does
        // not treat it as a refusal of this card.
        if (followAppWideRefusal(KIV, answer)) return undefined;
        // A program's own words help nobody.
        return answer?.result === "EXCEPTION" ? { ...answer, msg: "" } : answer;
      },
      show(result, alert, outcome) {
        // Read before made runs, because finish may close the dialog. Reading it afterwards would
        // announce a success on the page although the user was still in the dialog.
        const { showDialog } = getState().policies;
        if (result.state === "made") made(result);
        else if (showDialog) {
          // States other than "made" and "refused" leave the result open, so they warn instead of
          // reporting a failure.
          const type = result.state === "refused" ? "danger" : "warning";
          dispatch(setError({ type, text: textOfMarkup(alert.msg ?? "") }));
        }
        if (!showDialog) outcome.tell(alert);
      },
    });
    // The loader belongs to the shared policies state, so a change whose patient is no longer
    // shown leaves it alone.
    if (isShown()) dispatch(setInnerLoader(false));
    // What was said on the page lies behind the dialog.
    if (isShown() && result.state === "refused" && !result.msg) dispatch(setError({ text: t("Something Went Wrong") }));
    return result;
  };

export const addPolicy =
  (KIV: Kiv): PolicyAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { policies } = getState();
    const { addPolicyFields: fields, userid } = policies;
    const { charsLimit, value: number } = fields.number;
    const insurer = fields.name.value;
    if (!insurer) return;
    // The number must have exactly charsLimit characters. With a limit of 8, a number of 7 marks
    // the field and sends nothing; without a limit, any length passes.
    if (charsLimit && number.length !== charsLimit) {
      dispatch(setFieldError("number", true));
      return;
    }
    const [front, rear] = fields.photo.disabled ? [null, null] : fields.photo.value;
    const record = {
      userid,
      insuranceid: insurer.value,
      insurance_title: insurer.label,
      holder: fields.holder.value,
      number,
      expiration: toEuropeanDate(KIV, fields.expiration.value),
      front_img_content: front,
      rear_img_content: rear,
    };
    // The local copy keeps the expiration as typed, while the request gets it in the European
    // format. The date therefore has to come after the spread of record.
    const card = { ...record, ...rulesOf(policies), expiration: fields.expiration.value };
    const { state, answer } = await dispatch(
      change(KIV, newInsuranceCard, {
        matter: `insurance-card:${userid}:${insurer.value}`,
        about: insurer.label,
        data: { userid, insuranceid: insurer.value, number },
        // If the card found beforehand already has this number, its id is returned as a success
        // and nothing is posted, so a repeated attempt does not create a second card.
        send: async (outcome, before) =>
          before?.number === number
            ? { result: "OK", return: before.policy_subscriptionid }
            : postPolicySubscription(KIV, record, outcome),
        // Without a current record, the card is built from the form and the id in the answer, so a
        // returned 12 becomes the id "12".
        made: ({ answer, now = { ...card, policy_subscriptionid: String(answer?.return) } }) =>
          dispatch(finish(KIV, now)),
      }),
    );
    if (state !== "refused" || !answer) return;
    // A card that is there already, perhaps from another window, can then be chosen.
    const cards = await storedCards(KIV, userid);
    // Checked again because the patient may have changed while the cards were loading.
    if (cards && isStillFor(getState, userid)) dispatch(setUserPolicies(sorted(cards)));
  };

/** Adds its photos to a stored card. */
export const updateUserPolicy =
  (KIV: Kiv): PolicyAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { policyView, addPolicyFields, userid, userPolicies } = getState().policies;
    const policy = userPolicies.find((one) => one.policy_subscriptionid === policyView.updateId);
    if (!policy) return;
    const [front_img_content, rear_img_content] = addPolicyFields.photo.value;
    const images = { front_img_content, rear_img_content };
    const id = policy.policy_subscriptionid;
    await dispatch(
      change(KIV, insuranceCardPhotos, {
        matter: `insurance-card:${id}`,
        about: policy.insurance_title,
        data: { userid, id },
        send: (outcome) => putPolicySubscriptionImages(KIV, images, id, outcome),
        // Merges the sent photos into the card, so the list has them without another request.
        made: () => dispatch(finish(KIV, { ...policy, ...images })),
      }),
    );
  };

export const deletePolicy =
  (KIV: Kiv): PolicyAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { showDeletePolicyConfirm, userid, userPolicies } = getState().policies;
    const id = showDeletePolicyConfirm.toDeleteId;
    if (id === null) return;
    await dispatch(
      change(KIV, removedInsuranceCard, {
        matter: `insurance-card:${id}`,
        about: userPolicies.find((one) => one.policy_subscriptionid === id)?.insurance_title ?? "",
        data: { userid, id },
        send: (outcome) => deletePolicySubscription(KIV, id, outcome),
        made() {
          // Reads the list again, because it may have changed since the request was sent.
          const { selected, userPolicies } = getState().policies;
          const left = userPolicies.filter((one) => one.policy_subscriptionid !== id);
          // Otherwise the booking would keep a card that no longer exists.
          if (selected?.policy_subscriptionid === id) dispatch(setSelected(null));
          dispatch(setUserPolicies(left));
          // After the last card is gone there is nothing to list, so the form for a new card
          // opens.
          dispatch(setPolicyViewType(KIV, left.length ? POLICY_VIEW_LIST : POLICY_VIEW_INFO_ADD));
        },
      }),
    );
    // Closes the question after a failure too, since the error appears in the dialog or on the
    // page.
    if (isStillFor(getState, userid)) dispatch(setShowDeletePolicyConfirm(false));
  };
