import type { Clinic } from "../kernel/clinic.ts";
import { isFlagOn } from "../kernel/fields.ts";
import { catalogue } from "./catalogue.ts";

/**
 * One of the two clinics that share the portal (setting `isPortal: 1`). Each clinic has its own ids for services,
 * service groups and insurances. The same id means something else in the other clinic and in the portal.
 */
interface PortalClinic {
  /** The clinic's database name. */
  name: string;
  /**
   * Makes the clinic's ids differ from the portal's. With 1, the clinic's id for a service is the portal's id for the
   * next service in the list.
   */
  idOffset: number;
  /** Prefix of the clinic's internal titles, which only staff should see. */
  titlePrefix: string;
  hasExternalPrivacyPolicy: boolean;
}

const veronaClinic: PortalClinic = {
  name: "clinic_verona",
  idOffset: 1,
  titlePrefix: "VR",
  hasExternalPrivacyPolicy: false,
};
const padovaClinic: PortalClinic = {
  name: "clinic_padova",
  idOffset: 2,
  titlePrefix: "PD",
  hasExternalPrivacyPolicy: true,
};

export const isPortal = ({ settings }: Clinic): boolean => isFlagOn(settings.isPortal);

export const getClinicDbNames = (clinic: Clinic): string[] =>
  isPortal(clinic) ? [veronaClinic.name, padovaClinic.name] : [clinic.dbName];

/** Returns the check-in settings in which a clinic differs from the portal. */
export const getCheckInOverrides = (clinicDbName: string) => {
  const message = "Show this number at the reception in Padova when you arrive.";
  return clinicDbName === padovaClinic.name ? { checkinMsgDesktop: message, checkinMsgMobile: message } : {};
};

const getPortalClinicOfLocation = (clinic: Clinic, areaid: string): PortalClinic =>
  catalogue(clinic).areas.find((area) => area.areaid === areaid)?.province === "Padova" ? padovaClinic : veronaClinic;

/**
 * Returns the database name of the clinic that a location belongs to. Outside a portal, all locations belong to the
 * same clinic.
 */
export const getDbNameOfLocation = (clinic: Clinic, areaid: string): string =>
  isPortal(clinic) ? getPortalClinicOfLocation(clinic, areaid).name : clinic.dbName;

export interface IdAndTitle {
  id: string;
  title: string;
}

type CatalogueKind = "activities" | "typologies" | "insurances";

/**
 * Returns true for Padova's laboratory services and their service group, because the portal has no entries for them.
 */
export const isUnknownToPortal = (clinic: Clinic, areaid: string, kind: CatalogueKind, id: string): boolean =>
  isPortal(clinic) &&
  kind !== "insurances" &&
  id.startsWith("8") &&
  getPortalClinicOfLocation(clinic, areaid) === padovaClinic;

const catalogueEntryGetters: Record<CatalogueKind, (clinic: Clinic) => IdAndTitle[]> = {
  activities: (clinic) =>
    catalogue(clinic).activities.map((activity) => ({ id: activity.activityid, title: activity.activityTitle })),
  typologies: (clinic) =>
    catalogue(clinic).typologies.map((typology) => ({ id: typology.typologyid, title: typology.typologyTitle })),
  insurances: (clinic) =>
    catalogue(clinic).insurances.map((insurance) => ({ id: insurance.insuranceid, title: insurance.insurance_title })),
};

/** Creates an internal title, such as "VR CAR.VIS" for a cardiology visit. */
const createInternalTitle = (prefix: string, title: string): string =>
  `${prefix} ${title
    .toUpperCase()
    .split(/\W+/)
    .filter(Boolean)
    .map((word) => word.slice(0, 3))
    .join(".")}`;

/**
 * Returns the id and title that the location's clinic uses for an entry of the portal's catalogue. Returns the entry's
 * own id and title outside a portal, or if the portal does not know the entry.
 */
export const getClinicCatalogueEntry = (
  clinic: Clinic,
  areaid: string,
  kind: CatalogueKind,
  id: string,
): IdAndTitle => {
  const entries = catalogueEntryGetters[kind](clinic);
  const portalEntry = entries.find((entry) => entry.id === id);
  if (!portalEntry || isUnknownToPortal(clinic, areaid, kind, id)) return portalEntry ?? { id, title: "" };
  if (!isPortal(clinic)) return portalEntry;
  const { idOffset, titlePrefix } = getPortalClinicOfLocation(clinic, areaid);
  const knownEntries = entries.filter((entry) => !isUnknownToPortal(clinic, areaid, kind, entry.id));
  return {
    id: knownEntries[(knownEntries.indexOf(portalEntry) + idOffset) % knownEntries.length]?.id ?? id,
    title: createInternalTitle(titlePrefix, portalEntry.title),
  };
};

/**
 * Returns the portal's id for a service, service group or insurance. `id` is the id that the location's clinic uses.
 * Returns `id` itself if the portal has no such entry.
 */
export const getPortalCatalogueEntryId = (clinic: Clinic, areaid: string, kind: CatalogueKind, id: string): string =>
  catalogueEntryGetters[kind](clinic).find((entry) => getClinicCatalogueEntry(clinic, areaid, kind, entry.id).id === id)
    ?.id ?? id;

export const getPrivacyPolicyFields = (clinic: Clinic, areaid: string) => {
  const { name, hasExternalPrivacyPolicy } = getPortalClinicOfLocation(clinic, areaid);
  return {
    privacy_url: `http://${clinic.host}/guest.php?service=Privacy&dbName=${name}`,
    generalPrivacyCommunicationType: hasExternalPrivacyPolicy ? 2 : 0,
  };
};
