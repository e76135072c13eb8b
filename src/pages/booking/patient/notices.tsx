/*
 * Renders the smaller parts of the booking form: contact details, the waiting list checkbox,
 * announcements about the chosen slot and the note on required fields. The exported components
 * take no props; they read the shared availabilities store, and what the user types or ticks goes
 * back to it through dispatched actions. The checkbox and the announcements disappear while the
 * state is marked isMultiple. Whether the note appears is worked out from the fields of the
 * booking data themselves.
 */
import { UiCheckbox, UiText, UiTitledSection, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { announcementsOf } from "../../../visit/slot.ts";
import {
  type AvailabilitiesState,
  bookingFieldNames,
  setContactEmail,
  setContactPhone,
  setWaitingList,
  useAvailabilities,
  useAvailabilitiesDispatch,
} from "../../../visit/store/index.ts";
import { isEmailForProfile } from "../rules.ts";
import { ContactsSection } from "./contacts.tsx";

/** How the clinic reaches the patient about this appointment. */
export function CommunicationContactsSection() {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  const phone = useAvailabilities((state) => state.bookingData.communication_phone);
  const email = useAvailabilities((state) => state.bookingData.communication_email);
  const isForProfile = useAvailabilities((state) => isEmailForProfile(KIV, state.bookingData.userid));
  // Who comes once knows of no profile.
  const isStored = isForProfile && !KIV.isOneTimeUser();
  return (
    <ContactsSection
      phone={phone}
      email={email}
      aboutEmail={isStored ? t("Kiv Specify Email Stored") : undefined}
      onPhone={(text) => dispatch(setContactPhone(text))}
      onEmail={(text) => dispatch(setContactEmail(text))}
    />
  );
}

/**
 * Renders nothing while isMultiple is set, or when the booking data has no waiting_list field.
 */
export function WaitingListCheckbox() {
  const dispatch = useAvailabilitiesDispatch();
  const isMultiple = useAvailabilities((state) => state.isMultiple);
  const field = useAvailabilities((state) => state.bookingData.waiting_list);
  if (isMultiple || !field) return null;
  // The tick comes from the field's data and not from local state. A click dispatches the opposite
  // of what is shown, so empty data leads to setWaitingList(true).
  const isTicked = !empty(field.data);
  return (
    <div id={field.id}>
      <UiCheckbox
        checked={isTicked}
        onClick={() => dispatch(setWaitingList(!isTicked))}
        ticksByText
        e2eid="summary-waiting-list"
      >
        {t("Mobile Waiting List")}
      </UiCheckbox>
    </div>
  );
}

export function AnnouncementsSection() {
  const KIV = useKiv();
  // While isMultiple is set this is undefined even if slots are selected, so no announcement of
  // just the first slot appears.
  const slot = useAvailabilities((state) => (state.isMultiple ? undefined : state.selectedAvailabilities[0]));
  if (!slot) return null;
  const { activity, resource } = announcementsOf(KIV, slot);
  return (
    <>
      {!empty(activity) && <Announcement title={t("Announcement")} markup={activity} />}
      {!empty(resource) && <Announcement title={t("Kiv Resource Announcement")} markup={resource} />}
    </>
  );
}

const Announcement = ({ title, markup }: { title: string; markup?: string | null }) => (
  <UiTitledSection title={title}>
    <div className="qv-announcement">
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
      <UiText dangerouslySetInnerHTML={markup ?? ""} />
    </div>
  </UiTitledSection>
);

/** The card number says by itself that it is needed. */
export function hasRequiredFields({ bookingData }: AvailabilitiesState): boolean {
  const { customFields, summary } = bookingData;
  // Gathers fields from three places. customFields is nested one level deeper than summary, first
  // by slot and then by field, hence the flatMap. A missing group counts as empty.
  const all = [
    ...bookingFieldNames.filter((name) => name !== "insurance_card_number").map((name) => bookingData[name]),
    ...Object.values(summary ?? {}),
    ...Object.values(customFields ?? {}).flatMap((ofSlot) => Object.values(ofSlot)),
  ];
  // A named field may be absent from the booking data, so undefined entries have to be tolerated
  // here.
  return all.some((field) => field?.required);
}

export function RequiredFieldsNote() {
  const isShown = useAvailabilities(hasRequiredFields);
  return isShown ? <p className="qv-required-note">{`* ${t("KIV Summary Required Fields")}`}</p> : null;
}
