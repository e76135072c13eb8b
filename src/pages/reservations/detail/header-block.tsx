import { UiAvatarText, type UiIconName, UiOneTimeSessionBanner, UiText, useKiv } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { activityTitle, insuranceTitle, pictureAddress, resourceName, startText } from "../appointment-texts.ts";
import { insuranceId, siteName, streetAddress, typologyTitle } from "./texts.ts";

/** When first: it is what the person has to remember. */
export function HeaderBlock({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  return (
    <>
      <Facts reservation={reservation} />
      {KIV.isOneTimeUser() && !KIV.isFromKEZ111() && (
        <UiOneTimeSessionBanner onClick={() => void KIV.killOneTimeSession()} />
      )}
    </>
  );
}

function Facts({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const site = siteName(reservation);
  const doctor = resourceName(KIV, reservation);
  const speciality = typologyTitle(KIV, reservation);
  const address = site && streetAddress(KIV, reservation);
  const lines: { text: string; icon: UiIconName; e2eid: string }[] = [
    { text: site, icon: "BuildingLight", e2eid: "print-area-title" },
    {
      text: KIV.isFromKEZ111() ? "" : insuranceTitle(KIV, reservation),
      icon: "ShieldLight",
      e2eid: `print-insuranceid-${insuranceId(KIV, reservation)}`,
    },
  ];
  return (
    <div className="qv-appointment__header">
      <h2 className="qv-appointment__when">{startText(KIV, reservation)}</h2>
      <UiText size="large" e2eid="print-activity-title">
        {activityTitle(reservation)}
      </UiText>
      {(doctor || speciality) && (
        <UiAvatarText
          imgSrc={pictureAddress(KIV, reservation)}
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
              {icon === "BuildingLight" && address && (
                <UiText size="medium" color="text_light" blankIcon>
                  {address}
                </UiText>
              )}
            </div>
          ),
      )}
    </div>
  );
}
