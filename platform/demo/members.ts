import type { Clinic } from "../kernel/clinic.ts";
import { flag } from "../kernel/fields.ts";
import { catalogue } from "./catalogue.ts";

/**
 * With `isPortal: 1` this is a portal of two clinics, which own its places. Each of them numbers services, their kinds and
 * insurances in its own way: one's number is another one's, or the portal's, for something else.
 */
interface Member {
  /** Its database. */
  name: string;
  /** How far its numbers are from the portal's. */
  shift: number;
  /** What the titles that only its staff should read begin with. */
  mark: string;
  privacyIsElsewhere: boolean;
}

const verona: Member = { name: "clinic_verona", shift: 1, mark: "VR", privacyIsElsewhere: false };
const padova: Member = { name: "clinic_padova", shift: 2, mark: "PD", privacyIsElsewhere: true };

export const isPortal = ({ settings }: Clinic): boolean => flag(settings.isPortal);

export const clinicNames = (clinic: Clinic): string[] =>
  isPortal(clinic) ? [verona.name, padova.name] : [clinic.dbName];

/** What a clinic arranges differently from the portal. */
export const ownCheckIn = (name: string) => {
  const message = "Show this number at the reception in Padova when you arrive.";
  return name === padova.name ? { checkinMsgDesktop: message, checkinMsgMobile: message } : {};
};

const memberAt = (clinic: Clinic, areaid: string): Member =>
  catalogue(clinic).areas.find((one) => one.areaid === areaid)?.province === "Padova" ? padova : verona;

/** The database name of the clinic that a place belongs to. */
export const clinicAt = (clinic: Clinic, areaid: string): string =>
  isPortal(clinic) ? memberAt(clinic, areaid).name : clinic.dbName;

export interface Named {
  id: string;
  title: string;
}

type Kind = "activities" | "typologies" | "insurances";

/** Padova's laboratory is new to the portal, which has no names of its own for it yet. */
export const isUnnamed = (clinic: Clinic, areaid: string, kind: Kind, id: string): boolean =>
  isPortal(clinic) && kind !== "insurances" && id.startsWith("8") && memberAt(clinic, areaid) === padova;

const listed: Record<Kind, (clinic: Clinic) => Named[]> = {
  activities: (clinic) => catalogue(clinic).activities.map((one) => ({ id: one.activityid, title: one.activityTitle })),
  typologies: (clinic) => catalogue(clinic).typologies.map((one) => ({ id: one.typologyid, title: one.typologyTitle })),
  insurances: (clinic) =>
    catalogue(clinic).insurances.map((one) => ({ id: one.insuranceid, title: one.insurance_title })),
};

/** "VR CAR.VIS" for a cardiology visit. */
const internalTitle = (mark: string, title: string): string =>
  `${mark} ${title
    .toUpperCase()
    .split(/\W+/)
    .filter(Boolean)
    .map((word) => word.slice(0, 3))
    .join(".")}`;

/** What the clinic at a place calls one of the portal's services, kinds or insurances. */
export const ownName = (clinic: Clinic, areaid: string, kind: Kind, id: string): Named => {
  const all = listed[kind](clinic);
  const known = all.find((one) => one.id === id);
  if (!known || isUnnamed(clinic, areaid, kind, id)) return known ?? { id, title: "" };
  if (!isPortal(clinic)) return known;
  const { shift, mark } = memberAt(clinic, areaid);
  const numbered = all.filter((one) => !isUnnamed(clinic, areaid, kind, one.id));
  return {
    id: numbered[(numbered.indexOf(known) + shift) % numbered.length]?.id ?? id,
    title: internalTitle(mark, known.title),
  };
};

/** The portal's number for what the clinic at a place has numbered `id`. */
export const portalNumber = (clinic: Clinic, areaid: string, kind: Kind, id: string): string =>
  listed[kind](clinic).find((one) => ownName(clinic, areaid, kind, one.id).id === id)?.id ?? id;

export const privacyOf = (clinic: Clinic, areaid: string) => {
  const { name, privacyIsElsewhere } = memberAt(clinic, areaid);
  return {
    privacy_url: `http://${clinic.host}/guest.php?service=Privacy&dbName=${name}`,
    generalPrivacyCommunicationType: privacyIsElsewhere ? 2 : 0,
  };
};
