import type { Kiv } from "../../../core/kiv.ts";
import { leaveToSignOn } from "../../../core/memory/drafts.ts";
import { waitingRelative } from "../../../core/memory/waiting-relative.ts";
import { leaveTo } from "../../../core/navigation/leave-page.ts";
import { queryToPassOn } from "../../../core/navigation/page-address.ts";
import { pageAround } from "../../../core/navigation/parent-frame.ts";
import { wayBack } from "../../../core/navigation/way-back.ts";
import { t } from "../../../phrases/translator.ts";
import { getSaml2Redirection, getSpidRedirection, type ProviderRedirection } from "../../../records/sso-requests.ts";
import { encodeAddress } from "../../../screen/index.ts";
import {
  createHiddenForm,
  externalLinkProtocolValidator,
  handleSSOFormRedirection,
} from "../../../services/form-posting.ts";
import { queryForOthers } from "../../../services/way-back-address.ts";
import { accentColor } from "../../../utilities/accent-color.ts";
import { encodeFormData, encodeQuery } from "../../../utilities/query.ts";
import { questions } from "../../../visit/answers.ts";
import type { SsoParameters } from "../sso-post.ts";
import { spidProviders } from "./offer.ts";

interface Target {
  isPost: boolean;
  url: string;
  params: SsoParameters;
}

function targetOf(KIV: Kiv, answer: ProviderRedirection | undefined): Target {
  const url = externalLinkProtocolValidator(KIV, answer?.url);
  const method = answer?.method?.toLowerCase();
  if (!url || (method !== "get" && method !== "post")) throw new Error("The provider has no address");
  return { isPost: method === "post", url, params: answer?.params ?? [] };
}

/** The address with its parameters behind those that it may have already. */
export function addressWith(url: string, params: SsoParameters): string {
  const query = new URLSearchParams(params.map(({ key, value }) => [key, value]));
  if (params.length === 0) return url;
  return `${url}${url.includes("?") ? "&" : "?"}${query}`;
}

/** Sends the browser to an identity provider that wants its parameters posted. */
export function handleSSOPostRedirection(KIV: Kiv, url: string, params: SsoParameters): void {
  const address = externalLinkProtocolValidator(KIV, url);
  if (!address) return;
  const fields = params.map(({ key, value }): [string, string] => [key, value]);
  handleSSOFormRedirection(KIV, createHiddenForm("loginWithSSOForm", encodeAddress(address), fields));
}

/** `idp` is the button's place among those shown. */
export async function loginWithSaml(KIV: Kiv, idp: number): Promise<void> {
  const { isPost, url, params } = targetOf(KIV, await getSaml2Redirection(KIV, idp));
  leaveToSignOn(KIV);
  if (isPost) handleSSOPostRedirection(KIV, url, params);
  else leaveTo(addressWith(url, params));
}

/** Where the person goes on after the sign-in: where they were going, where they were, or where the menu begins. */
function landingPlace(KIV: Kiv): { page: string; route?: string } {
  const back = wayBack(KIV);
  if (back.page) return back;
  const last = KIV.getLastPage();
  return last && last !== "login" ? { page: last, route: KIV.getLastPageRoute() } : KIV.getFirstActivePage();
}

/** What the link to the app asks of a visit holds after the sign-on too, and the numbers by which the clinic knows a request. */
const wishes: readonly string[] = [
  ...Object.values(questions).flat(),
  ...["booking_requestid", "lead_id", "lead_contact_id", "reservation_tags", "registration_src", "__utmz"],
];

const spidQuery = (KIV: Kiv, idp: string) => {
  const { page, route = "" } = landingPlace(KIV);
  // The sign-on comes back outside the frame, where browsers keep none of its stores.
  const isLeftBehind = pageAround(KIV) && (/\b(deferred|thanks)\b/.test(route) || waitingRelative(KIV));
  const query = { ...queryForOthers(queryToPassOn(KIV), wishes), ...(isLeftBehind && { unsent: 1 }) };
  return {
    idp,
    spid_origin_querystring: encodeQuery(encodeFormData(query)),
    spid_redirect_success_page: page,
    spid_redirect_success_route: route,
    from_app: KIV.config.isMobileApp() ? 1 : 0,
  };
};

/** The phone's own browser can post no form that the app has made, so it opens the page that does. */
const postingPage = (KIV: Kiv, { url, params }: Target): string =>
  `https://${KIV.config.get("hostname")}/kiv/index.php?dbName=${encodeURIComponent(KIV.getDbName())}` +
  `#login/spidFromApp/url/${encodeQuery(url)}/params/${encodeQuery(JSON.stringify(params))}`;

async function openInPhone(KIV: Kiv, address: string): Promise<void> {
  KIV.execute("KIV:dialog:destroy");
  const { browserView, dialogs } = KIV.bridge;
  if (await browserView.isAvailable()) {
    await browserView.open(address, { barColor: accentColor(KIV.config.getInstanceConfig("kiv_buttonBckgnd")) });
  } else {
    await dialogs.alert({ message: t("KIV App Device not supported for spid login"), button: t("Ok") });
  }
}

export async function spidLoginProvider(KIV: Kiv, idp: string): Promise<void> {
  const target = targetOf(KIV, await getSpidRedirection(KIV, spidQuery(KIV, idp)));
  const address = addressWith(target.url, target.params);
  leaveToSignOn(KIV);
  if (KIV.config.isMobileApp()) await openInPhone(KIV, target.isPost ? postingPage(KIV, target) : address);
  else if (target.isPost) handleSSOPostRedirection(KIV, target.url, target.params);
  else if (pageAround(KIV)) KIV.embeddingPage.goTo(address);
  else leaveTo(address);
  KIV.TM.unblockLoading();
}

const placeOf = (address: string) => {
  const { origin, pathname } = new URL(address);
  return origin + pathname;
};

/**
 * Posts what the phone app has handed over. Anybody can write such a link, so the address must be that of a provider
 * which the clinic's settings name; the platform knows where those are.
 */
export async function spidFromApp(KIV: Kiv, { url, params }: { url: string; params: SsoParameters }): Promise<void> {
  try {
    const wanted = placeOf(externalLinkProtocolValidator(KIV, url) ?? "");
    await Promise.any(
      spidProviders(KIV).map(async ({ id }) => {
        const known = targetOf(KIV, await getSpidRedirection(KIV, spidQuery(KIV, id)));
        if (!known.isPost || placeOf(known.url) !== wanted) throw new Error("Another provider");
      }),
    );
  } catch (failure) {
    KIV.log(failure);
    KIV.TM.unblockLoading();
    KIV.execute("KIV:alert:danger", { msg: t("Sign On Failed") });
    return;
  }
  handleSSOPostRedirection(KIV, url, params);
}
