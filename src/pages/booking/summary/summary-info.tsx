/*
 * Turns the selected slots into the details block that both summary pages show. SummaryInfo walks
 * over the slots for avatars and, with several services, their times and names; the remaining
 * lines take their data from the first slot, except the insurance titles, which are collected from
 * all. SummaryPrice then works out the amount in cents from the same store state. Whether a doctor
 * is hidden decides both which avatar appears and how the service is named.
 */
import type { ReactNode } from "react";
import { usesNewerPage } from "../../../core/config/newer-pages.ts";
import { formatAppointmentDateTime, formatClockTime } from "../../../core/formats/human-dates.ts";
import { formatPriceFromCents, toCents } from "../../../core/formats/money.ts";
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
import { getBookingDraft } from "../../../scheduling/booking-draft.ts";
import { type Availability, isHiddenArea, isHiddenResource } from "../../../scheduling/slot.ts";
import { useAvailabilities } from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import {
  getPriceAtClinic,
  getPriceForPaymentMode,
  getTotalPrepayment,
  getTotalPrice,
  isPriceVisible,
} from "../rules.ts";
import { getActivityText, getAddressText } from "./slot-texts.ts";

/**
 * Covers slots that have no doctor at all, too. With isHiddenResource alone, such a slot would get
 * a doctor's avatar without a doctor, and getActivityText would leave the category out of its
 * service name.
 */
const isDoctorHidden = (KIV: Kiv, slot: Availability) => empty(slot.resourceid) || isHiddenResource(KIV, slot);

interface SummaryLineProps {
  icon: UiIconName;
  children: ReactNode;
  e2eid?: string;
}

const SummaryLine = ({ icon, children, e2eid }: SummaryLineProps) => (
  <div className="qv-summary__line" data-e2eid={e2eid}>
    <UiIcon name={icon} size="ml" color="primary" />
    <div>{children}</div>
  </div>
);

function SummaryAvatar({ slot }: { slot: Availability }) {
  const KIV = useKiv();
  const imagesUrl = KIV.config.getKivImageBaseUrl();
  // Shows nothing if doctor and location are both hidden, such as for an appointment by phone or video.
  if (isDoctorHidden(KIV, slot) && isHiddenArea(KIV, slot)) return null;
  // The location stands in for a hidden doctor. An empty image link gets the default picture too,
  // because || rejects empty strings where ?? would keep them.
  return isDoctorHidden(KIV, slot) ? (
    <UiAvatarText
      imgSrc={slot.area_face_img_link || `${imagesUrl}/hospital-avatar-default.svg`}
      title={slot.areaTitle}
      text={getAddressText(slot)}
    />
  ) : (
    <UiAvatarText
      imgSrc={slot.resource_face_img_link || `${imagesUrl}/doctor-avatar-default.svg`}
      title={slot.resourceName}
      text={slot.typologyTitle}
    />
  );
}

/**
 * Set as the id of the block below, and exported so that other code can refer to the element
 * without repeating the string.
 */
export const SUMMARY_INFO_ELEMENT_ID = "qv-booked-visit";

/** Shows the details of the booking: doctor, time, location, insurance and price. */
export function SummaryInfo() {
  const KIV = useKiv();
  const slots = useAvailabilities((state) => state.selectedAvailabilities);
  const isMultiple = useAvailabilities((state) => state.isMultiple);
  const conflicts = useAvailabilities((state) => state.conflictingSlots);
  const [slot] = slots;
  if (!slot) return null;
  // Chooses the text for several services, because the older search page has only one insurance field for all of them.
  const hasOneInsuranceField = isMultiple && !usesNewerPage(KIV, "search");
  // Formats the time again, because a user who has signed in may use another language than the search.
  const startText = formatAppointmentDateTime(KIV, slot.start_date, isMultiple ? undefined : slot.startTime);
  // The date line leaves out the time for several services, as the times appear with each slot.
  // The insurance line depends on the first slot having a title; the Set then drops repeated
  // titles, so A, B and A are shown as "A, B".
  return (
    <div id={SUMMARY_INFO_ELEMENT_ID} className="qv-summary__info">
      {!isMultiple && isMobileApp() && conflicts.includes(slot.id) && (
        <UiNotice type="warning">
          <UiText icon={{ name: "ClockLight" }}>{t("Dispo Calendar Conflict")}</UiText>
        </UiNotice>
      )}
      {slots.map((selectedSlot) => (
        <div key={selectedSlot.client_availabilityid} className="qv-summary__slot">
          <SummaryAvatar slot={selectedSlot} />
          {isMultiple && (
            <SummaryLine icon="ClipboardLight" e2eid={`summary-multiple-info-${selectedSlot.activityid}`}>
              <strong>
                {`${formatClockTime(KIV, selectedSlot.startTime)} - ${getActivityText(selectedSlot, isDoctorHidden(KIV, selectedSlot))}`}
              </strong>
            </SummaryLine>
          )}
        </div>
      ))}
      {isMultiple && <UiDivider />}
      {!isMultiple && (
        <SummaryLine icon="ClipboardLight">
          <strong>{getActivityText(slot, isDoctorHidden(KIV, slot))}</strong>
        </SummaryLine>
      )}
      <SummaryLine icon="CalendarLight">
        <strong>{startText}</strong>
        {!empty(slot.reserved) && (
          <>
            {" "}
            <UiChip color="warning_light" data={{ label: t("Slot Reserved"), color: "warning" }} />
          </>
        )}
      </SummaryLine>
      {!isHiddenArea(KIV, slot) && !isHiddenResource(KIV, slot) && (
        <SummaryLine icon="BuildingLight">
          {slot.areaTitle}
          {!empty(slot.address) && <div className="qv-summary__about">{getAddressText(slot)}</div>}
        </SummaryLine>
      )}
      {KIV.config.isSearchWidgetEnabled("insurances") && !empty(slot.insurance_title) && (
        <SummaryLine icon="ShieldLight" e2eid={`summary-insuranceid-${slot.insuranceid}`}>
          {/* Services that are booked together can have different insurances. */}
          <div>{[...new Set(slots.map(({ insurance_title }) => insurance_title))].join(", ")}</div>
          {getBookingDraft(KIV, "chosenSlot")?.isInsurancePrefilled && (
            <div className="qv-summary__about">
              {t(hasOneInsuranceField ? "Kiv Insurance Filled In: several" : "Kiv Insurance Filled In")}
            </div>
          )}
        </SummaryLine>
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
  // For several slots this is the sum, for one slot its list price: 20.50 and 15 give 3550 cents,
  // shown as 35.50.
  const listPrice = isMultiple ? getTotalPrice(slots) : toCents(slot.activityPrice);
  const { insurance_isHiddenPrice } = slot;
  // Visibility is judged by the list price, in currency units and not cents, before the payment
  // mode is taken into account.
  if (!isPriceVisible(KIV, { activityPrice: listPrice / 100, insurance_isHiddenPrice })) return null;
  // Staff cannot pay online.
  const singlePrice = KIV.isAdminLoggedIn() ? getPriceAtClinic(slot) : getPriceForPaymentMode(slot, mode);
  // The price for a payment mode can differ from the list price: with 50.50 listed and 45 online,
  // a patient in mode PAY sees 45 and staff see 50.50. The total for several slots ignores the
  // mode.
  const cents = isMultiple ? listPrice : singlePrice;
  const prepayment = getTotalPrepayment(KIV, slots);
  // False when the prepayment covers the full price, so the label does not repeat it. Of 35 and
  // 70, prepaying the second gives 7000 < 10500 and adds the amount; prepaying both gives 10500 on
  // either side and adds nothing.
  const isPartialPrepayment = prepayment < cents;
  const prepaymentLabel = `${t("Kiv Prepayment Required")}${isPartialPrepayment ? `: ${formatPriceFromCents(KIV, prepayment)}` : ""}`;
  return (
    <SummaryLine icon="TagLight">
      <span className="qv-summary__price">
        <strong data-e2eid="summary-price">{`${formatPriceFromCents(KIV, cents)}\u00a0`}</strong>
        {prepayment > 0 && (
          <UiChip color="alice_blue" data={{ label: prepaymentLabel, color: "link", icon: "CreditCardRegular" }} />
        )}
      </span>
    </SummaryLine>
  );
}
