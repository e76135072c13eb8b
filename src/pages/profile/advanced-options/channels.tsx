import { UiToggle, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserFields } from "../../../records/user.ts";
import { channelOf } from "../communication.ts";
import { saveAnswer } from "./settings.ts";
import { useSaved } from "./use-saved.ts";

interface Channels {
  wants_sms: boolean;
  wants_email: boolean;
  wants_voice: boolean;
}

/** "sms" stands for text messages and calls together. */
const channelsOf = (communication: UserFields["communication"]): Channels => ({
  wants_sms: communication === "sms" || communication === "all",
  wants_email: communication === "email" || communication === "all",
  wants_voice: communication === "sms" || communication === "all",
});

export function ChannelSwitches({ user }: { user: UserFields }) {
  const KIV = useKiv();
  const { value, change } = useSaved(channelsOf(user.communication), (channels) => {
    const flags = Object.entries(channels).map(([name, isWanted]) => [name, isWanted ? 1 : 0]);
    return saveAnswer(KIV, { communication: channelOf({ ...channels }), ...Object.fromEntries(flags) });
  });
  const toggle = (name: keyof Channels) => change({ ...value, [name]: !value[name] });
  return (
    <>
      <UiToggle label={t("Kiv Channel Text Message")} enabled={value.wants_sms} onClick={() => toggle("wants_sms")} />
      <UiToggle label={t("Kiv Channel Email")} enabled={value.wants_email} onClick={() => toggle("wants_email")} />
      <UiToggle label={t("Phone")} enabled={value.wants_voice} onClick={() => toggle("wants_voice")} />
    </>
  );
}
