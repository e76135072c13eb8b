import { useEffect, useRef, useState } from "react";
import { UiPasswordRulesInput, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { type PasswordRole, signedInRole } from "./rules.ts";
import { checkPassword } from "./strength.ts";

export interface PasswordFieldProps {
  value: string;
  onChange(password: string): void;
  label: string;
  /** That of the signed-in user unless given. */
  role?: PasswordRole;
  /** Empty keeps the password that there is. */
  isOptional?: boolean;
  isLocked?: boolean;
  /** Whether the platform takes the text that stands in the field now. */
  onVerdict(isAccepted: boolean): void;
}

export function PasswordField(props: PasswordFieldProps) {
  const { value, label, isOptional = false } = props;
  const KIV = useKiv();
  const latest = useRef(props);
  latest.current = props;
  const [check] = useState(() =>
    checkPassword(KIV, {
      role: props.role ?? signedInRole(KIV),
      mayBeEmpty: isOptional,
      onChange(state) {
        show(state);
        latest.current.onVerdict(state.isAccepted);
      },
    }),
  );
  const [state, show] = useState(check.state);
  const checked = useRef("");

  // Also a text that the form has emptied or filled in again by itself.
  useEffect(() => {
    if (value === checked.current) return;
    checked.current = value;
    if (value) check.type(value);
    else check.reset();
  }, [value, check]);
  useEffect(() => {
    latest.current.onVerdict(check.state.isAccepted);
    return check.stop;
  }, [check]);

  return (
    <UiPasswordRulesInput
      value={value}
      placeholder={label}
      heading={t("Kiv Password Should Contain")}
      rules={state.rules}
      loading={state.isChecking}
      disabled={props.isLocked}
      onEdit={(text) => {
        checked.current = text;
        props.onChange(text);
        check.type(text);
      }}
    />
  );
}
