import type { Kiv } from "../../../core/kiv.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { markRules, type NamedPasswordRule, type PasswordRole, passwordRules } from "./rules.ts";

export interface PasswordState {
  rules: NamedPasswordRule[];
  isChecking: boolean;
  /** The very text that stands in the field meets the rules, or the field may stay empty and is. */
  isAccepted: boolean;
  /** The platform could not be asked, so nothing is known about the text. */
  isUnanswered: boolean;
}

export interface PasswordCheck {
  readonly state: PasswordState;
  /** To be told of every key. */
  type(password: string): void;
  /** Back to an empty field, as after a saved password. */
  reset(): void;
  /** Asks once more about the text in the field. */
  askAgain(): void;
  stop(): void;
}

interface Options {
  role: PasswordRole;
  /** An empty field keeps the present password. */
  mayBeEmpty?: boolean;
  onChange(state: PasswordState): void;
}

const DELAY = 500;

interface Verdict {
  isStrong: boolean;
  /** The rules that a weak password breaks; nothing when the platform gave no verdict. */
  broken?: string[];
}

export async function validateStrength(KIV: Kiv, password: string, role: PasswordRole): Promise<Verdict> {
  const answer = await KIV.ajaxRest<Record<string, unknown>>({
    searchPath: "password/_validatestrength",
    ajax: { options: { method: "POST" }, data: { password, role } },
    bypassCheckResponse: true,
    handlesNoAnswer: true,
  });
  if (answer.result === "OK") return { isStrong: true };
  const broken = Object.entries(answer.return ?? {}).filter(([, value]) => !empty(value));
  return { isStrong: false, broken: answer.return ? broken.map(([name]) => name) : undefined };
}

/** Asks the platform about a password while it is typed. Only the answer for the text now in the field counts. */
export function checkPassword(KIV: Kiv, { role, mayBeEmpty = false, onChange }: Options): PasswordCheck {
  const untested = passwordRules(KIV, role);
  const start = { rules: untested, isChecking: false, isAccepted: mayBeEmpty, isUnanswered: false };
  let state: PasswordState = start;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let current = {};
  let latest = "";

  const show = (next: PasswordState) => {
    state = next;
    onChange(next);
  };

  async function ask(password: string): Promise<void> {
    const question = {};
    current = question;
    show({ ...state, isChecking: true, isUnanswered: false });
    const { isStrong, broken }: Verdict = await validateStrength(KIV, password, role).catch(() => ({
      isStrong: false,
    }));
    if (current !== question) return;
    const isUnanswered = !isStrong && !broken;
    const rules = isUnanswered ? untested : markRules(untested, broken ?? []);
    // A rule that is not shown, such as one about earlier passwords, is explained by the platform when it refuses.
    const isAccepted = isStrong || (!isUnanswered && rules.every(({ check }) => check === "OK"));
    show({ rules, isChecking: false, isAccepted, isUnanswered });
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
      latest = password;
      if (mayBeEmpty && !password.trim()) {
        show(start);
        return;
      }
      show({ ...state, isChecking: false, isAccepted: false, isUnanswered: false });
      timer = setTimeout(() => void ask(password), DELAY);
    },
    reset() {
      forget();
      show(start);
    },
    askAgain: () => void ask(latest),
    stop: forget,
  };
}
