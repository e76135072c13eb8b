import type { Clinic } from "../kernel/clinic.ts";
import { flag } from "../kernel/fields.ts";
import { catalogue } from "./catalogue.ts";

/**
 * One of the two clinics that share the portal (setting `isPortal: 1`). Each has its own ids for services, groups and
 * insurances, and the same id means something else in the other clinic or in the portal.
 */
interface PortalClinic {
  /** The clinic's database name. */
  name: string;
  /**
   * Number of places by which the clinic's ids are shifted in the portal's list of entries: with 1, the clinic uses the
   * id of the next entry.
   */
  idOffset: number;
  /** Prefix of the clinic's internal titles, which only staff should see. */
  titlePrefix: string;
  hasExternalPrivacyPolicy: boolean;
}

const verona: PortalClinic = { name: "clinic_verona", idOffset: 1, titlePrefix: "VR", hasExternalPrivacyPolicy: false };
const padova: PortalClinic = { name: "clinic_padova", idOffset: 2, titlePrefix: "PD", hasExternalPrivacyPolicy: true };

export const isPortal = ({ settings }: Clinic): boolean => flag(settings.isPortal);

export const getClinicNames = (clinic: Clinic): string[] =>
  isPortal(clinic) ? [verona.name, padova.name] : [clinic.dbName];

/** Returns the check-in settings in which a clinic differs from the portal. */
export const getCheckInOverrides = (name: string) => {
  const message = "Show this number at the reception in Padova when you arrive.";
  return name === padova.name ? { checkinMsgDesktop: message, checkinMsgMobile: message } : {};
};

const getPortalClinic = (clinic: Clinic, areaid: string): PortalClinic =>
  catalogue(clinic).areas.find((area) => area.areaid === areaid)?.province === "Padova" ? padova : verona;

/** Returns the database name of the clinic that a location belongs to. */
export const getClinicName = (clinic: Clinic, areaid: string): string =>
  isPortal(clinic) ? getPortalClinic(clinic, areaid).name : clinic.dbName;

export interface IdAndTitle {
  id: string;
  title: string;
}

type CatalogueKind = "activities" | "typologies" | "insurances";

/** Returns true for Padova's laboratory services, because the portal has no entries for them. */
export const isUnknownToPortal = (clinic: Clinic, areaid: string, kind: CatalogueKind, id: string): boolean =>
  isPortal(clinic) && kind !== "insurances" && id.startsWith("8") && getPortalClinic(clinic, areaid) === padova;

const catalogueEntries: Record<CatalogueKind, (clinic: Clinic) => IdAndTitle[]> = {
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

/** Returns the id and title that the location's clinic uses for an entry of the portal's catalogue. */
export const getClinicEntry = (clinic: Clinic, areaid: string, kind: CatalogueKind, id: string): IdAndTitle => {
  const entries = catalogueEntries[kind](clinic);
  const portalEntry = entries.find((entry) => entry.id === id);
  if (!portalEntry || isUnknownToPortal(clinic, areaid, kind, id)) return portalEntry ?? { id, title: "" };
  if (!isPortal(clinic)) return portalEntry;
  const { idOffset, titlePrefix } = getPortalClinic(clinic, areaid);
  const knownEntries = entries.filter((entry) => !isUnknownToPortal(clinic, areaid, kind, entry.id));
  return {
    id: knownEntries[(knownEntries.indexOf(portalEntry) + idOffset) % knownEntries.length]?.id ?? id,
    title: createInternalTitle(titlePrefix, portalEntry.title),
  };
};

/** Returns the portal's id for an id of the location's clinic. */
export const getPortalId = (clinic: Clinic, areaid: string, kind: CatalogueKind, id: string): string =>
  catalogueEntries[kind](clinic).find((entry) => getClinicEntry(clinic, areaid, kind, entry.id).id === id)?.id ?? id;

export const getPrivacyFields = (clinic: Clinic, areaid: string) => {
  const { name, hasExternalPrivacyPolicy } = getPortalClinic(clinic, areaid);
  return {
    privacy_url: `http://${clinic.host}/guest.php?service=Privacy&dbName=${name}`,
    generalPrivacyCommunicationType: hasExternalPrivacyPolicy ? 2 : 0,
  };
};
