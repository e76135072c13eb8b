import type { Kiv } from "../../../core/kiv.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { getPasswordRules, markRules, type NamedPasswordRule, type PasswordRole } from "./password-rules.ts";

export interface PasswordCheckState {
  rules: NamedPasswordRule[];
  isChecking: boolean;
  /** Whether the current text meets the rules, or is empty in an optional field. */
  isAccepted: boolean;
  /** Whether the last check got no usable response. */
  hasCheckFailed: boolean;
}

export interface PasswordCheck {
  readonly state: PasswordCheckState;
  /** Call this after each change of the text. */
  setPassword(password: string): void;
  /** Checks the current text at once, without the delay after typing. */
  checkNow(): Promise<PasswordCheckState>;
  /**
   * Returns the result for the current text. Use this before saving, because the check after typing may not have
   * finished.
   */
  getResult(): Promise<PasswordCheckState>;
  stop(): void;
}

interface PasswordCheckOptions {
  role: PasswordRole;
  /** Whether the field may stay empty, which keeps the current password. */
  isOptional?: boolean;
  onChange(state: PasswordCheckState): void;
}

const CHECK_DELAY_MS = 500;

interface StrengthResponse {
  isStrong: boolean;
  /** The rules that a weak password breaks. Undefined if the platform has not checked the password. */
  brokenRules?: string[];
}

export async function fetchPasswordStrength(KIV: Kiv, password: string, role: PasswordRole): Promise<StrengthResponse> {
  const response = await KIV.ajaxRest<Record<string, unknown>>({
    searchPath: "password/_validatestrength",
    ajax: { options: { method: "POST" }, data: { password, role } },
    bypassCheckResponse: true,
    handlesNoResponse: true,
  });
  if (response.result === "OK") return { isStrong: true };
  const brokenEntries = Object.entries(response.return ?? {}).filter(([, value]) => !empty(value));
  return { isStrong: false, brokenRules: response.return ? brokenEntries.map(([name]) => name) : undefined };
}

/** Checks a password with the platform while the user types. Ignores responses for previous texts. */
export function createPasswordCheck(
  KIV: Kiv,
  { role, isOptional = false, onChange }: PasswordCheckOptions,
): PasswordCheck {
  const uncheckedRules = getPasswordRules(KIV, role);
  const initialState = { rules: uncheckedRules, isChecking: false, isAccepted: isOptional, hasCheckFailed: false };
  let state: PasswordCheckState = initialState;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let currentPassword = "";
  let resultPromise: Promise<PasswordCheckState> | undefined;

  const setState = (nextState: PasswordCheckState) => {
    state = nextState;
    onChange(nextState);
  };

  async function fetchState(password: string): Promise<PasswordCheckState> {
    const { isStrong, brokenRules }: StrengthResponse = await fetchPasswordStrength(KIV, password, role).catch(() => ({
      isStrong: false,
    }));
    const hasCheckFailed = !isStrong && !brokenRules;
    const rules = hasCheckFailed ? uncheckedRules : markRules(uncheckedRules, brokenRules ?? []);
    // Accepts passwords that only break a hidden rule, such as that about previous passwords. The platform explains
    // that rule when it refuses the password.
    const isAccepted = isStrong || (!hasCheckFailed && rules.every(({ check }) => check === "OK"));
    return { rules, isChecking: false, isAccepted, hasCheckFailed };
  }

  function cancelCheck(): void {
    clearTimeout(timer);
    resultPromise = undefined;
  }

  function checkNow(): Promise<PasswordCheckState> {
    cancelCheck();
    setState({ ...state, isChecking: true, hasCheckFailed: false });
    const newResultPromise = fetchState(currentPassword);
    resultPromise = newResultPromise;
    void newResultPromise.then((result) => resultPromise === newResultPromise && setState(result));
    return newResultPromise;
  }

  return {
    get state() {
      return state;
    },
    setPassword(password) {
      cancelCheck();
      currentPassword = password;
      if (!password || (isOptional && !password.trim())) return setState(initialState);
      setState({ ...state, isChecking: false, isAccepted: false, hasCheckFailed: false });
      timer = setTimeout(checkNow, CHECK_DELAY_MS);
    },
    checkNow,
    getResult: () => (resultPromise && !state.hasCheckFailed ? resultPromise : checkNow()),
    stop: cancelCheck,
  };
}
