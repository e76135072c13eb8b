import type { ReactNode } from "react";
import { UiActionRow, UiIcon, type UiIconName, UiText } from "../../../kit/index.ts";
import type { UiColor } from "../../../kit/theme/theme.ts";
import { t } from "../../../phrases/translator.ts";
import {
  POLICY_VIEW_INFO_ADD,
  POLICY_VIEW_INFO_UPDATE,
  setSelected,
  setShowDeletePolicyConfirm,
} from "../../../records/policies-state.ts";
import { hasWrongLength, needsPhotos, type PolicySubscription } from "../../../records/policy.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { Availability } from "../../../visit/slot.ts";
import { isFromSummary, setPolicyViewType } from "./actions.ts";
import { DeletePolicyConfirm, PolicyErrorNotice } from "./common.tsx";
import { usePolicies, usePolicyAction, usePolicyDispatch } from "./hooks.ts";

/** Whether a card serves the booking: as it is, once it has its photos, or not at all. */
export function fitness(policy: PolicySubscription, { insuranceid }: Partial<Availability>) {
  const isOther = !empty(insuranceid) && policy.insuranceid !== insuranceid;
  if (!empty(policy.is_expired) || isOther || hasWrongLength(policy)) return "unfit";
  return needsPhotos(policy) ? "incomplete" : "fit";
}

/** What keeps a card of the right insurer from being used. */
function obstacle(policy: PolicySubscription, slot: Partial<Availability>): { key: string; color: UiColor } | null {
  if (policy.insuranceid !== slot.insuranceid) return null;
  if (!empty(policy.is_expired)) return { key: "Kiv Policy Expired", color: "danger" };
  if (needsPhotos(policy)) return { key: "Kiv Policy Update To Use", color: "warning" };
  return hasWrongLength(policy) ? { key: "Kiv Wrong Policy Number Length", color: "danger" } : null;
}

const marks: Record<ReturnType<typeof fitness>, { name: UiIconName; color: UiColor }> = {
  unfit: { name: "BanLight", color: "danger" },
  incomplete: { name: "TriangleExclamationSolid", color: "warning" },
  fit: { name: "CheckSolid", color: "white" },
};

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

interface RowProps {
  policy: PolicySubscription;
  onClick: () => void;
}

function ManagedPolicy({ policy, onClick }: RowProps) {
  const dispatch = usePolicyDispatch();
  const remove = () => dispatch(setShowDeletePolicyConfirm(true, policy.policy_subscriptionid));
  return (
    <li className="qv-policy">
      <button type="button" className="qv-policy__card" onClick={onClick}>
        <PolicyDetails policy={policy} />
      </button>
      <button
        type="button"
        className="ui-square-button qv-policy__delete"
        aria-label={`${t("KIV Button Delete Policy")}: ${policy.insurance_title} ${policy.number}`}
        onClick={remove}
      >
        <UiIcon name="TrashCanLight" size="large" />
      </button>
    </li>
  );
}

function BookablePolicy({ policy, onClick }: RowProps) {
  const slot = usePolicies((state) => state.availabilitySelected);
  const isChosen = usePolicies((state) => state.selected?.policy_subscriptionid === policy.policy_subscriptionid);
  const use = fitness(policy, slot);
  const reason = obstacle(policy, slot);
  const mark = marks[use];
  return (
    <li className="qv-policy">
      <button
        type="button"
        className="qv-policy__card qv-policy__card--choice"
        aria-pressed={isChosen}
        aria-disabled={use === "unfit" || undefined}
        onClick={onClick}
      >
        <span className={`qv-policy__mark qv-policy__mark--${use}`}>
          <UiIcon name={mark.name} color={mark.color} size={use === "fit" ? "standard" : "xl"} />
        </span>
        <PolicyDetails policy={policy}>
          {reason && (
            <UiText color={reason.color} weight="medium">
              {t(reason.key)}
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
  const setView = usePolicyAction(setPolicyViewType);
  const policies = usePolicies((state) => state.userPolicies);
  const slot = usePolicies((state) => state.availabilitySelected);
  const isBooking = usePolicies(isFromSummary);

  const open = ({ policy_subscriptionid }: PolicySubscription) =>
    setView(POLICY_VIEW_INFO_UPDATE, policy_subscriptionid);
  const choose = (policy: PolicySubscription) => {
    const use = fitness(policy, slot);
    if (use === "incomplete") open(policy);
    if (use !== "fit") return;
    dispatch(setSelected(policy));
    onChange?.(policy.number);
    close();
  };
  return (
    <>
      <DeletePolicyConfirm />
      <PolicyErrorNotice />
      {policies.length > 0 && (
        <ul className="qv-policies" aria-label={t("KIV List Policy Title")}>
          {policies.map((policy) =>
            isBooking ? (
              <BookablePolicy key={policy.policy_subscriptionid} policy={policy} onClick={() => choose(policy)} />
            ) : (
              <ManagedPolicy key={policy.policy_subscriptionid} policy={policy} onClick={() => open(policy)} />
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
