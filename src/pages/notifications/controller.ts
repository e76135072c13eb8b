import type { Kiv } from "../../core/kiv.ts";
import {
  filterMessagesByChannel,
  getUserMessages,
  noteReadNotifications,
  type UserMessage,
} from "../../records/messages.ts";
import { tellMissingPage, waitForPage } from "../../shell/waiting.ts";
import { swapAppointments } from "./swap.ts";
import { Notifications } from "./view.ts";

export async function showNotifications(KIV: Kiv): Promise<void> {
  const isWaiting = waitForPage(KIV);
  let messages: UserMessage[];
  try {
    messages = await getUserMessages(KIV, KIV.getLoggedUserId() ?? "");
  } catch (answer) {
    if (isWaiting()) tellMissingPage(KIV, answer as object);
    return;
  }
  if (!isWaiting()) return;
  noteReadNotifications(KIV, filterMessagesByChannel(messages, "push").length);
  const view = new Notifications(KIV, filterMessagesByChannel(messages, ["push", "sms"]));
  view.on("replace:confirm", (swap) => void swapAppointments(KIV, swap));
  KIV.mainRegion.show(view);
}
