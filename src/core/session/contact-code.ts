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
