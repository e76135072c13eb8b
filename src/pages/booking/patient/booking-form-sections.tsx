/*
 * Supplies smaller parts of the booking form, which read the store and render nothing when it
 * holds nothing for them. The contacts and the waiting list write back by dispatching actions,
 * while the announcements and the note on required fields only read. A contact or waiting list
 * field that is absent from bookingData is left out, whereas one with empty data appears unfilled.
 */
import { UiCheckbox, UiText, UiTitledSection, useKiv } from "../../../kit/index.ts";
import { getServiceAndDoctorNotices } from "../../../scheduling/slot.ts";
import {
  type AvailabilitiesState,
  bookingFormFieldNames,
  setContactEmail,
  setContactPhone,
  setWaitingList,
  useAvailabilities,
  useAvailabilitiesDispatch,
} from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { isEmailSavedInProfile } from "../rules.ts";
import { ContactsSection } from "./contacts-section.tsx";

/** Lets the patient change the contacts for this appointment. */
export function CommunicationContactsSection() {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  const phone = useAvailabilities((state) => state.bookingData.communication_phone);
  const email = useAvailabilities((state) => state.bookingData.communication_email);
  const isForProfile = useAvailabilities((state) => isEmailSavedInProfile(KIV, state.bookingData.userid));
  // One-time users have no profile of their own, so the text about the profile is left out.
  const isSavedInProfile = isForProfile && !KIV.isOneTimeUser();
  // ContactsSection renders nothing if both fields are missing, so neither is checked here.
  return (
    <ContactsSection
      phone={phone}
      email={email}
      emailDescription={isSavedInProfile ? t("Kiv Specify Email Stored") : undefined}
      onPhoneChange={(text) => dispatch(setContactPhone(text))}
      onEmailChange={(text) => dispatch(setContactEmail(text))}
    />
  );
}

export function WaitingListCheckbox() {
  const dispatch = useAvailabilitiesDispatch();
  const isMultiple = useAvailabilities((state) => state.isMultiple);
  const field = useAvailabilities((state) => state.bookingData.waiting_list);
  if (isMultiple || !field) return null;
  // The box has no state of its own. It is checked whenever data is not empty, and a click
  // dispatches the opposite of what was rendered.
  const isChecked = !empty(field.data);
  return (
    <div id={field.id}>
      <UiCheckbox
        checked={isChecked}
        onClick={() => dispatch(setWaitingList(!isChecked))}
        isTextClickable
        e2eid="summary-waiting-list"
      >
        {t("Mobile Waiting List")}
      </UiCheckbox>
    </div>
  );
}

export function AnnouncementsSection() {
  const KIV = useKiv();
  // Announcements are looked up for a single slot, so a multiple booking shows none. Without a
  // selected slot, index 0 gives undefined, which ends the component below.
  const slot = useAvailabilities((state) => (state.isMultiple ? undefined : state.selectedAvailabilities[0]));
  if (!slot) return null;
  const { activity, resource } = getServiceAndDoctorNotices(KIV, slot);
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
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
      <UiText isClinicText dangerouslySetInnerHTML={markup ?? ""} />
    </div>
  </UiTitledSection>
);

/** Whether the form has required fields, apart from the insurance card number. */
export function hasRequiredFields({ bookingData }: AvailabilitiesState): boolean {
  // Fields sit at three depths: named ones directly in bookingData, summary fields one level down,
  // and custom fields under their slot. With customFields { 12: { a, b }, 15: { c } }, flatMap
  // yields the fields a, b and c.
  const { customFields, summary } = bookingData;
  const allFields = [
    ...bookingFormFieldNames.filter((name) => name !== "insurance_card_number").map((name) => bookingData[name]),
    ...Object.values(summary ?? {}),
    ...Object.values(customFields ?? {}).flatMap((fieldsOfSlot) => Object.values(fieldsOfSlot)),
  ];
  // A named field may be missing, hence the optional access. A form whose sole required field is
  // the insurance card number gives false, so RequiredFieldsNote stays hidden.
  return allFields.some((field) => field?.required);
}

export function RequiredFieldsNote() {
  const isShown = useAvailabilities(hasRequiredFields);
  return isShown ? <p className="qv-required-note">{`* ${t("KIV Summary Required Fields")}`}</p> : null;
}
