import { UiAvatar, UiAvatarText, type UiIconName, UiOneTimeSessionBanner, UiText, useKiv } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { ActionList } from "../actions/action-list.tsx";
import { activityTitle, insuranceTitle, pictureAddress, resourceName, startText } from "../appointment-texts.ts";
import { areaAddress, insuranceId, siteName, typologyTitle } from "./texts.ts";

interface Line {
  text: string;
  icon?: UiIconName;
  weight?: "semiBold";
  e2eid?: string;
}

/** Who, what, when and where. */
export function HeaderBlock({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const isMobile = KIV.config.isMobile();
  return (
    <>
      {isMobile ? <PhoneHeader reservation={reservation} /> : <WideHeader reservation={reservation} />}
      <div className="qv-appointment__header-actions">
        <ActionList place="header" reservation={reservation} />
      </div>
      {KIV.isOneTimeUser() && !KIV.isFromKEZ111() && (
        <UiOneTimeSessionBanner onClick={() => void KIV.killOneTimeSession()} />
      )}
    </>
  );
}

function useHeaderTexts(reservation: ReservationFields) {
  const KIV = useKiv();
  return {
    picture: pictureAddress(KIV, reservation),
    start: startText(KIV, reservation),
    doctor: resourceName(KIV, reservation),
    typology: typologyTitle(KIV, reservation),
    activity: activityTitle(reservation),
    insurance: KIV.isFromKEZ111() ? "" : insuranceTitle(KIV, reservation),
    insuranceMark: `print-insuranceid-${insuranceId(KIV, reservation)}`,
    site: siteName(reservation),
    address: areaAddress(KIV, reservation),
  };
}

function PhoneHeader({ reservation }: { reservation: ReservationFields }) {
  const texts = useHeaderTexts(reservation);
  const lines: Line[] = [
    { text: texts.start, icon: "CalendarLight", weight: "semiBold" },
    { text: texts.activity, icon: "ClipboardLight", e2eid: "print-activity-title" },
    { text: texts.insurance, icon: "ShieldLight", e2eid: texts.insuranceMark },
    { text: texts.site, icon: "BuildingLight", e2eid: "print-area-title" },
  ];
  return (
    <div className="qv-appointment__header">
      <UiAvatarText
        imgSrc={texts.picture}
        title={texts.doctor || texts.site}
        text={texts.typology}
        e2eid="print-resource-name"
      />
      {lines.map(
        ({ text, icon, weight, e2eid }) =>
          text && (
            <UiText
              key={icon}
              size="medium"
              weight={weight}
              icon={icon && { name: icon, color: "primary" }}
              e2eid={e2eid}
            >
              {text}
            </UiText>
          ),
      )}
      {texts.site && texts.address && (
        <UiText size="medium" color="text_light" blankIcon>
          {texts.address}
        </UiText>
      )}
    </div>
  );
}

function WideHeader({ reservation }: { reservation: ReservationFields }) {
  const texts = useHeaderTexts(reservation);
  const service = [texts.typology, texts.activity].filter(Boolean).join(" - ");
  const lines: Line[] = [
    { text: texts.doctor, e2eid: "print-resource-name" },
    { text: service, e2eid: "print-activity-title" },
    { text: texts.insurance, e2eid: texts.insuranceMark },
    { text: texts.site, e2eid: "print-area-title" },
  ];
  return (
    <div className="qv-appointment__header qv-appointment__header--wide">
      <UiAvatar src={texts.picture} />
      <div>
        <UiText size="large" weight="semiBold">
          {texts.start}
        </UiText>
        {lines.map(
          ({ text, e2eid }) =>
            text && (
              <UiText key={e2eid} size="medium" color="text_light" e2eid={e2eid}>
                {text}
              </UiText>
            ),
        )}
      </div>
    </div>
  );
}
