/*
 * Renders what is about to be booked from the selected slots in the store. The whole selection
 * feeds the avatars, while date, place and insurance come from its first slot. A booking of
 * several services puts time and service name beside each avatar; a single one gets a separate
 * service line. The price part reads the same store again instead of taking props, so both parts
 * have their own guard against an empty selection.
 */
import type { ReactNode } from "react";
import { usesNewerPage } from "../../../core/config/front-ends.ts";
import { formatAppointmentTime, formatClockTime } from "../../../core/formats/human-dates.ts";
import { showCents, toCents } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import {
  UiAvatarText,
  UiChip,
  UiDivider,
  UiIcon,
  type UiIconName,
  UiNotice,
  UiText,
  useKiv,
} from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { type Availability, isHiddenArea, isHiddenResource } from "../../../visit/slot.ts";
import { useAvailabilities } from "../../../visit/store/index.ts";
import { readVisit } from "../../../visit/visit.ts";
import { cashPrice, isPriceVisible, prepaymentOf, priceInMode, totalPrice } from "../rules.ts";
import { activityLine, addressLine } from "./slot-texts.ts";

/**
 * A slot without a resource id is treated like one whose resource is hidden. The avatar and the
 * activity text must both use this test, so that they agree on whether a resource is named.
 */
const hidesResource = (KIV: Kiv, slot: Availability) => empty(slot.resourceid) || isHiddenResource(KIV, slot);

interface LineProps {
  icon: UiIconName;
  children: ReactNode;
  e2eid?: string;
}

const Line = ({ icon, children, e2eid }: LineProps) => (
  <div className="qv-summary__line" data-e2eid={e2eid}>
    <UiIcon name={icon} size="ml" color="primary" />
    <div>{children}</div>
  </div>
);

function SummaryAvatar({ slot }: { slot: Availability }) {
  const KIV = useKiv();
  const images = KIV.config.getKivImageBaseUrl();
  // Nobody goes to the centre for a visit by telephone or video.
  if (hidesResource(KIV, slot) && isHiddenArea(KIV, slot)) return null;
  // With the resource hidden, the place takes its position in the avatar. The fallback uses || and
  // so replaces an empty link as well as a missing one.
  return hidesResource(KIV, slot) ? (
    <UiAvatarText
      imgSrc={slot.area_face_img_link || `${images}/hospital-avatar-default.svg`}
      title={slot.areaTitle}
      text={addressLine(slot)}
    />
  ) : (
    <UiAvatarText
      imgSrc={slot.resource_face_img_link || `${images}/doctor-avatar-default.svg`}
      title={slot.resourceName}
      text={slot.typologyTitle}
    />
  );
}

export const BOOKED_VISIT = "qv-booked-visit";

/** What is being booked: with whom, when, where, who pays and how much. */
export function SummaryInfo() {
  const KIV = useKiv();
  const slots = useAvailabilities((state) => state.selectedAvailabilities);
  const isMultiple = useAvailabilities((state) => state.isMultiple);
  const conflicts = useAvailabilities((state) => state.conflictingSlots);
  const [slot] = slots;
  // The hooks stand above this return, because React needs the same hooks in the same order on
  // each render, also when the selection becomes empty.
  if (!slot) return null;
  // The older search asks it for the first of several services only.
  const asksPayerOnce = isMultiple && !usesNewerPage(KIV, "search");
  // Who signs in on the way may go on in another language than the free times had.
  const when = formatAppointmentTime(KIV, slot.start_date, isMultiple ? undefined : slot.startTime);
  // With several services the date line carries no clock time, since each slot shows its own
  // beside its avatar.
  return (
    <div id={BOOKED_VISIT} className="qv-summary__info">
      {!isMultiple && isMobileApp() && conflicts.includes(slot.id) && (
        <UiNotice type="warning">
          <UiText icon={{ name: "ClockLight" }}>{t("Dispo Calendar Conflict")}</UiText>
        </UiNotice>
      )}
      {slots.map((one) => (
        <div key={one.client_availabilityid} className="qv-summary__slot">
          <SummaryAvatar slot={one} />
          {isMultiple && (
            <Line icon="ClipboardLight" e2eid={`summary-multiple-info-${one.activityid}`}>
              <strong>
                {formatClockTime(KIV, one.startTime)} - {activityLine(one, hidesResource(KIV, one))}
              </strong>
            </Line>
          )}
        </div>
      ))}
      {isMultiple && <UiDivider />}
      {!isMultiple && (
        <Line icon="ClipboardLight">
          <strong>{activityLine(slot, hidesResource(KIV, slot))}</strong>
        </Line>
      )}
      <Line icon="CalendarLight">
        <strong>{when}</strong>
        {!empty(slot.reserved) && (
          <>
            {" "}
            <UiChip color="warning_light" data={{ label: t("Slot Reserved"), color: "warning" }} />
          </>
        )}
      </Line>
      {!isHiddenArea(KIV, slot) && !isHiddenResource(KIV, slot) && (
        <Line icon="BuildingLight">
          {slot.areaTitle}
          {!empty(slot.address) && <div className="qv-summary__about">{addressLine(slot)}</div>}
        </Line>
      )}
      {KIV.config.isSearchWidgetEnabled("insurances") && !empty(slot.insurance_title) && (
        <Line icon="ShieldLight" e2eid={`summary-insuranceid-${slot.insuranceid}`}>
          <div>{slot.insurance_title}</div>
          {readVisit(KIV, "time")?.isPayerFilledIn && (
            <div className="qv-summary__about">
              {t(asksPayerOnce ? "Kiv Insurance Filled In: several" : "Kiv Insurance Filled In")}
            </div>
          )}
        </Line>
      )}
      <SummaryPrice />
    </div>
  );
}

function SummaryPrice() {
  const KIV = useKiv();
  const mode = useAvailabilities((state) => state.bookingMode);
  const slots = useAvailabilities((state) => state.selectedAvailabilities);
  const isMultiple = useAvailabilities((state) => state.isMultiple);
  const [slot] = slots;
  if (!slot) return null;
  // This amount is in cents, but isPriceVisible takes currency units, so a price of 50.50 is
  // listed as 5050 and passed on as 50.5.
  const listed = isMultiple ? totalPrice(slots) : toCents(slot.activityPrice);
  const { insurance_isHiddenPrice } = slot;
  if (!isPriceVisible(KIV, { activityPrice: listed / 100, insurance_isHiddenPrice })) return null;
  // Nobody pays online at the front desk.
  const price = KIV.isAdminLoggedIn() ? cashPrice(slot) : priceInMode(slot, mode);
  // A booking of several slots shows the listed total whatever the payment mode; the mode and the
  // staff rule affect a single slot.
  const cents = isMultiple ? listed : price;
  const prepayment = prepaymentOf(KIV, slots);
  // The chip names the amount only when it is lower than the price beside it. A prepayment of 3500
  // cents against a price of 10500 adds the amount to the label; a prepayment of 10500 is not
  // below the price, so the label stays without it.
  const isPart = prepayment < cents;
  const prepaymentLabel = `${t("Kiv Prepayment Required")}${isPart ? `: ${showCents(KIV, prepayment)}` : ""}`;
  return (
    <Line icon="TagLight">
      <span className="qv-summary__price">
        <strong data-e2eid="summary-price">{showCents(KIV, cents)}&nbsp;</strong>
        {prepayment > 0 && (
          <UiChip color="alice_blue" data={{ label: prepaymentLabel, color: "link", icon: "CreditCardRegular" }} />
        )}
      </span>
    </Line>
  );
}
