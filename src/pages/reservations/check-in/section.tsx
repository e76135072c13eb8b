/*
 * Shows the ways to check in on the appointment page and, separately, what came of the attempt.
 * The display rules choose between the payment banner, the button and the code. If the window is
 * open, SelfCheckin first settles whether the device can be located and then shows either the
 * button or a way out. CheckedInBanner shares no props with the section; it follows the store and
 * clears its entry there when closed.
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
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { textOfMarkup } from "../../../utilities/text.ts";
import { closeCheckedInBanner, useReservations, useReservationsDispatch } from "../store.ts";
import { CheckinButton } from "./button.tsx";
import { checkinConfiguration, checkinMoment, getCheckinDisplay } from "./display.ts";
import { Hint } from "./hint.tsx";
import { mayLocate } from "./location.ts";

/**
 * returns is a trigger rather than a quantity: when it changes, SelfCheckin asks about the
 * location again.
 */
interface CheckinProps {
  reservation: ReservationFields;
  /** How often the person has come back to the page. */
  returns: number;
}

export function FastCheckinSection({ reservation, returns }: CheckinProps) {
  const KIV = useKiv();
  const configurations = useReservations((state) => state.checkinConfigs);
  const { showsCode, showsButton, payBefore, code } = getCheckinDisplay(KIV, reservation, configurations);
  // The hooks above must run before this exit, or their number would differ between renders.
  if (!showsCode && !showsButton && !payBefore) return null;
  // Days ahead nobody needs to be asked where they are.
  const isNow = checkinMoment(KIV, reservation, checkinConfiguration(KIV, reservation, configurations)) === "open";
  // payBefore takes precedence over button and code. The divider with "KIV Or" needs both of them,
  // so it never stands beside a single option.
  return (
    <section className="qv-appointment__options" data-e2eid="reservation-checkin">
      <UiDivider />
      <h2 className="qv-appointment__heading">{t("Fast Check-In")}</h2>
      {payBefore ? (
        <UiFastCheckinBanner />
      ) : (
        <>
          {showsButton &&
            (isNow ? (
              <SelfCheckin reservation={reservation} returns={returns} />
            ) : (
              <CheckinButton reservation={reservation} returns={returns} />
            ))}
          {showsButton && showsCode && <UiDivider>{t("KIV Or")}</UiDivider>}
          {showsCode && (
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

/** Only somebody who is at the clinic can check in, so the device has to say where it is. */
function SelfCheckin({ reservation, returns }: CheckinProps) {
  const KIV = useKiv();
  // Three states: undefined while the first answer is pending, then true or false.
  const [canLocate, setCanLocate] = useState<boolean>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the settings may have changed meanwhile
  useEffect(() => {
    // mayLocate already turns failed permission questions into false. Any other failure is logged
    // and treated as true, so that the patient still gets to the button.
    mayLocate(KIV).then(setCanLocate, (failure) => {
      KIV.log(failure);
      setCanLocate(true);
    });
  }, [KIV, returns]);
  // Only the first check shows a spinner; later ones keep the current content until their answer
  // replaces it.
  if (canLocate === undefined) return <UiSpinner />;
  return canLocate ? (
    <CheckinButton reservation={reservation} returns={returns} />
  ) : (
    <LocationSettingsPrompt KIV={KIV} />
  );
}

/**
 * The prompt does not check anything itself. Once the person is back from the settings, a new
 * value of returns starts the check in SelfCheckin.
 */
function LocationSettingsPrompt({ KIV }: { KIV: Kiv }) {
  // A browser page gets no settings button, because opening the settings goes through the app's
  // bridge.
  if (!isMobileApp()) return <Hint>{t("KIV Go To Desk To Checkin")}</Hint>;
  return (
    <>
      <Hint>{t("KIV Click And Go To Settings")}</Hint>
      <UiButton type="light" width="100%" onClick={() => KIV.bridge.permissions.openSettings()}>
        {t("KIV Switch To Settings")}
      </UiButton>
    </>
  );
}

/** What became of a check-in. */
export function CheckedInBanner() {
  const dispatch = useReservationsDispatch();
  const { show, type, msg } = useReservations((state) => state.checkedInBanner);
  // Closing the banner dispatches closeCheckedInBanner, and the next render then ends here.
  if (!show) return null;
  // Assistive technology announces a status region politely. A null type is passed on as
  // undefined, so the notice is treated as having no type.
  return (
    <div role="status">
      <UiNotice type={type ?? undefined} onClose={() => dispatch(closeCheckedInBanner())}>
        {textOfMarkup(t(msg))}
      </UiNotice>
    </div>
  );
}
