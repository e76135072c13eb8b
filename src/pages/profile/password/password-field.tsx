import { useId, useState } from "react";
import { UiIcon } from "../../../kit/index.ts";
import { phraseKeys, t } from "../../../phrases/translator.ts";
import { FieldFrame } from "../form/field-frame.tsx";
import type { NewPassword } from "./new-password.ts";
import type { NamedPasswordRule } from "./rules.ts";
import "./password-field.css";

interface PasswordFieldProps {
  password: NewPassword;
  label: string;
  /** Above the clinic's rules. */
  rulesTitle?: string;
  /** Says what leaving it empty means. */
  hint?: string;
  error?: string;
  isLocked?: boolean;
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

/** A new password with the clinic's rules, each marked as soon as the platform has looked at what was typed. */
export function PasswordField(props: PasswordFieldProps) {
  const { password, label, rulesTitle = t("Kiv Password Should Contain"), hint, error, isLocked } = props;
  const { text, change, state, isOptional, askAgain } = password;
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
              value={text}
              onChange={(event) => change(event.target.value)}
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
            {rules.length > 0 && <p>{rulesTitle}</p>}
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
