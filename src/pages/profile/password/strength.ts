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
  /** Asks about the text in the field without waiting for another key. */
  ask(): Promise<PasswordState>;
  /** What holds of that text, also for whoever saves faster than the check while typing. */
  verdict(): Promise<PasswordState>;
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
  let latest = "";
  let answer: Promise<PasswordState> | undefined;

  const show = (next: PasswordState) => {
    state = next;
    onChange(next);
  };

  async function judge(password: string): Promise<PasswordState> {
    const { isStrong, broken }: Verdict = await validateStrength(KIV, password, role).catch(() => ({
      isStrong: false,
    }));
    const isUnanswered = !isStrong && !broken;
    const rules = isUnanswered ? untested : markRules(untested, broken ?? []);
    // A rule that is not shown, such as one about earlier passwords, is explained by the platform when it refuses.
    const isAccepted = isStrong || (!isUnanswered && rules.every(({ check }) => check === "OK"));
    return { rules, isChecking: false, isAccepted, isUnanswered };
  }

  function forget(): void {
    clearTimeout(timer);
    answer = undefined;
  }

  function ask(): Promise<PasswordState> {
    forget();
    show({ ...state, isChecking: true, isUnanswered: false });
    const asked = judge(latest);
    answer = asked;
    void asked.then((judged) => answer === asked && show(judged));
    return asked;
  }

  return {
    get state() {
      return state;
    },
    type(password) {
      forget();
      latest = password;
      if (!password || (mayBeEmpty && !password.trim())) return show(start);
      show({ ...state, isChecking: false, isAccepted: false, isUnanswered: false });
      timer = setTimeout(ask, DELAY);
    },
    ask,
    verdict: () => (answer && !state.isUnanswered ? answer : ask()),
    stop: forget,
  };
}
