/*
 * Renders a new-password input under a list of rules that the caller evaluates. Each keystroke
 * goes to `useDelayedChange`, which announces the edit and later reports the password through
 * `onChange` or `resetRules`; the caller answers with new `rules` and `loading`. The input is
 * uncontrolled: the browser's element holds the password, and the component's own state is only
 * whether it is shown. The timer and the pending text live in a closure, so typing alone causes no
 * render here.
 */
import { useEffect, useId, useRef, useState } from "react";
import { declareTranslationKeys, t } from "../../translations/translator.ts";
import { UiIcon } from "../display/icon.tsx";
import type { UiIconName } from "../display/icons.ts";
import { UiSpinner } from "../display/spinner.tsx";
import { UiText } from "../display/text.tsx";
import type { UiColor } from "../theme/theme.ts";
import { useField } from "./use-field.tsx";
import { useInputStyles } from "./use-input-styles.ts";
import "./password-rules-input.css";

const CHANGE_DELAY_MS = 500;
const MIN_PASSWORD_CHECK_LENGTH = 3;

export interface PasswordRule {
  /**
   * Also the React key of the list item, so two rules of the same input need different labels.
   */
  label: string;
  check: "OK" | "ERROR" | "INIT";
}

interface UiPasswordRulesInputProps {
  /**
   * Called at each keystroke, before the delayed `onChange`, so that the caller can ignore results for an earlier
   * password.
   */
  onEdit?: () => void;
  /**
   * Called with a password that is long enough to check, 500 ms after the last keystroke or when the input loses the
   * focus.
   */
  onChange?: (password: string) => void;
  /** Called instead of `onChange` when the password has become too short to check. */
  resetRules?: () => void;
  rules?: readonly PasswordRule[];
  loading?: boolean;
  placeholder?: string;
}

/** Texts for screen readers, which cannot convey the colours of the rules. */
const [RULE_MET_TEXT_KEY, RULE_NOT_MET_TEXT_KEY] = declareTranslationKeys([
  "KIV Password Rule Met",
  "KIV Password Rule Not Met",
]);

const RULE_MARKS: Record<PasswordRule["check"], { name: UiIconName; color: UiColor; textKey: string }> = {
  OK: { name: "SquareCheckSolid", color: "success", textKey: RULE_MET_TEXT_KEY },
  ERROR: { name: "SquareXmarkSolid", color: "danger", textKey: RULE_NOT_MET_TEXT_KEY },
  INIT: { name: "SquareSolid", color: "text_light", textKey: "" },
};

export function UiPasswordRulesInput(props: UiPasswordRulesInputProps) {
  const { rules = [], loading, placeholder = "" } = props;
  const styles = useInputStyles();
  const [isPasswordShown, setIsPasswordShown] = useState(false);
  const delayedChange = useDelayedChange(props);
  const rulesId = useId();
  const { attributes } = useField({ placeholder: placeholder || t("Password") });

  return (
    <div className="ui-password">
      <div id={rulesId} className="ui-password__rules">
        <UiText size="medium" color="text_light">
          {t("KIV New Password Must Contain")}
        </UiText>
        {rules.length > 0 && (
          <ul>
            {rules.map(({ label, check }) => {
              // A `check` value that has no entry at run time is shown like `INIT`, instead of
              // failing on `mark.name`.
              const mark = RULE_MARKS[check] ?? RULE_MARKS.INIT;
              return (
                <li key={label} style={{ color: `var(--ui-ink-${mark.color})` }}>
                  <UiIcon name={mark.name} size="micro" />
                  <UiText size="medium">{label}</UiText>
                  {mark.textKey && <span className="qv-visually-hidden">{t(mark.textKey)}</span>}
                </li>
              );
            })}
          </ul>
        )}
      </div>
      <div className="ui-input__box" style={styles.box}>
        <input
          type={isPasswordShown ? "text" : "password"}
          className="ui-input__field"
          style={styles.field}
          placeholder={placeholder}
          autoComplete="new-password"
          autoCapitalize="none"
          spellCheck={false}
          onChange={(event) => delayedChange.change(event.target.value)}
          onBlur={delayedChange.flush}
          {...attributes}
          aria-describedby={rulesId}
        />
        {loading && (
          <span className="ui-input__icon">
            <UiSpinner />
          </span>
        )}
        <button
          type="button"
          className="ui-password__eye"
          aria-label={t(isPasswordShown ? "KIV Hide Password" : "KIV Show Password")}
          onClick={() => setIsPasswordShown(!isPasswordShown)}
        >
          <UiIcon name={isPasswordShown ? "EyeSlashSolid" : "EyeSolid"} color="primary" size="ml" />
        </button>
      </div>
    </div>
  );
}

/**
 * Reports the password after a delay. If the user shortens it to one or two characters, reports that at once, so that
 * the page never uses an outdated password.
 */
function useDelayedChange(props: Pick<UiPasswordRulesInputProps, "onEdit" | "onChange" | "resetRules">) {
  // The handlers below are created once, on the first render. They read the callbacks through this
  // ref, so a timer that was started before a render still calls the callbacks of the latest one.
  const latestProps = useRef(props);
  latestProps.current = props;
  const [delayedChange] = useState(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    // Undefined means that nothing is waiting. A blur after the timer has fired therefore does not
    // report the same password twice.
    let pendingText: string | undefined;
    // The last reported password, if it was long enough. It tells whether the caller still relies
    // on a password that has to be withdrawn.
    let reportedText = "";

    const flush = () => {
      clearTimeout(timer);
      if (pendingText === undefined) return;
      const text = pendingText;
      pendingText = undefined;
      reportedText = text.length < MIN_PASSWORD_CHECK_LENGTH ? "" : text;
      const { onChange, resetRules } = latestProps.current;
      // Without `resetRules`, `onChange` also receives a text that is too short to check.
      if (!reportedText && resetRules) resetRules();
      else onChange?.(text);
    };
    return {
      flush,
      stop: () => clearTimeout(timer),
      change(text: string) {
        latestProps.current.onEdit?.();
        clearTimeout(timer);
        pendingText = text;
        // If "abc" was reported, shortening it to "ab" flushes at once. If "ab" is typed first,
        // nothing was reported yet, so the text is dropped and a later blur stays silent. An
        // emptied input waits for the timer, like a long password.
        if (!text || text.length >= MIN_PASSWORD_CHECK_LENGTH) timer = setTimeout(flush, CHANGE_DELAY_MS);
        else if (reportedText) flush();
        else pendingText = undefined;
      },
    };
  });
  // Cancels the timer on unmount, so a password that is still waiting is dropped and no callback
  // runs afterwards.
  useEffect(() => delayedChange.stop, [delayedChange]);
  return delayedChange;
}
