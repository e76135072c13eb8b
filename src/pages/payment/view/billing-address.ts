import { loadGooglePlacesAPI } from "../../../core/config/maps-script.ts";
import { getCountryName } from "../../../core/formats/countries.ts";
import { getPostalCodeExample } from "../../../core/formats/postal-codes.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { SuggestedPlace } from "../../../core/page/dom.ts";
import type { Flag } from "../../../core/platform-data.ts";
import type { UserFields } from "../../../records/user-fields.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** The payment page asks for the patient's billing address. */
    kivShowAddressFieldsInPaymentSummary: Flag;
    kivValidateZipCode: Flag;
  }
}

const BRAZIL_PHONE_PREFIX = "+55";

const isBrazilianClinic = (KIV: Kiv) => KIV.config.getInstanceConfig("defaultPrefix") === BRAZIL_PHONE_PREFIX;
const hasStreetNumberField = (KIV: Kiv) => KIV.config.isSettingOn("showStreetNumberInAddress");

/**
 * Returns true if the patient types the region instead of selecting it from a list. This is necessary if the clinic has
 * no list of regions, because the patient could not pay without a region. It also applies if the page suggests
 * addresses.
 */
const isRegionTextField = (KIV: Kiv) =>
  KIV.config.isSettingOn("enablesAddressAutocomplete") || empty(KIV.config.get("instance")?.regions);

export const isBillingFormShown = (KIV: Kiv): boolean => KIV.config.isSettingOn("kivShowAddressFieldsInPaymentSummary");

export const getBillingFieldNames = (KIV: Kiv): (keyof UserFields & string)[] => [
  "address",
  ...(hasStreetNumberField(KIV) ? (["street_number"] as const) : []),
  "cp",
  ...(isBrazilianClinic(KIV) ? (["neighborhood", "city", "region"] as const) : (["city", "province"] as const)),
  "country",
];

interface BillingFormField {
  name: string;
  id: string;
  value: unknown;
  /** The value in the patient's record, if the page shows another text for it. */
  stored?: string;
  label: string;
  placeholder: string;
  /** Types of address components that a suggested address writes into this field. */
  parts: string;
  limit?: number;
  autocomplete?: string;
  /** The value is selected from a list on a separate page. */
  isPicked?: boolean;
}

/** Returns the form's fields in their order, filled with the patient's data. */
export function createBillingFormFields(KIV: Kiv, user: UserFields): BillingFormField[] {
  const { constants, config } = KIV;
  const hasSuggestions = config.isSettingOn("enablesAddressAutocomplete");
  const prefix = config.getInstanceConfig("defaultPrefix");
  const postalCodePlaceholder = config.isSettingOn("kivValidateZipCode")
    ? t("KIV Cp Country Placeholder: billing", [getPostalCodeExample(prefix)])
    : t("Cp");
  const fieldSettings: Record<string, Omit<BillingFormField, "name" | "value" | "id">> = {
    address: {
      label: t("Address"),
      placeholder: t("Address Field Placeholder: billing"),
      parts: hasStreetNumberField(KIV) ? "route" : "route street_number",
      limit: constants.LIMIT_ADDRESS,
    },
    street_number: { label: t("Street Number"), placeholder: t("Street Number"), parts: "street_number" },
    cp: { label: t("Cp"), placeholder: postalCodePlaceholder, parts: "postal_code", limit: constants.LIMIT_CP },
    neighborhood: { label: t("Neighborhood"), placeholder: t("Neighborhood"), parts: "neighborhood" },
    city: {
      label: t("City"),
      placeholder: t("City"),
      parts: isBrazilianClinic(KIV) ? "administrative_area_level_2" : "locality",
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
      parts: isRegionTextField(KIV) ? "administrative_area_level_1" : "",
      isPicked: !isRegionTextField(KIV),
    },
    country: { label: t("Country"), placeholder: t("Country"), parts: "country", limit: constants.LIMIT_COUNTRY },
  };
  return getBillingFieldNames(KIV).map((name) => ({
    ...(fieldSettings[name] as (typeof fieldSettings)[string]),
    name,
    id: name === "address" && hasSuggestions ? "google_autocomplete" : `billing_${name}`,
    value: name === "country" ? getCountryName(user.country ?? "") : (user[name] ?? ""),
    stored: name === "country" ? (user.country ?? "") : undefined,
  }));
}

interface AddressComponent {
  long_name: string;
  types: string[];
}

/** Returns the values that a suggested address writes into the form, by field name. */
export function convertSuggestedAddress(
  fields: readonly { name: string; parts: string }[],
  components: readonly AddressComponent[] = [],
): Record<string, string> {
  const values: Record<string, string> = Object.fromEntries(fields.map(({ name }) => [name, ""]));
  for (const { long_name, types } of components) {
    for (const { name, parts } of fields) {
      if (!parts.split(" ").includes(types[0] ?? "")) continue;
      const current = values[name];
      values[name] = current && !long_name.includes(current) ? `${long_name}, ${current}` : long_name;
    }
  }
  if (values.neighborhood === "") {
    values.neighborhood = components.find(({ types }) => types[0] === "sublocality_level_1")?.long_name ?? "";
  }
  return values;
}

/**
 * Suggests addresses while the patient types. If the maps service cannot be loaded, the patient fills in the fields
 * without suggestions.
 */
export async function enableAddressSuggestions(
  KIV: Kiv,
  onSelect: (failed: boolean, place?: SuggestedPlace, inputId?: string) => void,
): Promise<void> {
  if (!KIV.config.isSettingOn("enablesAddressAutocomplete") || !isBillingFormShown(KIV)) return;
  try {
    await loadGooglePlacesAPI(KIV, KIV.config.get("lang"));
  } catch {
    return;
  }
  const inputId = "google_autocomplete";
  if (!document.getElementById(inputId)) return;
  KIV.DM.startGoogleAutocomplete(inputId, (failed, place) => onSelect(failed, place, inputId));
}
