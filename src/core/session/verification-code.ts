import type { Kiv } from "../kiv.ts";

declare module "../kiv.ts" {
  interface KivEventMap {
    /** A verification code was sent to this contact, which the platform has formatted. */
    "code:sent": [receiver: string];
  }
}

/**
 * Saves whether the code went to an email address or a phone number, because the code page shows this, also after a
 * reload or in another window. Also fires the event `code:sent`.
 */
export function saveCodeReceiverKind(KIV: Kiv, receiver?: string): void {
  if (!receiver) return;
  KIV.permanentLocalStorage.set("contactToConfirm", receiver.includes("@") ? "email" : "phone");
  KIV.trigger("code:sent", receiver);
}

/** Sends a verification code. Failures are only logged, because the code page offers to send it again. */
export function sendVerificationCode(KIV: Kiv): void {
  const userid = KIV.getLoggedUserId();
  if (userid === undefined) return;
  KIV.sendVcode(userid).then((response) => {
    if (KIV.getLoggedUserId() === userid) saveCodeReceiverKind(KIV, response?.return?.receiver);
  }, KIV.log);
}
