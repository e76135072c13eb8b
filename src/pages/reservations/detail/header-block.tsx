/*
 * Renders the top of the appointment's page: start time, activity, doctor or specialty, location
 * and insurance. The texts come from the shared helpers, which return an empty text for what does
 * not apply, and such rows are left out. One-time users can also get a banner that ends their
 * session.
 */
import { UiAvatarText, type UiIconName, UiOneTimeSessionBanner, UiText, useKiv } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  activityTitle,
  formatAppointmentStart,
  getDoctorOrLocationPictureUrl,
  insuranceTitle,
  resourceName,
} from "../appointment-texts.ts";
import {
  formatStreetAddress,
  getLocationName,
  getVisibleInsuranceId,
  typologyTitle,
} from "./appointment-detail-texts.ts";

/** Shows the date and time first, because they matter most. */
export function HeaderBlock({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  return (
    <>
      <AppointmentFacts reservation={reservation} />
      {KIV.isOneTimeUser() && !KIV.isFromKEZ111() && (
        <UiOneTimeSessionBanner onClick={() => void KIV.killOneTimeSession()} />
      )}
    </>
  );
}

/**
 * Without a doctor, the specialty moves up into the title of the avatar row and the second text
 * stays empty, so it is not shown twice. Without both, the whole row is left out.
 */
function AppointmentFacts({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const locationName = getLocationName(reservation);
  const doctor = resourceName(KIV, reservation);
  const speciality = typologyTitle(KIV, reservation);
  // Stays empty when there is no location name, for example for a video appointment, because the
  // street is rendered only beneath that name.
  const streetAddress = locationName && formatStreetAddress(KIV, reservation);
  // The icon is also the React key and marks the row that gets the street address. Each row
  // therefore needs its own icon, and a different icon for the location must be changed in the
  // check below as well.
  const lines: { text: string; icon: UiIconName; e2eid: string }[] = [
    { text: locationName, icon: "BuildingLight", e2eid: "print-area-title" },
    {
      text: KIV.isFromKEZ111() ? "" : insuranceTitle(KIV, reservation),
      icon: "ShieldLight",
      e2eid: `print-insuranceid-${getVisibleInsuranceId(KIV, reservation)}`,
    },
  ];
  return (
    <div className="qv-appointment__header">
      <h2 className="qv-appointment__when">{formatAppointmentStart(KIV, reservation)}</h2>
      <UiText size="large" e2eid="print-activity-title">
        {activityTitle(reservation)}
      </UiText>
      {(doctor || speciality) && (
        <UiAvatarText
          imgSrc={getDoctorOrLocationPictureUrl(KIV, reservation)}
          title={doctor || speciality}
          text={doctor && speciality}
          e2eid="print-resource-name"
        />
      )}
      {lines.map(
        ({ text, icon, e2eid }) =>
          text && (
            <div key={icon}>
              <UiText size="medium" icon={{ name: icon, color: "primary" }} e2eid={e2eid}>
                {text}
              </UiText>
              {icon === "BuildingLight" && streetAddress && (
                <UiText size="medium" color="text_light" blankIcon>
                  {streetAddress}
                </UiText>
              )}
            </div>
          ),
      )}
    </div>
  );
}
