import { useEffect, useId, useRef, useState } from "react";
import { phraseKeys, t } from "../../phrases/translator.ts";
import { UiIcon } from "../display/icon.tsx";
import type { UiIconName } from "../display/icons.ts";
import { UiSpinner } from "../display/spinner.tsx";
import { UiText } from "../display/text.tsx";
import type { UiColor } from "../theme/theme.ts";
import { useField } from "./field.tsx";
import { useInputStyles } from "./input-styles.ts";
import "./password-rules-input.css";

const DELAY = 500;
const LEAST_LETTERS = 3;

export interface PasswordRule {
  label: string;
  check: "OK" | "ERROR" | "INIT";
}

interface UiPasswordRulesInputProps {
  /** Called at every key, before the delayed report: what was reported so far is no longer what the user typed. */
  onEdit?: () => void;
  /** Called with the password half a second after the last key, and at once when the user leaves the input. */
  onChange?: (password: string) => void;
  /** Called when there is nothing left to check. */
  resetRules?: () => void;
  rules?: readonly PasswordRule[];
  loading?: boolean;
  placeholder?: string;
}

/** What the colours say, for those who do not see them. */
const [MET, NOT_MET] = phraseKeys(["KIV Password Rule Met", "KIV Password Rule Not Met"]);

const marks: Record<PasswordRule["check"], { name: UiIconName; color: UiColor; text: string }> = {
  OK: { name: "SquareCheckSolid", color: "success", text: MET },
  ERROR: { name: "SquareXmarkSolid", color: "danger", text: NOT_MET },
  INIT: { name: "SquareSolid", color: "text_light", text: "" },
};

export function UiPasswordRulesInput(props: UiPasswordRulesInputProps) {
  const { rules = [], loading, placeholder = "" } = props;
  const styles = useInputStyles();
  const [shown, setShown] = useState(false);
  const reports = useReports(props);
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
              const mark = marks[check] ?? marks.INIT;
              return (
                <li key={label} style={{ color: `var(--ui-ink-${mark.color})` }}>
                  <UiIcon name={mark.name} size="micro" />
                  <UiText size="medium">{label}</UiText>
                  {mark.text && <span className="qv-visually-hidden">{t(mark.text)}</span>}
                </li>
              );
            })}
          </ul>
        )}
      </div>
      <div className="ui-input__box" style={styles.box}>
        <input
          type={shown ? "text" : "password"}
          className="ui-input__field"
          style={styles.field}
          placeholder={placeholder}
          autoComplete="new-password"
          autoCapitalize="none"
          spellCheck={false}
          onChange={(event) => reports.change(event.target.value)}
          onBlur={reports.flush}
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
          aria-label={t(shown ? "KIV Hide Password" : "KIV Show Password")}
          onClick={() => setShown(!shown)}
        >
          <UiIcon name={shown ? "EyeSlashSolid" : "EyeSolid"} color="primary" size="ml" />
        </button>
      </div>
    </div>
  );
}

/** Tells the page of the typed password, never leaving it with one that is no longer there. */
function useReports(props: Pick<UiPasswordRulesInputProps, "onEdit" | "onChange" | "resetRules">) {
  const latest = useRef(props);
  latest.current = props;
  const [reports] = useState(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let waiting: string | undefined;
    let reported = "";

    const flush = () => {
      clearTimeout(timer);
      if (waiting === undefined) return;
      const text = waiting;
      waiting = undefined;
      reported = text.length < LEAST_LETTERS ? "" : text;
      const { onChange, resetRules } = latest.current;
      if (!reported && resetRules) resetRules();
      else onChange?.(text);
    };
    return {
      flush,
      stop: () => clearTimeout(timer),
      change(text: string) {
        latest.current.onEdit?.();
        clearTimeout(timer);
        waiting = text;
        if (!text || text.length >= LEAST_LETTERS) timer = setTimeout(flush, DELAY);
        else if (reported) flush();
        else waiting = undefined;
      },
    };
  });
  useEffect(() => reports.stop, [reports]);
  return reports;
}
