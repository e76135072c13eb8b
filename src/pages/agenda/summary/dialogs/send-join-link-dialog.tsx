/*
 * Sends the patient the link of a video appointment by email, SMS or, if the clinic has enabled
 * them, WhatsApp or push message. The available channels are derived from the reservation and the
 * settings on each render. The selected channel and the typed recipient are local state, while the
 * store controls visibility and the sending state. On sending, a typed recipient takes precedence
 * over the patient's stored contact.
 */
import { useId, useState } from "react";
import type { Kiv } from "../../../../core/kiv.ts";
import { UiButton, UiDialog, useKiv } from "../../../../kit/index.ts";
import { shouldHidePatientContacts } from "../../../../records/patient-contacts.ts";
import type { ReservationFields } from "../../../../records/reservation-fields.ts";
import { ContentDialog, SvgSpinner } from "../../../../shell/components/index.ts";
import { t } from "../../../../translations/translator.ts";
import { getPatientNameAndBirthday } from "../appointment-patient.ts";
import { useReservation, useSummaryOperations } from "../context.ts";
import { useSummaryState } from "../store.ts";

interface JoinLinkChannel {
  /**
   * Identifies the channel in the select box and in the request. The value "email" is also
   * compared directly to choose the input type, and is the initial selection, so renaming it means
   * changing those places too.
   */
  value: string;
  label: string;
  /** The input for the phone number or email address. Missing for push messages, which need neither. */
  recipientField?: { value: string; placeholder: string };
}

/** Returns the channels through which the clinic can send the link of a video appointment. */
export function getJoinLinkChannels(KIV: Kiv, { email, phone }: ReservationFields): JoinLinkChannel[] {
  const { config } = KIV;
  // Both phone channels use this object. A null or missing phone turns into "", which keeps the
  // input controlled and lets the user enter a number.
  const phoneRecipient = { value: phone ?? "", placeholder: t("Kiv Mobile Placeholder") };
  // Email and SMS are offered even if the patient has no such contact, because the recipient can
  // be typed. Email must remain in the list, as the dialog starts with it.
  return [
    {
      value: "email",
      label: t("email"),
      recipientField: { value: email ?? "", placeholder: t("Kiv Email Placeholder") },
    },
    { value: "sms", label: t("SMS"), recipientField: phoneRecipient },
    ...(config.isSettingOn("whatsappEnabled")
      ? [{ value: "whatsapp", label: t("Whatsapp"), recipientField: phoneRecipient }]
      : []),
    ...(config.isSettingOn("pushEnabled") ? [{ value: "push", label: t("Push") }] : []),
  ];
}

export function SendJoinLinkDialog() {
  const KIV = useKiv();
  const reservation = useReservation();
  const { sendLinkRequest, setSendLinkModalVisibility } = useSummaryOperations();
  const isOpen = useSummaryState((state) => state.dialogSendLinkVisibility);
  const isSending = useSummaryState((state) => state.sendingLinkRequesting);
  const channels = getJoinLinkChannels(KIV, reservation);
  // Kept in this component rather than in the dialog's content, so the selection and the typed
  // recipient survive while the spinner replaces the fields.
  const [selectedChannel, setSelectedChannel] = useState("email");
  // Leaves the field empty for doctors who may not see the patient's contacts. The link then goes to the hidden
  // contact, unless the doctor enters another one.
  const areContactsHidden = shouldHidePatientContacts(KIV);
  const getPrefilledRecipient = (channel: JoinLinkChannel | undefined) =>
    areContactsHidden ? "" : (channel?.recipientField?.value ?? "");
  /**
   * Undefined until the doctor types a recipient for the selected channel. Until then, the field contains the patient's
   * contact, or is empty if contacts are hidden.
   */
  const [typedRecipient, setTypedRecipient] = useState<string>();
  // Prefix for the ids that connect labels with inputs, so that they don't clash with other
  // elements on the page.
  const id = useId();

  const channel = channels.find(({ value }) => value === selectedChannel);
  // An empty string counts as typed, so clearing the field does not bring the prefilled contact
  // back. Only undefined leads to the prefilled value.
  const recipient = typedRecipient ?? getPrefilledRecipient(channel);
  const selectChannel = (value: string) => {
    setSelectedChannel(value);
    // Returns the field to the prefilled state of the new channel. Without this, a phone number
    // typed for SMS would remain in the field after switching to email.
    setTypedRecipient(undefined);
  };
  // Filled only if contacts are hidden and the channel has a stored one. The placeholder then
  // tells the doctor that a contact exists without displaying it; if it is empty, the channel's
  // usual placeholder appears.
  const hiddenRecipient = areContactsHidden ? channel?.recipientField?.value : "";
  // With hidden contacts, an untouched field is "", so the stored contact is sent; a typed number
  // replaces it. With visible contacts, the field already contains the stored contact and there is
  // no fallback. For push messages, spreading undefined adds nothing, so the request has only
  // "select".
  const send = () =>
    void sendLinkRequest({
      select: selectedChannel,
      ...(channel?.recipientField && { input: recipient || hiddenRecipient }),
    });
  return (
    <ContentDialog KIV={KIV} open={isOpen} title={t("Kiv Resource Send Join Link Title")} disableBackdropClick>
      {isSending ? (
        <SvgSpinner />
      ) : (
        <>
          <UiDialog.Content>
            <p className="qv-agenda-visit__whom">{getPatientNameAndBirthday(reservation)}</p>
            <div>
              <label className="qv-label" htmlFor={`${id}media`}>
                {t("Kiv Resource Send Join Link Select Media")}
              </label>
              <select
                id={`${id}media`}
                className="qv-input"
                value={selectedChannel}
                onChange={({ target }) => selectChannel(target.value)}
              >
                {channels.map(({ value, label }) => (
                  <option key={value} value={value}>
                    {label}
                  </option>
                ))}
              </select>
            </div>
            {channel?.recipientField && (
              <div>
                <label className="qv-label" htmlFor={`${id}address`}>
                  {t("Kiv Resource Send Join Link Recipient")}
                </label>
                <input
                  id={`${id}address`}
                  className="qv-input"
                  name="address"
                  type={selectedChannel === "email" ? "email" : "tel"}
                  autoComplete="off"
                  placeholder={
                    hiddenRecipient ? t("Kiv Resource Send Join Link Unread") : channel.recipientField.placeholder
                  }
                  value={recipient}
                  onChange={({ target }) => setTypedRecipient(target.value)}
                />
              </div>
            )}
          </UiDialog.Content>
          <UiDialog.Footer>
            <UiButton type="light" onClick={() => setSendLinkModalVisibility(false)}>
              {t("Cancel")}
            </UiButton>
            <UiButton onClick={send}>{t("Send")}</UiButton>
          </UiDialog.Footer>
        </>
      )}
    </ContentDialog>
  );
}
