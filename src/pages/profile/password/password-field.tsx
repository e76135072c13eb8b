/*
 * Renders the input for a new password, a button that reveals the text, and the list of the
 * clinic's rules with their marks. The text and the result of the check belong to the
 * `NewPassword` object that the parent passes in; the field itself only remembers whether the text
 * is shown. Typing calls `change`, and the new state comes back through the props and marks the
 * rules.
 */
import { useId, useState } from "react";
import { UiIcon } from "../../../kit/index.ts";
import { declareTranslationKeys, t } from "../../../translations/translator.ts";
import { FieldFrame } from "../form/field-frame.tsx";
import type { NamedPasswordRule } from "./password-rules.ts";
import type { NewPassword } from "./use-new-password.ts";
import "./password-field.css";

interface PasswordFieldProps {
  /**
   * Must come from the parent, which thereby can read the text and its result when the form is
   * saved.
   */
  password: NewPassword;
  label: string;
  /** Title above the clinic's password rules. */
  rulesTitle?: string;
  /** Explains what happens if the field stays empty. */
  hint?: string;
  /**
   * While it is set, the notice about a failed check and its retry button are hidden.
   */
  error?: string;
  /**
   * Disables the input only; the button that reveals the text still works.
   */
  isLocked?: boolean;
}

/** Keys of texts for screen readers, which cannot read the icons and colours. */
const [RULE_MET_TEXT_KEY, RULE_NOT_MET_TEXT_KEY] = declareTranslationKeys([
  "KIV Password Rule Met",
  "KIV Password Rule Not Met",
]);

/**
 * Has one entry for each value of `check`. "INIT" has no icon and an empty text, so an unchecked
 * rule shows a plain bullet and says nothing more to a screen reader.
 */
const RULE_MARKS = {
  OK: { icon: "CheckSolid", text: RULE_MET_TEXT_KEY },
  ERROR: { icon: "XmarkSolid", text: RULE_NOT_MET_TEXT_KEY },
  INIT: { icon: undefined, text: "" },
} as const;

function PasswordRuleItem({ rule }: { rule: NamedPasswordRule }) {
  const { icon, text } = RULE_MARKS[rule.check];
  return (
    <li className={`qv-password-hints-list__item qv-password-hints-list__item--${rule.check}`}>
      {icon ? <UiIcon name={icon} size="small" /> : <span aria-hidden="true">•</span>}
      <span>{rule.label}</span>
      {text && <span className="qv-visually-hidden">{` ${t(text)}`}</span>}
    </li>
  );
}

/**
 * A field for a new password with the clinic's rules. Each rule is marked after the platform has checked the typed
 * text.
 */
export function PasswordField(props: PasswordFieldProps) {
  // The default title is translated at each rendering, not once when the module loads.
  const { password, label, rulesTitle = t("Kiv Password Should Contain"), hint, error, isLocked } = props;
  const { text, change, state, isOptional, retryCheck } = password;
  const { rules, hasCheckFailed } = state;
  const [isShown, setIsShown] = useState(false);
  // Connects the input with the rules through `aria-describedby`, next to the description that
  // `FieldFrame` supplies. `useId` keeps the id unique if several fields are on one page.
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
              onClick={() => setIsShown(!isShown)}
              data-e2eid="show-hide-password"
            >
              {t("Show")}
            </button>
          </div>
          {hasCheckFailed && !error && (
            <div className="qv-input-error" role="alert">
              {t("KIV Password Not Checked")}{" "}
              <button type="button" className="qv-link" onClick={retryCheck}>
                {t("Retry")}
              </button>
            </div>
          )}
          <div id={rulesId} className="qv-password-hints">
            {hint && <p>{hint}</p>}
            {rules.length > 0 && <p>{rulesTitle}</p>}
            <ul className="qv-password-hints-list">
              {rules.map((rule) => (
                <PasswordRuleItem key={rule.name} rule={rule} />
              ))}
            </ul>
          </div>
        </>
      )}
    </FieldFrame>
  );
}
