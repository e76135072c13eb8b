import type { UserFields } from "../records/user.ts";
import type { AlertOptions } from "./commands.ts";
import type { SessionRecord } from "./envelope.ts";
import type { Kiv } from "./kiv.ts";
import type { LoginData } from "./login.ts";

export interface SessionMembers {
  setSession(sessionid?: string | null, user?: Partial<UserFields> | null, loginData?: LoginData | null): void;
  /** The pending timer of a one-time user's session. */
  OneTimeUserCountdownKillSession: ReturnType<typeof setTimeout> | null;
  startCountdownKillSession(): void;
  killOneTimeSession(expired?: boolean, alert?: AlertOptions | null): void;
  /** Whether this user has to confirm a contact by a code. */
  isValidationEnabled(): boolean;
  notUserLandingPageAfterLogin(language?: string): void;
  getMainLoggedUserData(): Record<string, unknown>;

  /** Hands the limits of a session record on; an empty record takes them away. */
  followSessionLimits(session?: SessionRecord | null): void;
  /** Set by the page shell. What is called before is kept and handed over once the page shell sets it. */
  handleIdleExpiration?: (expiry?: number | string, duration?: number | string) => void;
  handleAbsoluteExpiration?: (expiry?: number | string) => void;

  /** A sign-in that still owes its one-time code, in every tab and after a reload. */
  isLoginCodePending(): boolean;
  demandLoginCode(): void;
  /** To be called when the platform has accepted the code. */
  acceptLoginCode(): void;
}

export declare function sessionMembers(KIV: Kiv): SessionMembers;
