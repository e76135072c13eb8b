import type { Id, ResponseEnvelope } from "../../../core/envelope.ts";
import { toEuropeanDate } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { awaitOutcome, type Outcome } from "../../../core/page/outcome.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import {
  DUPLICATE_ERROR,
  GENERIC_ERROR,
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
import { lateRequestsArrive } from "../../../utilities/pending.ts";
import { isFromSummary, isStillFor, type PolicyAction, rulesOf, setPolicyViewType } from "./actions.ts";
import {
  deletePolicySubscription,
  postPolicySubscription,
  putPolicySubscriptionImages,
  storedCards,
} from "./requests.ts";

/** The dialog speaks to whoever still stands in front of it; who has left it, or the person it was about, hears here. */
function tellGone(outcome: Outcome, answer: ResponseEnvelope, isDone: boolean): void {
  if (outcome.isHere()) return;
  if (isDone) outcome.tell({ type: "success", msg: t("Your request was processed successfully.") });
  else outcome.tell({ type: "danger", msg: answer.msg || t("Something Went Wrong") });
}

/** A card that is complete now serves the booking which it was completed for. */
const finish =
  (KIV: Kiv, policy: PolicySubscription): PolicyAction =>
  (dispatch, getState) => {
    const { policies } = getState();
    if (isFromSummary(policies)) {
      if (policies.availabilitySelected.insuranceid === policy.insuranceid) dispatch(setSelected(policy));
      dispatch(setShowDialog(false));
    } else dispatch(setInnerLoader(false));
    dispatch(setPolicyViewType(KIV, POLICY_VIEW_LIST));
  };

const refuse =
  (error: typeof DUPLICATE_ERROR | typeof GENERIC_ERROR): PolicyAction =>
  (dispatch) => {
    dispatch(setError(error));
    dispatch(setInnerLoader(false));
  };

/** The stored cards after a change without an answer, which may still be on its way when they are first asked for. */
async function cardsAfterChange(
  KIV: Kiv,
  userid: Id | null,
  isChanged: (cards: PolicySubscription[]) => boolean,
): Promise<PolicySubscription[] | undefined> {
  const cards = await storedCards(KIV, userid);
  if (cards && isChanged(cards)) return cards;
  await lateRequestsArrive();
  return storedCards(KIV, userid);
}

export const addPolicy =
  (KIV: Kiv): PolicyAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { policies } = getState();
    const { addPolicyFields: fields, userid } = policies;
    const { charsLimit, value: number } = fields.number;
    const insurer = fields.name.value;
    if (!insurer) return;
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
    dispatch(setInnerLoader(true));
    const outcome = awaitOutcome(KIV, { about: insurer.label, isShown: () => isStillFor(getState, userid) });
    const answer = await postPolicySubscription(KIV, record, outcome).catch(() => undefined);
    if (!answer) {
      if (isStillFor(getState, userid)) dispatch(setInnerLoader(false));
      return;
    }
    if (answer.result !== "OK" || answer.return === undefined) {
      const isDuplicate = answer.exception === "VELQUIN_USER_POLICY_SUBSCRIPTION_DUPLICATE";
      const isSame = (one: PolicySubscription) =>
        one.number === record.number && String(one.insuranceid) === String(record.insuranceid);
      const isUnanswered = answer.exception === NO_ANSWER;
      const cards = isUnanswered
        ? await cardsAfterChange(KIV, userid, (stored) => stored.some(isSame))
        : isDuplicate && (await storedCards(KIV, userid));
      const arrived = isUnanswered && cards ? cards.find(isSame) : undefined;
      tellGone(outcome, answer, arrived !== undefined);
      if (!isStillFor(getState, userid)) return;
      // Also the card that is there already, perhaps from another window, can then be chosen.
      if (cards) dispatch(setUserPolicies(sorted(cards)));
      if (arrived) {
        dispatch(finish(KIV, arrived));
        return;
      }
      dispatch(refuse(isDuplicate ? DUPLICATE_ERROR : GENERIC_ERROR));
      return;
    }
    tellGone(outcome, answer, true);
    if (!isStillFor(getState, userid)) return;
    const added: PolicySubscription = {
      ...record,
      ...rulesOf(policies),
      expiration: fields.expiration.value,
      policy_subscriptionid: answer.return,
    };
    dispatch(setUserPolicies(sorted([...getState().policies.userPolicies, added])));
    dispatch(finish(KIV, added));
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
    dispatch(setInnerLoader(true));
    const about = policy.insurance_title ?? "";
    const outcome = awaitOutcome(KIV, { about, isShown: () => isStillFor(getState, userid) });
    const id = policy.policy_subscriptionid;
    const answer = await putPolicySubscriptionImages(KIV, images, id, outcome).catch(() => undefined);
    if (answer) tellGone(outcome, answer, answer.result === "OK");
    if (!isStillFor(getState, userid)) return;
    if (answer?.result !== "OK") {
      dispatch(answer ? refuse(GENERIC_ERROR) : setInnerLoader(false));
      return;
    }
    const updated = { ...policy, ...images };
    const others = getState().policies.userPolicies.filter((one) => one !== policy);
    dispatch(setUserPolicies(sorted([...others, updated])));
    dispatch(finish(KIV, updated));
  };

export const deletePolicy =
  (KIV: Kiv): PolicyAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { showDeletePolicyConfirm, userid, userPolicies: before } = getState().policies;
    const id = showDeletePolicyConfirm.toDeleteId;
    if (id === null) return;
    dispatch(setInnerLoader(true));
    const about = before.find((one) => one.policy_subscriptionid === id)?.insurance_title ?? "";
    const outcome = awaitOutcome(KIV, { about, isShown: () => isStillFor(getState, userid) });
    const answer = await deletePolicySubscription(KIV, id, outcome).catch(() => undefined);
    const isDeleted = (cards: PolicySubscription[]) => !cards.some((one) => one.policy_subscriptionid === id);
    const cards = answer?.exception === NO_ANSWER ? await cardsAfterChange(KIV, userid, isDeleted) : undefined;
    const isDone = answer?.result === "OK" || (cards !== undefined && isDeleted(cards));
    if (answer) tellGone(outcome, answer, isDone);
    if (!isStillFor(getState, userid)) return;
    if (isDone) {
      const { selected, userPolicies } = getState().policies;
      const left = userPolicies.filter((one) => one.policy_subscriptionid !== id);
      if (selected?.policy_subscriptionid === id) dispatch(setSelected(null));
      dispatch(setUserPolicies(left));
      dispatch(setPolicyViewType(KIV, left.length ? POLICY_VIEW_LIST : POLICY_VIEW_INFO_ADD));
    } else if (answer) dispatch(setError(GENERIC_ERROR));
    dispatch(setInnerLoader(false));
    if (answer) dispatch(setShowDeletePolicyConfirm(false));
  };
