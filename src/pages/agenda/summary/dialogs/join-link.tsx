/*
 * Lets the clinic send the link of a video visit by a channel of its choice. The channel list,
 * built from the settings and the patient's contacts, drives the select box, the address field and
 * the request. What the user types stays in local state, while the store holds whether the dialog
 * is open and whether a request is running. An address the user may not read never fills the
 * field, but is still used when the field is left empty.
 */
import { useId, useState } from "react";
import type { Kiv } from "../../../../core/kiv.ts";
import { UiButton, UiDialog, useKiv } from "../../../../kit/index.ts";
import { t } from "../../../../phrases/translator.ts";
import { hidesContacts } from "../../../../records/patient-contacts.ts";
import type { ReservationFields } from "../../../../records/reservation-fields.ts";
import { ContentDialog, SvgSpinner } from "../../../../shell/components/index.ts";
import { useOperations, useReservation } from "../context.ts";
import { patientInWindow } from "../patient.ts";
import { useSummary } from "../store.ts";

interface Channel {
  /**
   * Serves as the option's key, as the chosen state and as the "select" value of the request, so
   * it must be unique in the list.
   */
  value: string;
  label: string;
  /** Missing where the message needs no address. */
  address?: { value: string; placeholder: string };
}

/** The ways by which the clinic can send the link of a video visit. */
export function linkChannels(KIV: Kiv, { email, phone }: ReservationFields): Channel[] {
  const { config } = KIV;
  // Shared by the SMS and WhatsApp entries. A missing phone number becomes an empty string, so the
  // field still appears and a number can be typed.
  const toPhone = { value: phone ?? "", placeholder: t("Kiv Mobile Placeholder") };
  return [
    { value: "email", label: t("email"), address: { value: email ?? "", placeholder: t("Kiv Email Placeholder") } },
    { value: "sms", label: t("SMS"), address: toPhone },
    ...(config.isSettingOn("whatsappEnabled") ? [{ value: "whatsapp", label: t("Whatsapp"), address: toPhone }] : []),
    ...(config.isSettingOn("pushEnabled") ? [{ value: "push", label: t("Push") }] : []),
  ];
}

export function SendJoinLinkDialog() {
  const KIV = useKiv();
  const reservation = useReservation();
  const { sendLinkRequest, setSendLinkModalVisibility } = useOperations();
  const isOpen = useSummary((state) => state.dialogSendLinkVisibility);
  const isSending = useSummary((state) => state.sendingLinkRequesting);
  const channels = linkChannels(KIV, reservation);
  const [chosen, setChosen] = useState("email");
  // A doctor who may not read the patient's contacts sends the link there unread, or to another address.
  const isUnread = hidesContacts(KIV);
  const prefilled = (channel: Channel | undefined) => (isUnread ? "" : (channel?.address?.value ?? ""));
  /** Missing as long as the patient's own address stands there, which may change while the page is open. */
  const [typed, setTyped] = useState<string>();
  const id = useId();

  // Undefined if the chosen channel is no longer in the list, for example after its setting was
  // turned off. The address field then disappears.
  const channel = channels.find(({ value }) => value === chosen);
  // Uses ?? so that a field the user has cleared stays empty. With ||, the patient's address would
  // reappear as soon as the last character was deleted.
  const input = typed ?? prefilled(channel);
  // Forgets the typed text along with the old channel; otherwise a typed email address would end
  // up in the phone field.
  const choose = (value: string) => {
    setChosen(value);
    setTyped(undefined);
  };
  const unread = isUnread ? channel?.address?.value : "";
  // An empty field falls back to the unread address. If contacts are readable, the fallback is
  // empty as well, so a cleared field sends an empty input. Push has no address, so its request
  // contains no input at all.
  const send = () => void sendLinkRequest({ select: chosen, ...(channel?.address && { input: input || unread }) });
  return (
    <ContentDialog KIV={KIV} open={isOpen} title={t("Kiv Resource Send Join Link Title")} disableBackdropClick>
      {isSending ? (
        <SvgSpinner />
      ) : (
        <>
          <UiDialog.Content>
            <p className="qv-agenda-visit__whom">{patientInWindow(reservation)}</p>
            <div>
              <label className="qv-label" htmlFor={`${id}media`}>
                {t("Kiv Resource Send Join Link Select Media")}
              </label>
              <select
                id={`${id}media`}
                className="qv-input"
                value={chosen}
                onChange={({ target }) => choose(target.value)}
              >
                {channels.map(({ value, label }) => (
                  <option key={value} value={value}>
                    {label}
                  </option>
                ))}
              </select>
            </div>
            {channel?.address && (
              <div>
                <label className="qv-label" htmlFor={`${id}address`}>
                  {t("Kiv Resource Send Join Link Recipient")}
                </label>
                <input
                  id={`${id}address`}
                  className="qv-input"
                  name="address"
                  type={chosen === "email" ? "email" : "tel"}
                  autoComplete="off"
                  placeholder={unread ? t("Kiv Resource Send Join Link Unread") : channel.address.placeholder}
                  value={input}
                  onChange={({ target }) => setTyped(target.value)}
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
