import type { Kiv } from "../../../core/kiv.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { markRules, type NamedPasswordRule, type PasswordRole, passwordRules } from "./rules.ts";

export interface PasswordState {
  rules: NamedPasswordRule[];
  isChecking: boolean;
  /** The platform has accepted the very text that stands in the field, or the field may stay empty and is. */
  isAccepted: boolean;
}

export interface PasswordCheck {
  readonly state: PasswordState;
  /** To be told of every key. */
  type(password: string): void;
  /** Back to an empty field, as after a saved password. */
  reset(): void;
  stop(): void;
}

interface Options {
  role: PasswordRole;
  /** An empty field keeps the present password. */
  mayBeEmpty?: boolean;
  onChange(state: PasswordState): void;
}

const DELAY = 500;

export async function validateStrength(
  KIV: Kiv,
  password: string,
  role: PasswordRole,
): Promise<{ isStrong: boolean; broken?: string[] }> {
  const answer = await KIV.ajaxRest<Record<string, unknown>>({
    searchPath: "password/_validatestrength",
    ajax: { options: { method: "POST" }, data: { password, role } },
    bypassCheckResponse: true,
  });
  if (answer.result === "OK") return { isStrong: true };
  const broken = Object.entries(answer.return ?? {}).filter(([, value]) => !empty(value));
  return { isStrong: false, broken: answer.return ? broken.map(([name]) => name) : undefined };
}

/** Asks the platform about a password while it is typed. Only the answer for the text now in the field counts. */
export function checkPassword(KIV: Kiv, { role, mayBeEmpty = false, onChange }: Options): PasswordCheck {
  const untested = passwordRules(KIV, role);
  const start = { rules: untested, isChecking: false, isAccepted: mayBeEmpty };
  let state: PasswordState = start;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let current = {};

  const show = (next: PasswordState) => {
    state = next;
    onChange(next);
  };
  const rulesAfter = (broken: readonly string[] | undefined) =>
    markRules(untested, broken ?? untested.map(({ name }) => name));

  async function ask(password: string): Promise<void> {
    const question = {};
    current = question;
    show({ ...state, isChecking: true });
    const answer = await validateStrength(KIV, password, role).catch(() => ({ isStrong: false, broken: undefined }));
    if (current !== question) return;
    const rules = rulesAfter(answer.isStrong ? [] : answer.broken);
    show({ rules, isChecking: false, isAccepted: answer.isStrong });
  }

  function forget(): void {
    clearTimeout(timer);
    current = {};
  }

  return {
    get state() {
      return state;
    },
    type(password) {
      forget();
      if (mayBeEmpty && !password.trim()) {
        show(start);
        return;
      }
      show({ ...state, isChecking: false, isAccepted: false });
      timer = setTimeout(() => void ask(password), DELAY);
    },
    reset() {
      forget();
      show(start);
    },
    stop: forget,
  };
}
