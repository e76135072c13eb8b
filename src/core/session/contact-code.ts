import type { Kiv } from "../kiv.ts";

declare module "../kiv.ts" {
  interface AppEvents {
    /** A code has gone to this contact, as the platform writes it. */
    "code:sent": [receiver: string];
  }
}

/** The code page names the contact, also when it is there already, after a reload, or in another window. */
export function noteCodeReceiver(KIV: Kiv, receiver?: string): void {
  if (!receiver) return;
  KIV.permanentLocalStorage.set("contactToConfirm", receiver.includes("@") ? "email" : "phone");
  KIV.trigger("code:sent", receiver);
}

/** The code page offers to send it again, so a failure here needs no word of its own. */
export function sendContactCode(KIV: Kiv): void {
  const userid = KIV.getLoggedUserId();
  if (userid === undefined) return;
  KIV.sendVcode(userid).then((answer) => {
    if (KIV.getLoggedUserId() === userid) noteCodeReceiver(KIV, answer?.return?.receiver);
  }, KIV.log);
}
