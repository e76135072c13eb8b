import { getTimestamp } from "../../utilities/clock.ts";
import type { Kiv } from "../kiv.ts";
import { storesOfSession } from "./browser-session.ts";
import { keepFrameSession } from "./frame-session.ts";

export interface LoginCodeMembers {
  /** A sign-in that still owes its one-time code, in every tab and after a reload. */
  isLoginCodePending(): boolean;
  /** Unix seconds at which the code that is owed was last sent, from whatever tab; 0 when none was. */
  loginCodeSentAt(): number;
  noteLoginCodeSent(): void;
  /** To be called when the platform has accepted the code. */
  acceptLoginCode(): void;
}

/** Stands beside the session id, which all tabs share: true, or the time at which the code was last sent. */
const PENDING_CODE = "loginCodePending";

export function loginCodeMembers(KIV: Kiv): LoginCodeMembers {
  return {
    isLoginCodePending: () => storesOfSession(KIV).some((store) => store.has(PENDING_CODE)),
    acceptLoginCode() {
      for (const store of storesOfSession(KIV)) store.unset(PENDING_CODE);
      keepFrameSession(KIV, KIV.getSessionid());
      const kept = KIV.getLoginData();
      if (kept) KIV.setLoginData({ ...kept, loginCodePending: undefined });
    },
    loginCodeSentAt() {
      const times = storesOfSession(KIV).map((store) => store.get(PENDING_CODE));
      return Math.max(0, ...times.filter((time) => typeof time === "number"));
    },
    noteLoginCodeSent() {
      if (KIV.isLoginCodePending()) KIV.permanentLocalStorage.set(PENDING_CODE, Math.floor(getTimestamp()));
    },
  };
}
