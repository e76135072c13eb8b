import type { Kiv } from "../../../core/kiv.ts";
import type { RequestContext } from "../../../core/page/request-context.ts";
import { getResponseItems, type Id, type ResponseEnvelope, type ResponseList } from "../../../core/platform-data.ts";
import type { RequestData, RequestMethod, RequestOptions } from "../../../core/requests/request-types.ts";
import type { CardAuthInsurer, PolicySubscription } from "../../../records/insurance-card.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";

const POLICIES_PATH = "users_policy_subscriptions";

/** Resolves even if the request layer has shown an error, so that the dialog can hide its own spinner. */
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

export const getListItems = <Item>({ return: list }: ResponseEnvelope<ResponseList<Item>>): Item[] =>
  getResponseItems(list);

export const getUserPolicySubscriptions = (KIV: Kiv, userid: Id | null) =>
  send<ResponseList<PolicySubscription>>(KIV, "GET", POLICIES_PATH, undefined, {
    querystring: { userid: userid ?? undefined },
  });

export const getCardAuthInsurances = (KIV: Kiv) =>
  send<ResponseList<CardAuthInsurer>>(KIV, "GET", "insurances", undefined, { querystring: { card_auth_enabled: 1 } });

interface CardImage {
  /** A data URL. */
  body?: string;
}
const getPolicyPath = (id: Id) => `${POLICIES_PATH}/${encodePathSegment(id)}`;
export const getPolicyFrontImage = (KIV: Kiv, id: Id) => send<CardImage>(KIV, "GET", `${getPolicyPath(id)}/_img_front`);
export const getPolicyRearImage = (KIV: Kiv, id: Id) => send<CardImage>(KIV, "GET", `${getPolicyPath(id)}/_img_rear`);

/** Options for requests whose errors the dialog shows itself, because the dialog covers the request layer's alerts. */
const MANUAL_ERROR_HANDLING = { bypassCheckResponse: true, handlesNoResponse: true };
/** Fetches the patient's saved cards in the background. Returns undefined if that fails. */
export async function fetchStoredCards(KIV: Kiv, userid: Id | null): Promise<PolicySubscription[] | undefined> {
  const options = { querystring: { userid: userid ?? undefined }, background: true };
  const response = await send<ResponseList<PolicySubscription>>(KIV, "GET", POLICIES_PATH, undefined, options).catch(
    () => undefined,
  );
  return response?.result === "OK" ? getListItems(response) : undefined;
}

/** The response's `return` is the id of the new card. */
export const postPolicySubscription = (KIV: Kiv, record: RequestData, requestContext: RequestContext) =>
  send<Id>(KIV, "POST", POLICIES_PATH, record, { ...MANUAL_ERROR_HANDLING, requestContext });
export const putPolicySubscriptionImages = (KIV: Kiv, images: RequestData, id: Id, requestContext: RequestContext) =>
  send(KIV, "PUT", getPolicyPath(id), images, { ...MANUAL_ERROR_HANDLING, requestContext });
export const deletePolicySubscription = (KIV: Kiv, id: Id, requestContext: RequestContext) =>
  send(KIV, "DELETE", getPolicyPath(id), undefined, { ...MANUAL_ERROR_HANDLING, requestContext });
