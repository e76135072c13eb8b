import { formatClockTime, formatWeekdayDayMonth } from "../../../core/formats/human-dates.ts";
import { UiButton, UiDateLine, UiFlexBox, UiIcon, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import {
  isOnSiteReservation,
  isReservationCancelled,
  isReservationNoShow,
} from "../../../records/reservation-status.ts";
import { mayCallPatients, useVoiceCall } from "../../../staff/voice-call.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { serviceName } from "../../../utilities/service-name.ts";
import { useReservation } from "./context.ts";
import { isOwnVisit, patientName } from "./patient.ts";

/** How to reach the patient, where the clinic shows it. */
export function ContactRows() {
  const KIV = useKiv();
  const reservation = useReservation();
  const { email } = reservation;
  const showsContacts = KIV.config.isSettingOn("patientContactDataVisibility");
  const subject = encodeURIComponent(serviceName(reservation));
  return (
    <>
      <PhoneRow showsNumber={showsContacts} />
      {showsContacts && email && !empty(email) && (
        <div className="qv-agenda-visit__contact">
          <UiIcon name="EnvelopeLight" color="manatee" size="medium" />
          <div>
            <a href={`mailto:${encodeURIComponent(email).replace("%40", "@")}?subject=${subject}`}>{email}</a>
          </div>
        </div>
      )}
    </>
  );
}

function PhoneRow({ showsNumber }: { showsNumber: boolean }) {
  const KIV = useKiv();
  const reservation = useReservation();
  const { call, isBusy } = useVoiceCall();
  const { resid, phone, memberid, portal_memberid } = reservation;
  const isPortal = KIV.config.isPortalInstance();
  const target = isPortal ? portal_memberid : memberid;
  const mayCall = mayCallPatients(KIV);
  if (empty(phone) || !target || empty(target) || !(showsNumber || mayCall) || isMobileApp()) return null;
  return (
    <>
      <div className="qv-agenda-visit__contact">
        <UiIcon name="PhoneFlipSolid" color="manatee" size="medium" />
        <div>
          {showsNumber && <span>{phone}</span>}
          {mayCall && (
            <UiButton
              type="text"
              link
              size="small"
              disabled={isBusy}
              onClick={() => call({ memberid: target, name: patientName(reservation), resid: resid ?? "" })}
            >
              {t("KIV Voip Widget Call Now")}
            </UiButton>
          )}
        </div>
      </div>
      {mayCall && !isPortal && !KIV.config.isMobile() && (
        <UiText size="standard" color="text_light">
          {t("KIV Voip Widget Call Description")}
        </UiText>
      )}
    </>
  );
}

export function DetailsList() {
  const KIV = useKiv();
  const reservation = useReservation();
  const { resourceName, start_date, startTime } = reservation;
  const { insuranceTitle, areaTitle, address, city } = reservation;
  const showsInsurance = KIV.config.isSearchWidgetEnabled("insurances") && !empty(insuranceTitle);
  return (
    <UiFlexBox gap="small">
      <UiText size="medium" icon={{ name: "ClipboardLight", color: "manatee" }}>
        {serviceName(reservation)}
      </UiText>
      <UiDateLine isCancelled={isReservationCancelled(reservation)} isNoShow={isReservationNoShow(reservation)}>
        {`${formatWeekdayDayMonth(KIV, start_date ?? "")}, ${formatClockTime(KIV, startTime)}`}
      </UiDateLine>
      {!isOwnVisit(KIV, reservation) && (
        <UiText size="medium" icon={{ name: "UserDoctorLight", color: "manatee" }}>
          {resourceName}
        </UiText>
      )}
      {showsInsurance && (
        <UiText size="medium" icon={{ name: "ShieldLight", color: "manatee" }}>
          {insuranceTitle}
        </UiText>
      )}
      {isOnSiteReservation(reservation) && (
        <div>
          <UiText size="medium" icon={{ name: "BuildingLight", color: "manatee" }}>
            {areaTitle}
          </UiText>
          {!empty(address) && (
            <UiText size="medium" color="text_light" blankIcon>
              {[address, city].filter((part) => !empty(part)).join(", ")}
            </UiText>
          )}
        </div>
      )}
    </UiFlexBox>
  );
}
