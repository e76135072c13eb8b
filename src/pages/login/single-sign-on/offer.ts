/*
 * Works out which sign-ins besides the password the form can show, from the clinic's settings and
 * the query string. The SAML buttons are built first, because a single one of them leaves the SPID
 * list empty.
 */
import { type Flag, isOn } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { textOn } from "../../../kit/theme/contrast.ts";
import { t } from "../../../phrases/translator.ts";
import { accentColor } from "../../../utilities/accent-color.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";

interface SamlProvider {
  enabled?: Flag;
  button?: { visibility?: { kiv?: Flag }; color?: string; text?: string };
}

export interface ServiceProviders {
  saml2?: SamlProvider[];
  spid?: { enabled?: Flag | 2 | "2"; spidIdpAvailable?: string[]; spidIdpLogos?: Record<string, string | undefined> };
}

declare module "../../../core/navigation/guard.ts" {
  interface SingleSignOnSettings {
    serviceProvider?: ServiceProviders;
  }
}

const DARK_TEXT = "#1f2d33";

/**
 * Falls back to an empty object, so callers can destructure the result where a clinic has no
 * single sign-on settings.
 */
const providersOf = (KIV: Kiv): ServiceProviders => KIV.config.getInstanceConfig("singleSignOn")?.serviceProvider ?? {};

/** The providers of public digital identities that the clinic's settings name, with their logos. */
export function spidProviders(KIV: Kiv): { id: string; logo?: string }[] {
  const { enabled, spidIdpAvailable, spidIdpLogos } = providersOf(KIV).spid ?? {};
  if (!isOn(enabled)) return [];
  // Keeps the order of the settings. A provider without a logo stays in the list with an undefined
  // logo.
  return (spidIdpAvailable ?? []).map((id) => ({ id, logo: spidIdpLogos?.[id] }));
}

/** What the sign-in form offers besides the password. Its buttons go by their place among those shown. */
export function waysIn(KIV: Kiv) {
  const { saml2 = [], spid } = providersOf(KIV);
  const shown = KIV.querystring.sso === "saml2" ? saml2 : [];
  const samlButtons = shown
    .filter(({ enabled, button }) => isOn(enabled) && isOn(button?.visibility?.kiv))
    .map(({ button }) => {
      // Without a usable colour, ink takes the same falsy value and no text colour is computed.
      const color = accentColor(button?.color);
      return { text: t(button?.text ?? ""), color, ink: color && textOn(color, DARK_TEXT) };
    });
  const isSpidOn = wholeNumber(spid?.enabled) === 2 || !empty(KIV.querystring.forceValidationSpid);
  const loginWithSaml = samlButtons.length > 0;
  // With two SAML providers of which one is hidden, samlButtons has one entry, loginWithSaml is
  // true and spidProviders is empty, whatever the SPID settings say.
  return { loginWithSaml, samlButtons, spidProviders: loginWithSaml || !isSpidOn ? [] : spidProviders(KIV) };
}
