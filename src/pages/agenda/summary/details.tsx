/*
 * Renders the rows for contacting the patient and the list of facts about the appointment. Each
 * component reads the reservation through the context hook, so none is passed down as a prop.
 * Clinic settings and the state of the reservation decide which rows appear. The permission to
 * show contacts is read once and handed to the phone row, which combines it with the separate
 * permission to call.
 */
import { formatClockTime, formatWeekdayDayMonth } from "../../../core/formats/human-dates.ts";
import { UiButton, UiDateLine, UiFlexBox, UiIcon, UiText, useKiv } from "../../../kit/index.ts";
import {
  isOnSiteReservation,
  isReservationCancelled,
  isReservationNoShow,
} from "../../../records/reservation-status.ts";
import { canCallPatients, useVoipCall } from "../../../staff/voip-call.ts";
import { t } from "../../../translations/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { getServiceName } from "../../../utilities/service-name.ts";
import { isOwnAppointment, patientName } from "./appointment-patient.ts";
import { useReservation } from "./context.ts";

/**
 * Shows the patient's phone number and email address if the clinic allows it. Doctors who can call patients from the
 * app see a call button even if the number is hidden. The phone app shows no phone number.
 */
export function PatientContactRows() {
  const KIV = useKiv();
  const reservation = useReservation();
  const { email } = reservation;
  const areContactsVisible = KIV.config.isSettingOn("patientContactDataVisibility");
  // Encoded because the service name goes into the query of the mailto link. A name such as "Check
  // & Clean" becomes "Check%20%26%20Clean"; unencoded, the & would end the subject after "Check".
  const subject = encodeURIComponent(getServiceName(reservation));
  return (
    <>
      <PhoneRow isNumberVisible={areContactsVisible} />
      {areContactsVisible && email && !empty(email) && (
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

function PhoneRow({ isNumberVisible }: { isNumberVisible: boolean }) {
  const KIV = useKiv();
  const reservation = useReservation();
  // Must stay above the early return below, because React needs the same hooks in the same order
  // on each render.
  const { call, isBusy } = useVoipCall();
  const { resid, phone, memberid, portal_memberid } = reservation;
  const isPortal = KIV.config.isPortalInstance();
  // Portal instances identify the patient by another id. If the id for the current kind of
  // instance is missing, the row disappears even if the other id is set.
  const calledMemberId = isPortal ? portal_memberid : memberid;
  const canCall = canCallPatients(KIV);
  // A hidden number still has to exist, because the call button depends on it too. Without the
  // permission to call, a hidden number leaves nothing to show. The plain check of the id also
  // narrows its type for the call below.
  if (empty(phone) || !calledMemberId || empty(calledMemberId) || !(isNumberVisible || canCall) || isMobileApp())
    return null;
  return (
    <>
      <div className="qv-agenda-visit__contact">
        <UiIcon name="PhoneFlipSolid" color="manatee" size="medium" />
        <div>
          {isNumberVisible && <span>{phone}</span>}
          {canCall && (
            <UiButton
              type="text"
              link
              size="small"
              disabled={isBusy}
              onClick={() => call({ memberid: calledMemberId, name: patientName(reservation), resid: resid ?? "" })}
            >
              {t("KIV Voip Widget Call Now")}
            </UiButton>
          )}
        </div>
      </div>
      {canCall && !isPortal && !KIV.config.isMobile() && (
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
  const isInsuranceVisible = KIV.config.isSearchWidgetEnabled("insurances") && !empty(insuranceTitle);
  // The address line depends on the street address: "Main Road 5" and "Lyon" give "Main Road 5,
  // Lyon", an empty city gives "Main Road 5" without a trailing comma, and a city alone shows
  // nothing.
  return (
    <UiFlexBox gap="small">
      <UiText size="medium" icon={{ name: "ClipboardLight", color: "manatee" }}>
        {getServiceName(reservation)}
      </UiText>
      <UiDateLine isCancelled={isReservationCancelled(reservation)} isNoShow={isReservationNoShow(reservation)}>
        {`${formatWeekdayDayMonth(KIV, start_date ?? "")}, ${formatClockTime(KIV, startTime)}`}
      </UiDateLine>
      {!isOwnAppointment(KIV, reservation) && (
        <UiText size="medium" icon={{ name: "UserDoctorLight", color: "manatee" }}>
          {resourceName}
        </UiText>
      )}
      {isInsuranceVisible && (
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
