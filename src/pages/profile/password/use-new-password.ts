import { useEffect, useState } from "react";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { createPasswordCheck, type PasswordCheckState } from "./password-check.ts";
import { getSignedInRole, type PasswordRole } from "./password-rules.ts";

export interface NewPassword {
  text: string;
  change(password: string): void;
  state: PasswordCheckState;
  /** Whether the field may stay empty, which keeps the current password. */
  isOptional: boolean;
  retryCheck(): void;
  /** Returns why the current text cannot be saved, or undefined if it is valid. */
  getError(): Promise<string | undefined>;
}

interface NewPasswordOptions {
  /** Default: the role of the signed-in user. */
  role?: PasswordRole;
  isOptional?: boolean;
}

/** Holds the text of a `PasswordField` and the result of its check. The text is never saved as a draft. */
export function useNewPassword({ role, isOptional = false }: NewPasswordOptions = {}): NewPassword {
  const KIV = useKiv();
  const [text, setText] = useState("");
  const [passwordCheck] = useState(() =>
    createPasswordCheck(KIV, {
      role: role ?? getSignedInRole(KIV),
      isOptional,
      onChange: (nextState) => setState(nextState),
    }),
  );
  const [state, setState] = useState(passwordCheck.state);
  useEffect(() => passwordCheck.stop, [passwordCheck]);
  return {
    text,
    change(password) {
      setText(password);
      passwordCheck.setPassword(password);
    },
    state,
    isOptional,
    retryCheck: () => void passwordCheck.checkNow(),
    async getError() {
      if (!text.trim()) return isOptional ? undefined : t("Kiv Password Missing");
      const { isAccepted, hasCheckFailed } = await passwordCheck.getResult();
      if (hasCheckFailed) return t("Kiv Password Check Failed");
      return isAccepted ? undefined : t("Kiv Password Not Accepted");
    },
  };
}
