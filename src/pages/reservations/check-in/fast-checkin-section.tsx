/*
 * Builds the check-in part of the appointment page and the banner with the outcome.
 * getCheckinDisplay decides whether there is a payment notice, a button, a code or nothing. While
 * the check-in window is open, the button appears only after the location prompt has found that
 * the device can be located. The banner gets its content from the store, where CheckinButton puts
 * the result, and does not depend on the section being visible.
 */
import { useEffect, useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import {
  UiButton,
  UiCheckinCode,
  UiDivider,
  UiFastCheckinBanner,
  UiNotice,
  UiSpinner,
  useKiv,
} from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { t } from "../../../translations/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { getTextFromHtml } from "../../../utilities/text.ts";
import { closeCheckedInBanner, useReservationsDispatch, useReservationsState } from "../store.ts";
import { CheckinButton } from "./checkin-button.tsx";
import { getCheckinConfiguration, getCheckinDisplay, getCheckinTiming } from "./checkin-display.ts";
import { CheckinHint } from "./checkin-hint.tsx";
import { requestLocationAccess } from "./patient-location.ts";

/**
 * Both components pass these on to CheckinButton. returnCount serves only as an effect dependency:
 * a change repeats the location checks, and its size does not matter.
 */
interface CheckinProps {
  reservation: ReservationFields;
  /** How often the user has returned to the page. */
  returnCount: number;
}

export function FastCheckinSection({ reservation, returnCount }: CheckinProps) {
  const KIV = useKiv();
  const configurations = useReservationsState((state) => state.checkinConfigs);
  const { isCodeVisible, isButtonVisible, payBefore, code } = getCheckinDisplay(KIV, reservation, configurations);
  // Has to stay below the hooks, because React needs the same hooks to run on each render.
  if (!isCodeVisible && !isButtonVisible && !payBefore) return null;
  // Asks for the location only when the check-in is open, not days before.
  const isCheckinOpen =
    getCheckinTiming(KIV, reservation, getCheckinConfiguration(KIV, reservation, configurations)) === "open";
  // A required payment replaces both button and code. Outside the time window, CheckinButton is
  // used directly: it then shows why it is disabled and normally asks for no location.
  return (
    <section className="qv-appointment__options" data-e2eid="reservation-checkin">
      <UiDivider />
      <h2 className="qv-appointment__heading">{t("Fast Check-In")}</h2>
      {payBefore ? (
        <UiFastCheckinBanner />
      ) : (
        <>
          {isButtonVisible &&
            (isCheckinOpen ? (
              <CheckinButtonOrLocationPrompt reservation={reservation} returnCount={returnCount} />
            ) : (
              <CheckinButton reservation={reservation} returnCount={returnCount} />
            ))}
          {isButtonVisible && isCodeVisible && <UiDivider>{t("KIV Or")}</UiDivider>}
          {isCodeVisible && (
            <UiCheckinCode
              type={code.type}
              code={code.checkin_code_displayed}
              fontSize={code.checkin_code_displayed_size}
              imgUrl={code.checkincode_image_url}
              message={code.msg}
            />
          )}
        </>
      )}
    </section>
  );
}

/**
 * Asks for access to the device's location before showing the button, because patients can check in only at the clinic.
 */
function CheckinButtonOrLocationPrompt({ reservation, returnCount }: CheckinProps) {
  const KIV = useKiv();
  // Stays undefined until the first check has finished, which is different from a refusal.
  const [hasLocationAccess, setHasLocationAccess] = useState<boolean>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: checks again when the user returns, because the phone's settings may have changed
  useEffect(() => {
    // A check that fails unexpectedly does not block the patient here: CheckinButton appears and
    // measures the distance itself.
    requestLocationAccess(KIV).then(setHasLocationAccess, (error) => {
      KIV.log(error);
      setHasLocationAccess(true);
    });
  }, [KIV, returnCount]);
  // The spinner appears only before the first answer. When the user returns, the earlier answer
  // remains on screen during the new check.
  if (hasLocationAccess === undefined) return <UiSpinner />;
  return hasLocationAccess ? (
    <CheckinButton reservation={reservation} returnCount={returnCount} />
  ) : (
    <LocationSettingsPrompt KIV={KIV} />
  );
}

/**
 * After a visit to the settings, the changed returnCount makes the parent check again, so the
 * button can replace this prompt without a reload.
 */
function LocationSettingsPrompt({ KIV }: { KIV: Kiv }) {
  // The settings are opened through the app's bridge, so a patient in a browser is sent to the
  // desk instead.
  if (!isMobileApp()) return <CheckinHint>{t("KIV Go To Desk To Checkin")}</CheckinHint>;
  return (
    <>
      <CheckinHint>{t("KIV Click And Go To Settings")}</CheckinHint>
      <UiButton type="light" width="100%" onClick={() => KIV.bridge.permissions.openSettings()}>
        {t("KIV Switch To Settings")}
      </UiButton>
    </>
  );
}

/** Shows the result of a check-in. */
export function CheckedInBanner() {
  const dispatch = useReservationsDispatch();
  // Reading from the store keeps the message available even when the check-in has just made the
  // section disappear, as it does for a patient without further instructions.
  const { show, type, msg } = useReservationsState((state) => state.checkedInBanner);
  if (!show) return null;
  // The status role lets screen readers announce the result without moving the focus. The message
  // is translated first and then reduced to plain text, since it may contain markup.
  return (
    <div role="status">
      <UiNotice type={type ?? undefined} onClose={() => dispatch(closeCheckedInBanner())}>
        {getTextFromHtml(t(msg))}
      </UiNotice>
    </div>
  );
}
