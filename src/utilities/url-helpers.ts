import { parseQueryString } from "./query.ts";
import { parseAddress } from "./web-address.ts";

/** Given to the build as environment variables, since they differ by deployment. */
const settings: Record<string, string | undefined> = import.meta.env;

const pageIsOn = (host: string | undefined) => Boolean(host) && location.host.includes(String(host));

const getPageOrigin = (): string => location.origin;

/** Sets the parameters that have a value. An address that cannot be read is given back as it came. */
function addUrlParameters(address: string, parameters: Record<string, unknown> = {}): string {
  const url = parseAddress(address);
  if (!url) return address;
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
  isDotNetHost: (): boolean => pageIsOn(".net"),
  isMakerWebAppHost: (): boolean => pageIsOn(settings.VITE_WEB_APP_HOST),
  isMakerBackOfficeHost: (): boolean => pageIsOn(settings.VITE_BACK_OFFICE_HOST),
};
