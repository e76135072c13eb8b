import { parseUrl } from "./parse-url.ts";
import { parseQueryString } from "./query.ts";

/** The build's environment variables. They contain the hosts, which differ by deployment. */
const environmentVariables: Record<string, string | undefined> = import.meta.env;

const isPageOnHost = (host: string | undefined) => Boolean(host) && location.host.includes(String(host));

const getPageOrigin = (): string => location.origin;

/** Adds parameters to a URL, except those without a value. Returns an invalid URL unchanged. */
function addUrlParameters(urlText: string, parameters: Record<string, unknown> = {}): string {
  const url = parseUrl(urlText);
  if (!url) return urlText;
  for (const [name, value] of Object.entries(parameters)) {
    if (value !== null && value !== undefined && value !== "") url.searchParams.set(name, String(value));
  }
  return url.href;
}

export const UrlHelpers = {
  getPageOrigin,
  getImageBaseUrl: (inApp = false): string => `${inApp ? "" : `${getPageOrigin()}/kiv/`}assets/img`,
  addUrlParameters,
  parseQueryString,
  isDotNetHost: (): boolean => isPageOnHost(".net"),
  isMakerWebAppHost: (): boolean => isPageOnHost(environmentVariables.VITE_WEB_APP_HOST),
  isMakerBackOfficeHost: (): boolean => isPageOnHost(environmentVariables.VITE_BACK_OFFICE_HOST),
};
