import type { Kiv } from "../../core/kiv.ts";
import type { Flag, Id } from "../../core/platform-data.ts";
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
  /** The doctor's curriculum as HTML. */
  cv_text?: string;
  /** Average rating in percent. */
  avg_review?: number | string;
  /** 1 if the rating and the reviews may be shown. */
  privacy_review?: Flag;
  isHidden?: Flag;
  is_machine?: Flag;
  favorite?: 0 | 1;
}

/** A doctor with whom the patient has had an appointment. */
export interface DoctorWithAppointments extends Doctor {
  typologyTitle?: string | null;
  adminEmail?: string | null;
  /** The patient's latest appointments with this doctor. The appointment that was booked last comes first. */
  reservations: ReservationFields[];
}

const getFavouriteDoctorIds = (KIV: Kiv): Id[] =>
  (KIV.isLoggedIn() && (KIV.getLoggedUserDataField("favorite_resources") as Id[] | null)) || [];

/** Returns the doctors who are favourites of the signed-in user, in the order in which the user has added them. */
export const getFavouriteDoctors = (KIV: Kiv, doctors: readonly Doctor[]): Doctor[] =>
  getFavouriteDoctorIds(KIV).flatMap((id) =>
    doctors
      .filter(({ machid }) => String(machid) === String(id))
      .map((doctor) => ({ ...doctor, favorite: 1 as const })),
  );

/**
 * Returns the doctors of the patient's past appointments. Leaves out hidden doctors, and doctors whose most recently
 * booked appointment is in the future.
 */
export function getDoctorsOfPastAppointments(
  reservations: readonly ReservationFields[],
  isPast: (reservation: ReservationFields) => boolean,
): DoctorWithAppointments[] {
  const reservationsByDoctor = new Map<string, ReservationFields[]>();
  for (const reservation of reservations) {
    const key = String(reservation.machid);
    reservationsByDoctor.set(key, [...(reservationsByDoctor.get(key) ?? []), reservation]);
  }
  return [...reservationsByDoctor.values()].flatMap((doctorReservations) => {
    const lastBooked = doctorReservations.reduce((latest, reservation) =>
      Number(reservation.created) > Number(latest.created) ? reservation : latest,
    );
    if (!isPast(lastBooked) || !empty(lastBooked.isHiddenResource)) return [];
    return {
      machid: lastBooked.machid,
      name: lastBooked.resourceName,
      typologyTitle: lastBooked.typologyTitle,
      face_img_link: lastBooked.resource_face_img_link,
      adminEmail: lastBooked.resources_adminEmail,
      reservations: doctorReservations,
    };
  });
}

export const getLocationTitle = ({ webTitle, areaTitle: title }: AreaFields): string => webTitle || title || "";
