/*
 * Turns the clinic's single sign-on settings and the page's query string into the external
 * sign-ins that the form can show. Both exported functions read the settings afresh on each call
 * and keep no state. SAML takes precedence: the SPID list is filled only when no SAML button is
 * left after filtering.
 */
import spidIcon from "spid-smart-button/dist/img/spid-ico-circle-bb.svg?no-inline";
import type { Kiv } from "../../../core/kiv.ts";
import { type Flag, isFlagOn } from "../../../core/platform-data.ts";
import { getTextColor } from "../../../kit/theme/contrast.ts";
import { t } from "../../../translations/translator.ts";
import { parseAccentColor } from "../../../utilities/accent-color.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";

interface SamlProvider {
  enabled?: Flag;
  button?: { visibility?: { kiv?: Flag }; color?: string; text?: string };
}

export interface ServiceProviderSettings {
  saml2?: SamlProvider[];
  spid?: { enabled?: Flag | 2 | "2"; spidIdpAvailable?: string[]; spidIdpLogos?: Record<string, string | undefined> };
}

/**
 * Merges the field into the interface that the guard module declares, so the settings read below
 * are typed without that module importing this one.
 */
declare module "../../../core/navigation/guard.ts" {
  interface SingleSignOnSettings {
    serviceProvider?: ServiceProviderSettings;
  }
}

const DARK_TEXT_COLOR = "#1f2d33";

const getServiceProviderSettings = (KIV: Kiv): ServiceProviderSettings =>
  KIV.config.getInstanceConfig("singleSignOn")?.serviceProvider ?? {};

/** Returns the public identity providers from the clinic's settings, with their logos. */
export function getSpidProviders(KIV: Kiv): { id: string; logo?: string }[] {
  const { enabled, spidIdpAvailable, spidIdpLogos } = getServiceProviderSettings(KIV).spid ?? {};
  if (!isFlagOn(enabled)) return [];
  return (spidIdpAvailable ?? []).map((id) => ({ id, logo: spidIdpLogos?.[id] }));
}

/**
 * Returns the external sign-ins that the form offers. SAML buttons are identified by their index among the visible
 * ones.
 */
export function getExternalSignIns(KIV: Kiv) {
  const { saml2 = [], spid } = getServiceProviderSettings(KIV);
  // Without sso=saml2 in the query string the list is empty, so configured SAML providers stay
  // hidden and SPID can be offered instead.
  const samlProviders = KIV.querystring.sso === "saml2" ? saml2 : [];
  const samlButtons = samlProviders
    .filter(({ enabled, button }) => isFlagOn(enabled) && isFlagOn(button?.visibility?.kiv))
    .map(({ button }) => {
      const color = parseAccentColor(button?.color);
      return { text: t(button?.text ?? ""), color, ink: color && getTextColor(color, DARK_TEXT_COLOR) };
    });
  // A setting of 2, as number or string, offers SPID here, while 1 does not. A non-empty
  // forceValidationSpid also passes this test, but getSpidProviders still checks the flag itself.
  const isSpidOn = toInteger(spid?.enabled) === 2 || !empty(KIV.querystring.forceValidationSpid);
  const loginWithSaml = samlButtons.length > 0;
  const spidProviders = loginWithSaml || !isSpidOn ? [] : getSpidProviders(KIV);
  return { loginWithSaml, samlButtons, spidProviders, spidIcon };
}
