/*
 * Renders the switches for text messages, email and phone on top of a hook that stores each
 * change. One click sends the whole set, both as a combined communication value and as separate
 * flags. If the save is refused, the hook puts the last stored set back on screen.
 */
import { UiToggle, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserFields } from "../../../records/user.ts";
import { channelOf, channelsOf } from "../communication.ts";
import { saveAnswer } from "./settings.ts";
import { useSaved } from "./use-saved.ts";

export function ChannelSwitches({ user }: { user: UserFields }) {
  const KIV = useKiv();
  const { value, change } = useSaved(channelsOf(user), (channels) => {
    // The flags become numbers: wants_sms true and wants_voice false give wants_sms 1 and
    // wants_voice 0.
    const flags = Object.entries(channels).map(([name, isWanted]) => [name, isWanted ? 1 : 0]);
    return saveAnswer(KIV, { communication: channelOf({ ...channels }), ...Object.fromEntries(flags) });
  });
  const toggle = (name: keyof ReturnType<typeof channelsOf>) => change({ ...value, [name]: !value[name] });
  return (
    <>
      <UiToggle label={t("Mobile: text messages")} enabled={value.wants_sms} onClick={() => toggle("wants_sms")} />
      <UiToggle label={t("Email: messages")} enabled={value.wants_email} onClick={() => toggle("wants_email")} />
      <UiToggle label={t("Phone")} enabled={value.wants_voice} onClick={() => toggle("wants_voice")} />
    </>
  );
}
