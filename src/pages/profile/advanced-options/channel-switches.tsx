/*
 * Shows three contact switches and saves as soon as one is flipped. A click copies all channel
 * values, inverts one and passes the copy to the auto-saving hook, which shows it at once and
 * calls back to send it. The copy is a new object because the hook detects changes with !==, so
 * altering the old object would send nothing.
 */
import { UiToggle, useKiv } from "../../../kit/index.ts";
import type { UserFields } from "../../../records/user.ts";
import { t } from "../../../translations/translator.ts";
import { getCommunicationChannels, getCommunicationValue } from "../communication-channels.ts";
import { savePrivacyOption } from "./save-privacy-option.ts";
import { useAutoSavedValue } from "./use-auto-saved-value.ts";

export function ChannelSwitches({ user }: { user: UserFields }) {
  const KIV = useKiv();
  const { value, change } = useAutoSavedValue(getCommunicationChannels(user), (channels) => {
    const flags = Object.entries(channels).map(([name, isWanted]) => [name, isWanted ? 1 : 0]);
    // The saved subject comes from the first key, so with communication in front all three
    // switches share "answer:communication".
    return savePrivacyOption(KIV, {
      communication: getCommunicationValue({ ...channels }),
      ...Object.fromEntries(flags),
    });
  });
  const toggle = (name: keyof ReturnType<typeof getCommunicationChannels>) =>
    change({ ...value, [name]: !value[name] });
  return (
    <>
      <UiToggle label={t("Mobile: text messages")} enabled={value.wants_sms} onClick={() => toggle("wants_sms")} />
      <UiToggle label={t("Email: messages")} enabled={value.wants_email} onClick={() => toggle("wants_email")} />
      <UiToggle label={t("Phone")} enabled={value.wants_voice} onClick={() => toggle("wants_voice")} />
    </>
  );
}
