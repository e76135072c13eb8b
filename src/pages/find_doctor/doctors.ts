import type { Flag, Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { AreaFields, ResourceFields } from "../../records/catalogue.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { empty } from "../../utilities/emptiness.ts";

export interface Doctor extends ResourceFields {
  name?: string | null;
  title?: string;
  email?: string;
  face_img_link?: string | null;
  area_face_img_link?: string;
  areas?: AreaFields[] | null;
  langs?: string[] | null;
  cv_link?: string;
  /** Markup. */
  cv_text?: string;
  /** Percentage. */
  avg_review?: number | string;
  /** 1: rating and reviews may be shown. */
  privacy_review?: Flag;
  isHidden?: Flag;
  is_machine?: Flag;
  favorite?: 0 | 1;
}

/** A doctor of the patient's past appointments. */
export interface RecentDoctor extends Doctor {
  typologyTitle?: string | null;
  adminEmail?: string | null;
  /** All of them, the one booked last first. */
  reservations: ReservationFields[];
}

const favouriteIds = (KIV: Kiv): Id[] =>
  (KIV.isLoggedIn() && (KIV.getLoggedUserDataField("favorite_resources") as Id[] | null)) || [];

/** The signed-in patient's favourites, in the order in which they were chosen. */
export const favouritesAmong = (KIV: Kiv, doctors: readonly Doctor[]): Doctor[] =>
  favouriteIds(KIV).flatMap((id) =>
    doctors
      .filter(({ machid }) => String(machid) === String(id))
      .map((doctor) => ({ ...doctor, favorite: 1 as const })),
  );

/** Whoever was booked last for a visit that is to come is not known yet, whatever came before. */
export function recentDoctors(
  reservations: readonly ReservationFields[],
  isSeen: (last: ReservationFields) => boolean,
): RecentDoctor[] {
  const byDoctor = new Map<string, ReservationFields[]>();
  for (const one of reservations) {
    const key = String(one.machid);
    byDoctor.set(key, [...(byDoctor.get(key) ?? []), one]);
  }
  return [...byDoctor.values()].flatMap((own) => {
    const last = own.reduce((latest, one) => (Number(one.created) > Number(latest.created) ? one : latest));
    if (!isSeen(last) || !empty(last.isHiddenResource)) return [];
    return {
      machid: last.machid,
      name: last.resourceName,
      typologyTitle: last.typologyTitle,
      face_img_link: last.resource_face_img_link,
      adminEmail: last.resources_adminEmail,
      reservations: own,
    };
  });
}

export const areaTitle = ({ webTitle, areaTitle: title }: AreaFields): string => webTitle || title || "";
