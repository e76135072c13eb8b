import { useEffect, useId, useRef, useState } from "react";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { phraseKeys, t } from "../../../phrases/translator.ts";
import { FieldFrame } from "../form/field-frame.tsx";
import { type NamedPasswordRule, type PasswordRole, signedInRole } from "./rules.ts";
import { checkPassword } from "./strength.ts";
import "./password-field.css";

export interface PasswordFieldProps {
  value: string;
  onChange(password: string): void;
  label: string;
  /** Says what leaving it empty means. */
  hint?: string;
  error?: string;
  /** That of the signed-in user unless given. */
  role?: PasswordRole;
  /** Empty keeps the password that there is. */
  isOptional?: boolean;
  isLocked?: boolean;
  /** Whether the platform takes the text that stands in the field now. */
  onVerdict(isAccepted: boolean): void;
}

/** What the colours say, for those who do not see them. */
const [MET, NOT_MET] = phraseKeys(["KIV Password Rule Met", "KIV Password Rule Not Met"]);

const marks = {
  OK: { icon: "CheckSolid", text: MET },
  ERROR: { icon: "XmarkSolid", text: NOT_MET },
  INIT: { icon: undefined, text: "" },
} as const;

function Rule({ rule }: { rule: NamedPasswordRule }) {
  const { icon, text } = marks[rule.check];
  return (
    <li className={`qv-password-hints-list__item qv-password-hints-list__item--${rule.check}`}>
      {icon ? <UiIcon name={icon} size="small" /> : <span aria-hidden="true">•</span>}
      {rule.label}
      {text && <span className="qv-visually-hidden"> {t(text)}</span>}
    </li>
  );
}

/** The platform's opinion of the text in the field, also after the form has emptied it by itself. */
function usePasswordCheck(props: PasswordFieldProps) {
  const KIV = useKiv();
  const latest = useRef(props);
  latest.current = props;
  const { value } = props;
  const [check] = useState(() =>
    checkPassword(KIV, {
      role: props.role ?? signedInRole(KIV),
      mayBeEmpty: props.isOptional,
      onChange(state) {
        show(state);
        latest.current.onVerdict(state.isAccepted);
      },
    }),
  );
  const [state, show] = useState(check.state);
  const checked = useRef("");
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
  return { state, askAgain: check.askAgain };
}

/** A new password with the clinic's rules, each marked as soon as the platform has looked at what was typed. */
export function PasswordField(props: PasswordFieldProps) {
  const { value, label, hint, error, isOptional = false, isLocked } = props;
  const { state, askAgain } = usePasswordCheck(props);
  const { rules, isUnanswered } = state;
  const [isShown, setShown] = useState(false);
  const rulesId = useId();
  return (
    <FieldFrame name="password" label={label} isRequired={!isOptional} error={error}>
      {({ describedBy, ...attributes }) => (
        <>
          <div className="qv-input-group">
            <input
              {...attributes}
              className="qv-input"
              type={isShown ? "text" : "password"}
              autoComplete="new-password"
              autoCapitalize="none"
              spellCheck={false}
              disabled={isLocked}
              value={value}
              onChange={(event) => props.onChange(event.target.value)}
              aria-describedby={[describedBy, rulesId].filter(Boolean).join(" ")}
              data-e2eid="password-input"
            />
            <button
              type="button"
              className="qv-link qv-input-group__action"
              aria-pressed={isShown}
              onClick={() => setShown(!isShown)}
              data-e2eid="show-hide-password"
            >
              {t("Show")}
            </button>
          </div>
          {isUnanswered && !error && (
            <div className="qv-input-error" role="alert">
              {t("KIV Password Not Checked")}{" "}
              <button type="button" className="qv-link" onClick={askAgain}>
                {t("Retry")}
              </button>
            </div>
          )}
          <div id={rulesId} className="qv-password-hints">
            {hint && <p>{hint}</p>}
            {rules.length > 0 && <p>{t("Kiv Password Should Contain")}</p>}
            <ul className="qv-password-hints-list">
              {rules.map((rule) => (
                <Rule key={rule.name} rule={rule} />
              ))}
            </ul>
          </div>
        </>
      )}
    </FieldFrame>
  );
}
