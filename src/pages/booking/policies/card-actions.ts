/*
 * Adds, completes and deletes insurance cards on the server, then brings the dialog in line with
 * the outcome. Each of the three actions takes its data from the policies state and gives
 * submitCardChange a send function for the request and an onMade function for success.
 * submitCardChange handles the loader, errors and alerts around them. A saved card ends in
 * showSavedCard, which puts it in the list in place of any entry with the same id.
 */
import { toEuropeanDate } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { type ChangeKind, type ChangeResult, submitChange } from "../../../core/page/change-tracker.ts";
import type { PendingChange } from "../../../core/page/pending-changes.ts";
import type { RequestContext } from "../../../core/page/request-context.ts";
import { type PolicySubscription, sortCardsByInsurer } from "../../../records/insurance-card.ts";
import {
  POLICY_VIEW_INFO_ADD,
  POLICY_VIEW_LIST,
  setError,
  setFieldError,
  setInnerLoader,
  setSelected,
  setShowDeletePolicyConfirm,
  setShowDialog,
  setUserInsuranceCards,
} from "../../../records/insurance-cards-state.ts";
import { handleAppWideError } from "../../../shell/response-errors.ts";
import { t } from "../../../translations/translator.ts";
import { getTextFromHtml } from "../../../utilities/text.ts";
import { getCardRules, isCurrentPatient, isFromSummary, type PolicyThunk, setPolicyViewType } from "./actions.ts";
import { cardPhotosChange, newCardChange, removedCardChange } from "./card-changes.ts";
import { deleteCardDraft } from "./card-draft.ts";
import {
  deletePolicySubscription,
  fetchStoredCards,
  postPolicySubscription,
  putPolicySubscriptionImages,
} from "./requests.ts";

/** Shows the list with the added or completed card. In a booking, also selects that card and closes the dialog. */
const showSavedCard =
  (KIV: Kiv, policy: PolicySubscription): PolicyThunk =>
  (dispatch, getState) => {
    const { policies } = getState();
    // Compares the ids as text, so 15 and "15" count as the same card. addPolicy turns the
    // returned id into a string, whatever type the listed ids have.
    const otherPolicies = policies.userPolicies.filter(
      (userPolicy) => String(userPolicy.policy_subscriptionid) !== String(policy.policy_subscriptionid),
    );
    dispatch(setUserInsuranceCards(sortCardsByInsurer([...otherPolicies, policy])));
    dispatch(deleteCardDraft(KIV));
    if (isFromSummary(policies)) {
      // A card of another insurer does not fit the slot, so it is saved but not selected. The
      // dialog closes in both cases.
      if (policies.availabilitySelected.insuranceid === policy.insuranceid) dispatch(setSelected(policy));
      dispatch(setShowDialog(false));
    }
    dispatch(setPolicyViewType(KIV, POLICY_VIEW_LIST));
  };

interface CardChange<Data extends object> extends Pick<PendingChange<Data>, "subject" | "subjectName" | "data"> {
  send(requestContext: RequestContext, currentRecord?: PolicySubscription): Promise<ChangeResult["response"]>;
  /** Updates the dialog after the change has succeeded. */
  onMade(result: ChangeResult<PolicySubscription>): void;
}

/**
 * Submits a change of the cards. Shows its result in the dialog, or as an alert on the page if the dialog was closed or
 * shows another patient.
 */
const submitCardChange =
  <Data extends object>(
    KIV: Kiv,
    kind: ChangeKind<Data, PolicySubscription>,
    { onMade, ...cardChange }: CardChange<Data>,
  ): PolicyThunk<Promise<ChangeResult<PolicySubscription>>> =>
  async (dispatch, getState) => {
    // Keeps the patient from the start of the change. If the store holds another one later,
    // isShown becomes false.
    const { userid } = getState().policies;
    const isShown = () => isCurrentPatient(getState, userid);
    dispatch(setError(null));
    dispatch(setInnerLoader(true));
    const result = await submitChange(KIV, kind, {
      ...cardChange,
      isShown,
      async send(requestContext, currentRecord) {
        const response = await cardChange.send(requestContext, currentRecord);
        if (handleAppWideError(KIV, response)) return undefined;
        // Removes the text of an exception, which is not meant for users.
        return response?.result === "EXCEPTION" ? { ...response, msg: "" } : response;
      },
      show(result, alert, requestContext) {
        // Read before onMade, because showSavedCard closes the dialog in a booking. Read
        // afterwards, the value would be false, and the page would also show an alert for a
        // success that happened in the open dialog.
        const { showDialog } = getState().policies;
        if (result.state === "made") onMade(result);
        else if (showDialog) {
          const type = result.state === "refused" ? "danger" : "warning";
          dispatch(setError({ type, text: getTextFromHtml(alert.msg ?? "") }));
        }
        if (!showDialog) requestContext.notify(alert);
      },
    });
    // After a switch to another patient the loader is left alone, because it may belong to that
    // patient's request.
    if (isShown()) dispatch(setInnerLoader(false));
    // Shows an error in the dialog too, because the dialog covers the page's alert.
    if (isShown() && result.state === "refused" && !result.msg) dispatch(setError({ text: t("Something Went Wrong") }));
    return result;
  };

export const addPolicy =
  (KIV: Kiv): PolicyThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { policies } = getState();
    const { addPolicyFields: fields, userid } = policies;
    const { charsLimit, value: number } = fields.number;
    const insurer = fields.name.value;
    if (!insurer) return;
    // Example: with a charsLimit of 9, the number "12345" has length 5, so the field is marked and
    // nothing is sent. A limit of 0 or null skips this check.
    if (charsLimit && number.length !== charsLimit) {
      dispatch(setFieldError("number", true));
      return;
    }
    // A disabled photo field yields null for both sides, even if it still holds photos.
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
    // The entry for the list. It keeps the expiration as the form has it, not the converted date
    // of the request, because fillPolicyToUpdate puts it back into the form. It carries the card
    // rules for the same reason.
    const card = { ...record, ...getCardRules(policies), expiration: fields.expiration.value };
    const { state, response } = await dispatch(
      submitCardChange(KIV, newCardChange, {
        subject: `insurance-card:${userid}:${insurer.value}`,
        subjectName: insurer.label,
        data: { userid, insuranceid: insurer.value, number },
        // If the stored card already has this number, nothing is posted. An answer built from its
        // id lets the change continue as after a successful post.
        send: async (requestContext, currentRecord) =>
          currentRecord?.number === number
            ? { result: "OK", return: currentRecord.policy_subscriptionid }
            : postPolicySubscription(KIV, record, requestContext),
        onMade: ({ response, currentRecord = { ...card, policy_subscriptionid: String(response?.return) } }) =>
          dispatch(showSavedCard(KIV, currentRecord)),
      }),
    );
    if (state !== "refused" || !response) return;
    // Fetches the cards again. The refused card may exist already, and can then be selected.
    const storedPolicies = await fetchStoredCards(KIV, userid);
    // Without a fetched list the present one stays. The patient is compared again, because this
    // second request also takes time.
    if (storedPolicies && isCurrentPatient(getState, userid))
      dispatch(setUserInsuranceCards(sortCardsByInsurer(storedPolicies)));
  };

/** Adds photos to a saved card. */
export const updateUserPolicy =
  (KIV: Kiv): PolicyThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { policyView, addPolicyFields, userid, userPolicies } = getState().policies;
    const policy = userPolicies.find((userPolicy) => userPolicy.policy_subscriptionid === policyView.updateId);
    if (!policy) return;
    // Only the photos are sent. The other values in the form do not change the card.
    const [front_img_content, rear_img_content] = addPolicyFields.photo.value;
    const images = { front_img_content, rear_img_content };
    const id = policy.policy_subscriptionid;
    await dispatch(
      submitCardChange(KIV, cardPhotosChange, {
        subject: `insurance-card:${id}`,
        subjectName: policy.insurance_title,
        data: { userid, id },
        send: (requestContext) => putPolicySubscriptionImages(KIV, images, id, requestContext),
        // Merges the photos into the card as it was before the request, so the list has them
        // without another fetch.
        onMade: () => dispatch(showSavedCard(KIV, { ...policy, ...images })),
      }),
    );
  };

export const deletePolicy =
  (KIV: Kiv): PolicyThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { showDeletePolicyConfirm, userid, userPolicies } = getState().policies;
    const id = showDeletePolicyConfirm.toDeleteId;
    if (id === null) return;
    await dispatch(
      submitCardChange(KIV, removedCardChange, {
        subject: `insurance-card:${id}`,
        subjectName: userPolicies.find((userPolicy) => userPolicy.policy_subscriptionid === id)?.insurance_title ?? "",
        data: { userid, id },
        send: (requestContext) => deletePolicySubscription(KIV, id, requestContext),
        onMade() {
          // Reads the state again, because the list and the selection may have changed while the
          // request ran.
          const { selected, userPolicies } = getState().policies;
          const remainingPolicies = userPolicies.filter((userPolicy) => userPolicy.policy_subscriptionid !== id);
          if (selected?.policy_subscriptionid === id) dispatch(setSelected(null));
          dispatch(setUserInsuranceCards(remainingPolicies));
          // Deleting one of two cards leads back to the list. Deleting the last one opens the add
          // form instead of an empty list.
          dispatch(setPolicyViewType(KIV, remainingPolicies.length ? POLICY_VIEW_LIST : POLICY_VIEW_INFO_ADD));
        },
      }),
    );
    // Runs after a failure too, so the confirmation closes whatever the outcome, unless another
    // patient is shown by then.
    if (isCurrentPatient(getState, userid)) dispatch(setShowDeletePolicyConfirm(false));
  };
