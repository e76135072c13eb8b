import { useEffect, useState } from "react";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { type PasswordRole, signedInRole } from "./rules.ts";
import { checkPassword, type PasswordState } from "./strength.ts";

export interface NewPassword {
  text: string;
  change(password: string): void;
  state: PasswordState;
  /** Empty keeps the password that there is. */
  isOptional: boolean;
  askAgain(): void;
  /** What keeps the text of this moment from being saved. */
  problem(): Promise<string | undefined>;
}

interface Options {
  /** That of the signed-in user unless given. */
  role?: PasswordRole;
  isOptional?: boolean;
}

/** What stands in a `PasswordField`, which no draft keeps, and what the platform says of it. */
export function useNewPassword({ role, isOptional = false }: Options = {}): NewPassword {
  const KIV = useKiv();
  const [text, setText] = useState("");
  const [check] = useState(() =>
    checkPassword(KIV, {
      role: role ?? signedInRole(KIV),
      mayBeEmpty: isOptional,
      onChange: (judged) => showState(judged),
    }),
  );
  const [state, showState] = useState(check.state);
  useEffect(() => check.stop, [check]);
  return {
    text,
    change(password) {
      setText(password);
      check.type(password);
    },
    state,
    isOptional,
    askAgain: () => void check.ask(),
    async problem() {
      if (!text.trim()) return isOptional ? undefined : t("Kiv Password Missing");
      const { isAccepted, isUnanswered } = await check.verdict();
      if (isUnanswered) return t("Kiv Password Check Failed");
      return isAccepted ? undefined : t("Kiv Password Not Accepted");
    },
  };
}
