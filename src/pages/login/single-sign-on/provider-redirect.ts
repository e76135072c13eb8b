import type { Kiv } from "../../../core/kiv.ts";
import { openUrlInThisWindow } from "../../../core/navigation/leave-page.ts";
import { getReusableQuery } from "../../../core/navigation/page-url.ts";
import { getParentPageUrl } from "../../../core/navigation/parent-frame.ts";
import { getReturnRoute } from "../../../core/navigation/return-route.ts";
import { saveStateBeforeExternalSignIn } from "../../../core/storage/drafts.ts";
import { loadPendingFamilyMember } from "../../../core/storage/pending-family-member.ts";
import { encodeUrl } from "../../../framework/index.ts";
import {
  getSaml2Redirection,
  getSpidRedirection,
  type IdentityProviderRedirection,
} from "../../../records/sso-requests.ts";
import { CRITERIA_GROUPS } from "../../../scheduling/criteria.ts";
import {
  addHiddenFormToPage,
  externalLinkProtocolValidator,
  handleSSOFormRedirection,
} from "../../../services/form-posting.ts";
import { filterReturnQuery } from "../../../services/return-url.ts";
import { t } from "../../../translations/translator.ts";
import { parseAccentColor } from "../../../utilities/accent-color.ts";
import { encodePlatformQuery, encodeQuery } from "../../../utilities/query.ts";
import type { SsoParameters } from "../sso-parameters.ts";
import { getSpidProviders } from "./external-sign-in-options.ts";

interface ProviderRequest {
  isPost: boolean;
  url: string;
  params: SsoParameters;
}

function parseProviderRequest(KIV: Kiv, response: IdentityProviderRedirection | undefined): ProviderRequest {
  const url = externalLinkProtocolValidator(KIV, response?.url);
  const method = response?.method?.toLowerCase();
  if (!url || (method !== "get" && method !== "post")) throw new Error("The provider has no address");
  return { isPost: method === "post", url, params: response?.params ?? [] };
}

/** Appends the parameters to a URL that may already have a query. */
export function appendParameters(url: string, params: SsoParameters): string {
  const query = new URLSearchParams(params.map(({ key, value }) => [key, value]));
  if (params.length === 0) return url;
  return `${url}${url.includes("?") ? "&" : "?"}${query}`;
}

/** Redirects the browser to an identity provider that requires a POST request. */
export function handleSSOPostRedirection(KIV: Kiv, url: string, params: SsoParameters): void {
  const validUrl = externalLinkProtocolValidator(KIV, url);
  if (!validUrl) return;
  const fields = params.map(({ key, value }): [string, string] => [key, value]);
  handleSSOFormRedirection(KIV, addHiddenFormToPage("loginWithSSOForm", encodeUrl(validUrl), fields));
}

/** Redirects the browser to a SAML identity provider. `idp` is the index of its button among the visible ones. */
export async function loginWithSaml(KIV: Kiv, idp: number): Promise<void> {
  const { isPost, url, params } = parseProviderRequest(KIV, await getSaml2Redirection(KIV, idp));
  saveStateBeforeExternalSignIn(KIV);
  if (isPost) handleSSOPostRedirection(KIV, url, params);
  else openUrlInThisWindow(appendParameters(url, params));
}

/**
 * Returns the page that opens after the sign-in: the requested page, the previous page, or the first page of the menu.
 */
function getPageAfterSignIn(KIV: Kiv): { page: string; route?: string } {
  const returnRoute = getReturnRoute(KIV);
  if (returnRoute.page) return returnRoute;
  const lastPage = KIV.getLastPage();
  return lastPage && lastPage !== "login"
    ? { page: lastPage, route: KIV.getLastPageRoute() }
    : KIV.getFirstActivePage();
}

/**
 * Query parameters that the URL still contains after the sign-in: search criteria, and the clinic's ids and tags for a
 * booking.
 */
const PRESERVED_QUERY_PARAMETERS: readonly string[] = [
  ...Object.values(CRITERIA_GROUPS).flat(),
  ...["booking_requestid", "lead_id", "lead_contact_id", "reservation_tags", "registration_src", "__utmz"],
];

const getSpidQuery = (KIV: Kiv, idp: string) => {
  const { page, route = "" } = getPageAfterSignIn(KIV);
  // `unsent` tells the app after the sign-in that unsent data was lost. Data is lost if the app is shown in a frame,
  // because the sign-in ends outside the frame and cannot read the frame's storage.
  const losesUnsentData =
    getParentPageUrl(KIV) && (/\b(deferred|thanks)\b/.test(route) || loadPendingFamilyMember(KIV));
  const query = {
    ...filterReturnQuery(getReusableQuery(KIV), PRESERVED_QUERY_PARAMETERS),
    ...(losesUnsentData && { unsent: 1 }),
  };
  return {
    idp,
    spid_origin_querystring: encodeQuery(encodePlatformQuery(query)),
    spid_redirect_success_page: page,
    spid_redirect_success_route: route,
    from_app: KIV.config.isMobileApp() ? 1 : 0,
  };
};

/**
 * Returns the URL of a web page that posts the parameters, because the phone's browser cannot post a form of the app.
 */
const getPostPageUrl = (KIV: Kiv, { url, params }: ProviderRequest): string =>
  `https://${KIV.config.get("hostname")}/kiv/index.php?dbName=${encodeURIComponent(KIV.getDbName())}` +
  `#login/spidFromApp/url/${encodeQuery(url)}/params/${encodeQuery(JSON.stringify(params))}`;

async function openInBrowserView(KIV: Kiv, url: string): Promise<void> {
  KIV.execute("KIV:dialog:destroy");
  const { browserView, dialogs } = KIV.bridge;
  if (await browserView.isAvailable()) {
    await browserView.open(url, { barColor: parseAccentColor(KIV.config.getInstanceConfig("kiv_buttonBckgnd")) });
  } else {
    await dialogs.alert({ message: t("KIV App Device not supported for spid login"), button: t("Ok") });
  }
}

export async function spidLoginProvider(KIV: Kiv, idp: string): Promise<void> {
  const target = parseProviderRequest(KIV, await getSpidRedirection(KIV, getSpidQuery(KIV, idp)));
  const url = appendParameters(target.url, target.params);
  saveStateBeforeExternalSignIn(KIV);
  if (KIV.config.isMobileApp()) await openInBrowserView(KIV, target.isPost ? getPostPageUrl(KIV, target) : url);
  else if (target.isPost) handleSSOPostRedirection(KIV, target.url, target.params);
  else if (getParentPageUrl(KIV)) KIV.parentPage.goTo(url);
  else openUrlInThisWindow(url);
  KIV.TM.unblockLoading();
}

const getUrlWithoutQuery = (url: string) => {
  const { origin, pathname } = new URL(url);
  return origin + pathname;
};

/**
 * Posts the parameters that the phone app has passed in a link. Anybody could write such a link, so the URL must belong
 * to a provider from the clinic's settings.
 */
export async function spidFromApp(KIV: Kiv, { url, params }: { url: string; params: SsoParameters }): Promise<void> {
  try {
    const requestedUrl = getUrlWithoutQuery(externalLinkProtocolValidator(KIV, url) ?? "");
    await Promise.any(
      getSpidProviders(KIV).map(async ({ id }) => {
        const providerTarget = parseProviderRequest(KIV, await getSpidRedirection(KIV, getSpidQuery(KIV, id)));
        if (!providerTarget.isPost || getUrlWithoutQuery(providerTarget.url) !== requestedUrl)
          throw new Error("Another provider");
      }),
    );
  } catch (error) {
    KIV.log(error);
    KIV.TM.unblockLoading();
    KIV.execute("KIV:alert:danger", { msg: t("Sign On Failed") });
    return;
  }
  handleSSOPostRedirection(KIV, url, params);
}
