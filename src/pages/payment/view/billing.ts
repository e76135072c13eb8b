import { loadGooglePlacesAPI } from "../../../core/config/maps-script.ts";
import type { Flag } from "../../../core/envelope.ts";
import { countryName } from "../../../core/formats/countries.ts";
import { postalCodeExample } from "../../../core/formats/postal-codes.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { SuggestedPlace } from "../../../core/page/dom.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserFields } from "../../../records/user-fields.ts";
import { empty } from "../../../utilities/emptiness.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** The payer's address is asked for. */
    kivShowAddressFieldsInPaymentSummary: Flag;
    kivValidateZipCode: Flag;
  }
}

const BRAZIL = "+55";

const isBrazilian = (KIV: Kiv) => KIV.config.getInstanceConfig("defaultPrefix") === BRAZIL;
const hasStreetNumber = (KIV: Kiv) => KIV.config.isSettingOn("showStreetNumberInAddress");

/** Without a list there would be nothing to choose from, and no way to pay. */
const isRegionTyped = (KIV: Kiv) =>
  KIV.config.isSettingOn("enablesAddressAutocomplete") || empty(KIV.config.get("instance")?.regions);

export const isBillingFormShown = (KIV: Kiv): boolean => KIV.config.isSettingOn("kivShowAddressFieldsInPaymentSummary");

export const addressFieldNames = (KIV: Kiv): (keyof UserFields & string)[] => [
  "address",
  ...(hasStreetNumber(KIV) ? (["street_number"] as const) : []),
  "cp",
  ...(isBrazilian(KIV) ? (["neighborhood", "city", "region"] as const) : (["city", "province"] as const)),
  "country",
];

interface BillingField {
  name: string;
  id: string;
  value: unknown;
  /** As the record has it, where people read something else. */
  stored?: string;
  label: string;
  placeholder: string;
  /** Kinds of address part that a suggested address writes here. */
  parts: string;
  limit?: number;
  autocomplete?: string;
  /** Chosen from a list on a page of its own. */
  isPicked?: boolean;
}

/** The fields of the form in their order, filled with what the platform knows of the patient. */
export function billingFields(KIV: Kiv, user: UserFields): BillingField[] {
  const { constants, config } = KIV;
  const suggests = config.isSettingOn("enablesAddressAutocomplete");
  const prefix = config.getInstanceConfig("defaultPrefix");
  const cpHint = config.isSettingOn("kivValidateZipCode")
    ? t("KIV Cp Country Placeholder: billing", [postalCodeExample(prefix)])
    : t("Cp");
  const known: Record<string, Omit<BillingField, "name" | "value" | "id">> = {
    address: {
      label: t("Address"),
      placeholder: t("Address Field Placeholder: billing"),
      parts: hasStreetNumber(KIV) ? "route" : "route street_number",
      limit: constants.LIMIT_ADDRESS,
    },
    street_number: { label: t("Street Number"), placeholder: t("Street Number"), parts: "street_number" },
    cp: { label: t("Cp"), placeholder: cpHint, parts: "postal_code", limit: constants.LIMIT_CP },
    neighborhood: { label: t("Neighborhood"), placeholder: t("Neighborhood"), parts: "neighborhood" },
    city: {
      label: t("City"),
      placeholder: t("City"),
      parts: isBrazilian(KIV) ? "administrative_area_level_2" : "locality",
      limit: constants.LIMIT_CITY,
    },
    province: {
      label: t("Province: billing"),
      placeholder: t("Province: billing"),
      parts: "administrative_area_level_2",
      limit: constants.LIMIT_PROVINCE,
    },
    region: {
      label: t("Region"),
      placeholder: t("Region"),
      parts: isRegionTyped(KIV) ? "administrative_area_level_1" : "",
      isPicked: !isRegionTyped(KIV),
    },
    country: { label: t("Country"), placeholder: t("Country"), parts: "country", limit: constants.LIMIT_COUNTRY },
  };
  return addressFieldNames(KIV).map((name) => ({
    ...(known[name] as (typeof known)[string]),
    name,
    id: name === "address" && suggests ? "google_autocomplete" : `billing_${name}`,
    value: name === "country" ? countryName(user.country ?? "") : (user[name] ?? ""),
    stored: name === "country" ? (user.country ?? "") : undefined,
  }));
}

interface AddressPart {
  long_name: string;
  types: string[];
}

/** What a suggested address writes into the fields, by their names; each field lists the kinds of part it takes. */
export function filledFromPlace(
  fields: readonly { name: string; parts: string }[],
  components: readonly AddressPart[] = [],
): Record<string, string> {
  const filled: Record<string, string> = Object.fromEntries(fields.map(({ name }) => [name, ""]));
  for (const { long_name, types } of components) {
    for (const { name, parts } of fields) {
      if (!parts.split(" ").includes(types[0] ?? "")) continue;
      const current = filled[name];
      filled[name] = current && !long_name.includes(current) ? `${long_name}, ${current}` : long_name;
    }
  }
  if (filled.neighborhood === "") {
    filled.neighborhood = components.find(({ types }) => types[0] === "sublocality_level_1")?.long_name ?? "";
  }
  return filled;
}

/** Suggests addresses while the patient types. Without the maps service the fields are filled by hand. */
export async function suggestAddresses(
  KIV: Kiv,
  onChosen: (failed: boolean, place?: SuggestedPlace, sourceId?: string) => void,
): Promise<void> {
  if (!KIV.config.isSettingOn("enablesAddressAutocomplete") || !isBillingFormShown(KIV)) return;
  try {
    await loadGooglePlacesAPI(KIV, KIV.config.get("lang"));
  } catch {
    return;
  }
  const sourceId = "google_autocomplete";
  if (!document.getElementById(sourceId)) return;
  KIV.DM.startGoogleAutocomplete(sourceId, (failed, place) => onChosen(failed, place, sourceId));
}
