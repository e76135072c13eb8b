import type { UserFields } from "../records/user.ts";
import type { View } from "../screen/index.ts";
import type { AlertOptions } from "./commands.ts";
import type { Kiv } from "./kiv.ts";

/** Fields of a login request; the kept login data is the same record with the session id and without password. */
export interface LoginData {
  user?: string;
  password?: string;
  sessionid?: string;
  ots_token?: string;
  [field: string]: unknown;
}

export interface LoginModule {
  /**
   * Signs in and leads the user on. Settles only for a hidden login, and for a visible one that succeeded; a visible
   * refusal is reported on the form or by an alert.
   */
  doLogin(
    data: LoginData,
    formView?: View | null,
    relative?: Partial<UserFields> | null,
    showError?: boolean,
    hidden?: boolean,
    alert?: AlertOptions | null,
  ): Promise<boolean>;
  saveFamilyAfterLogin(relative: Partial<UserFields>): void;
  /** True when signed out, false when the platform refused. */
  doLogout(stay?: boolean, alert?: AlertOptions | null): Promise<boolean>;
  /** Rejects when no login data is stored. */
  checkPasswordStored(password: string): Promise<boolean>;
}

export declare function loginModule(KIV: Kiv): LoginModule;
