import { getTimestamp } from "../../utilities/clock.ts";
import type { Kiv } from "../kiv.ts";
import { getSessionStores } from "./browser-session.ts";
import { saveFrameSession } from "./frame-session.ts";

export interface LoginCodeMembers {
  /** Whether the current sign-in still needs its one-time code. Also true in other tabs and after a reload. */
  isLoginCodePending(): boolean;
  /** Returns when the pending code was last sent from any tab, in Unix seconds, or 0 if it was not sent. */
  getLoginCodeSentAt(): number;
  saveLoginCodeSentAt(): void;
  /** Call this when the platform has accepted the code. */
  completeLoginCode(): void;
}

/**
 * Stored together with the session id, which all tabs share. The value is true, or the time at which the code was last
 * sent.
 */
const PENDING_CODE_STORAGE_KEY = "loginCodePending";

export function createLoginCodeMembers(KIV: Kiv): LoginCodeMembers {
  return {
    isLoginCodePending: () => getSessionStores(KIV).some((store) => store.has(PENDING_CODE_STORAGE_KEY)),
    completeLoginCode() {
      for (const store of getSessionStores(KIV)) store.unset(PENDING_CODE_STORAGE_KEY);
      saveFrameSession(KIV, KIV.getSessionid());
      const loginData = KIV.getLoginData();
      if (loginData) KIV.setLoginData({ ...loginData, loginCodePending: undefined });
    },
    getLoginCodeSentAt() {
      const times = getSessionStores(KIV).map((store) => store.get(PENDING_CODE_STORAGE_KEY));
      return Math.max(0, ...times.filter((time) => typeof time === "number"));
    },
    saveLoginCodeSentAt() {
      if (KIV.isLoginCodePending()) KIV.permanentLocalStorage.set(PENDING_CODE_STORAGE_KEY, Math.floor(getTimestamp()));
    },
  };
}
