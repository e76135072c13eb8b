/*
 * Lists the patient's insurance cards in one of two ways: for a booking each row is a choice,
 * otherwise it opens the card and has a delete button. PolicyList picks the row type and owns the
 * click handlers, while the rows read what they need for display from the store. getCardUsability
 * decides both the icon of a row and what a click on it does, so the two agree. Opening, deleting
 * and adding only change the store, and the dialog follows from there.
 */
import type { ReactNode } from "react";
import { UiActionRow, UiIcon, type UiIconName, UiText } from "../../../kit/index.ts";
import type { UiColor } from "../../../kit/theme/theme.ts";
import { hasWrongCardNumberLength, mustAddPhotos, type PolicySubscription } from "../../../records/insurance-card.ts";
import {
  POLICY_VIEW_INFO_ADD,
  POLICY_VIEW_INFO_UPDATE,
  setSelected,
  setShowDeletePolicyConfirm,
} from "../../../records/insurance-cards-state.ts";
import type { Availability } from "../../../scheduling/slot.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { isFromSummary, setPolicyViewType } from "./actions.ts";
import { useBoundPolicyAction, usePoliciesState, usePolicyDispatch } from "./hooks.ts";
import { DeletePolicyDialog, PolicyErrorNotice } from "./shared-elements.tsx";

/** Returns whether a card can be used for the booking: "fit", "incomplete" until it has photos, or "unfit". */
export function getCardUsability(policy: PolicySubscription, { insuranceid }: Partial<Availability>) {
  // A slot without an insurer accepts cards of all insurers. With insurer "50" in the slot, a card
  // of "51" is unfit.
  const isOtherInsurance = !empty(insuranceid) && policy.insuranceid !== insuranceid;
  // These checks come before the photos because adding photos would not help: an expired card
  // without photos is unfit, not incomplete, so a click does not open its form.
  if (!empty(policy.is_expired) || isOtherInsurance || hasWrongCardNumberLength(policy)) return "unfit";
  return mustAddPhotos(policy) ? "incomplete" : "fit";
}

/**
 * Returns the translation key and colour of the text that explains why a card of the slot's insurance cannot be used.
 * Returns null for usable cards and cards of other insurances.
 */
function getCardProblem(
  policy: PolicySubscription,
  slot: Partial<Availability>,
): { key: string; color: UiColor } | null {
  if (policy.insuranceid !== slot.insuranceid) return null;
  // Expiry is tested first, so an expired card that also lacks photos is explained as expired and
  // the user is not asked to update it.
  if (!empty(policy.is_expired)) return { key: "Kiv Policy Expired", color: "danger" };
  if (mustAddPhotos(policy)) return { key: "Kiv Policy Update To Use", color: "warning" };
  return hasWrongCardNumberLength(policy) ? { key: "Kiv Wrong Policy Number Length", color: "danger" } : null;
}

/**
 * The Record type ties this table to the results of getCardUsability: a new result there does not
 * compile until it has an icon here.
 */
const USABILITY_ICONS: Record<ReturnType<typeof getCardUsability>, { name: UiIconName; color: UiColor }> = {
  unfit: { name: "BanLight", color: "danger" },
  incomplete: { name: "TriangleExclamationSolid", color: "warning" },
  fit: { name: "CheckSolid", color: "white" },
};

/**
 * The children go above the title, which is where a selectable row puts the reason why a card
 * cannot be used.
 */
const PolicyDetails = ({ policy, children }: { policy: PolicySubscription; children?: ReactNode }) => (
  <span className="qv-policy__text">
    {children}
    <UiText size="medium" weight="medium">{`${policy.insurance_title} - ${policy.holder}`}</UiText>
    <UiText size="medium">{policy.number}</UiText>
    {!empty(policy.expiration) && (
      <UiText color="text_light">{`${t("KIV Policy Expires")}: ${policy.expiration}`}</UiText>
    )}
  </span>
);

interface PolicyRowProps {
  policy: PolicySubscription;
  onClick: () => void;
}

function ManagedPolicyRow({ policy, onClick }: PolicyRowProps) {
  const dispatch = usePolicyDispatch();
  // Nothing is deleted yet. The id goes into the store, where the confirmation dialog and the
  // deletion find it, so one dialog serves all rows.
  const confirmDeletion = () => dispatch(setShowDeletePolicyConfirm(true, policy.policy_subscriptionid));
  return (
    <li className="qv-policy">
      <button type="button" className="qv-policy__card" onClick={onClick}>
        <PolicyDetails policy={policy} />
      </button>
      <button
        type="button"
        className="ui-square-button qv-policy__delete"
        aria-label={`${t("KIV Button Delete Policy")}: ${policy.insurance_title} ${policy.number}`}
        onClick={confirmDeletion}
      >
        <UiIcon name="TrashCanLight" size="large" />
      </button>
    </li>
  );
}

function SelectablePolicyRow({ policy, onClick }: PolicyRowProps) {
  const slot = usePoliciesState((state) => state.availabilitySelected);
  // Cards are matched by id because the selected card and the one in the list may be different
  // objects.
  const isSelected = usePoliciesState(
    (state) => state.selected?.policy_subscriptionid === policy.policy_subscriptionid,
  );
  const usability = getCardUsability(policy, slot);
  const problem = getCardProblem(policy, slot);
  const icon = USABILITY_ICONS[usability];
  // An unfit card is only marked with aria-disabled, so the button can still be focused and read
  // out, and its click still arrives. The handler must therefore ignore unfit cards itself. For
  // other cards undefined leaves the attribute out.
  return (
    <li className="qv-policy">
      <button
        type="button"
        className="qv-policy__card qv-policy__card--choice"
        aria-pressed={isSelected}
        aria-disabled={usability === "unfit" || undefined}
        onClick={onClick}
      >
        <span className={`qv-policy__mark qv-policy__mark--${usability}`}>
          <UiIcon name={icon.name} color={icon.color} size={usability === "fit" ? "standard" : "xl"} />
        </span>
        <PolicyDetails policy={policy}>
          {problem && (
            <UiText color={problem.color} weight="medium">
              {t(problem.key)}
            </UiText>
          )}
        </PolicyDetails>
      </button>
    </li>
  );
}

interface PolicyListProps {
  onChange?: (number: string) => void;
  close: () => void;
}

export function PolicyList({ onChange, close }: PolicyListProps) {
  const dispatch = usePolicyDispatch();
  const setView = useBoundPolicyAction(setPolicyViewType);
  const policies = usePoliciesState((state) => state.userPolicies);
  const slot = usePoliciesState((state) => state.availabilitySelected);
  const isForBooking = usePoliciesState(isFromSummary);

  // Passing the id makes the form show this saved card, whereas the add row below passes none and
  // gets an empty form.
  const openCard = ({ policy_subscriptionid }: PolicySubscription) =>
    setView(POLICY_VIEW_INFO_UPDATE, policy_subscriptionid);
  // An incomplete card opens its form so that photos can be added, and is not selected yet. An
  // unfit card does nothing. Only a fit card passes the second check and is selected, after which
  // its number is reported and the dialog closes.
  const selectCard = (policy: PolicySubscription) => {
    const usability = getCardUsability(policy, slot);
    if (usability === "incomplete") openCard(policy);
    if (usability !== "fit") return;
    dispatch(setSelected(policy));
    onChange?.(policy.number);
    close();
  };
  return (
    <>
      <DeletePolicyDialog />
      <PolicyErrorNotice />
      {policies.length > 0 && (
        <ul className="qv-policies" aria-label={t("KIV List Policy Title")}>
          {policies.map((policy) =>
            isForBooking ? (
              <SelectablePolicyRow
                key={policy.policy_subscriptionid}
                policy={policy}
                onClick={() => selectCard(policy)}
              />
            ) : (
              <ManagedPolicyRow key={policy.policy_subscriptionid} policy={policy} onClick={() => openCard(policy)} />
            ),
          )}
        </ul>
      )}
      <div>
        <UiActionRow icon="PlusSolid" onClick={() => setView(POLICY_VIEW_INFO_ADD)}>
          {t("KIV Add Policy")}
        </UiActionRow>
      </div>
    </>
  );
}
