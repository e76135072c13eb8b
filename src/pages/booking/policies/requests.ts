import { type Id, itemsOf, type ListReturn, type ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Outcome } from "../../../core/page/outcome.ts";
import type { RequestData, RequestMethod, RequestOptions } from "../../../core/requests/request-types.ts";
import type { CardAuthInsurer, PolicySubscription } from "../../../records/policy.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";

const POLICIES = "users_policy_subscriptions";

/** The dialog has a spinner of its own, which an answer that the person was told of must end as well. */
const send = <Value>(
  KIV: Kiv,
  method: RequestMethod,
  searchPath: string,
  data?: RequestData,
  options?: Partial<RequestOptions>,
): Promise<ResponseEnvelope<Value>> =>
  KIV.ajaxRest({
    searchPath,
    ajax: { options: { method }, data },
    loading: { enabled: false },
    preventThrowException: true,
    ...options,
  });

export const listed = <Item>({ return: list }: ResponseEnvelope<ListReturn<Item>>): Item[] => itemsOf(list);

export const getUserPolicySubscriptions = (KIV: Kiv, userid: Id | null) =>
  send<ListReturn<PolicySubscription>>(KIV, "GET", POLICIES, undefined, {
    querystring: { userid: userid ?? undefined },
  });

export const getCardAuthInsurances = (KIV: Kiv) =>
  send<ListReturn<CardAuthInsurer>>(KIV, "GET", "insurances", undefined, { querystring: { card_auth_enabled: 1 } });

interface CardImage {
  /** Data URL. */
  body?: string;
}
const pathOf = (id: Id) => `${POLICIES}/${pathSegment(id)}`;
export const getPolicyFrontImage = (KIV: Kiv, id: Id) => send<CardImage>(KIV, "GET", `${pathOf(id)}/_img_front`);
export const getPolicyRearImage = (KIV: Kiv, id: Id) => send<CardImage>(KIV, "GET", `${pathOf(id)}/_img_rear`);

/** The dialog covers the request layer's alert. */
const examined = { bypassCheckResponse: true, handlesNoAnswer: true };
/** The cards as they are now, for whoever has lost an answer; nothing when the platform does not tell. */
export async function storedCards(KIV: Kiv, userid: Id | null): Promise<PolicySubscription[] | undefined> {
  const options = { querystring: { userid: userid ?? undefined }, background: true };
  const answer = await send<ListReturn<PolicySubscription>>(KIV, "GET", POLICIES, undefined, options).catch(
    () => undefined,
  );
  return answer?.result === "OK" ? listed(answer) : undefined;
}

/** Answers the id of the new card. */
export const postPolicySubscription = (KIV: Kiv, record: RequestData, outcome: Outcome) =>
  send<Id>(KIV, "POST", POLICIES, record, { ...examined, outcome });
export const putPolicySubscriptionImages = (KIV: Kiv, images: RequestData, id: Id, outcome: Outcome) =>
  send(KIV, "PUT", pathOf(id), images, { ...examined, outcome });
export const deletePolicySubscription = (KIV: Kiv, id: Id, outcome: Outcome) =>
  send(KIV, "DELETE", pathOf(id), undefined, { ...examined, outcome });
