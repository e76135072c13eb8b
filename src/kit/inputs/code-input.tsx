import { type ClipboardEvent, type Ref, useEffect, useId, useRef, useState } from "react";
import { t } from "../../phrases/translator.ts";
import "./code-input.css";

interface UiCodeInputProps {
  /** Receives an element whose `value` is the code at any time. */
  ref?: Ref<HTMLInputElement>;
  length?: number;
  defaultValue?: string;
  onChange?: (code: string) => void;
  /** For a screen that is there for the code alone. */
  takesFocus?: boolean;
}

export function UiCodeInput({ ref, length = 6, defaultValue = "", onChange, takesFocus }: UiCodeInputProps) {
  const [digits, setDigits] = useState<string[]>(() => Array.from({ length }, (_, at) => defaultValue[at] ?? ""));
  const boxes = useRef<(HTMLInputElement | null)[]>([]);
  const id = useId();
  useEffect(() => {
    if (takesFocus) boxes.current[0]?.focus({ preventScroll: true });
  }, [takesFocus]);

  const take = (at: number, typed: string) => {
    const next = [...digits];
    if (typed) for (const [offset, digit] of [...typed.slice(0, length - at)].entries()) next[at + offset] = digit;
    else next[at] = "";
    setDigits(next);
    onChange?.(next.join(""));
    if (!typed) return;
    const following = boxes.current[at + typed.length];
    if (following) following.focus();
    else boxes.current[length - 1]?.blur();
  };

  const change = (at: number, text: string) => {
    // A full box gets its second character when the user types over it.
    const typed = text.length === 2 && digits[at] ? text.replace(digits[at], "") : text;
    if (/^\d*$/.test(typed)) take(at, typed);
  };

  const paste = (at: number) => (event: ClipboardEvent) => {
    event.preventDefault();
    const code = event.clipboardData.getData("text").replace(/\D/g, "");
    if (code) take(at, code.slice(0, length - at));
  };

  return (
    <fieldset className="ui-code" aria-labelledby={`${id}legend`}>
      <legend id={`${id}legend`} className="qv-visually-hidden">
        {t("KIV Code Input")}
      </legend>
      <input ref={ref} type="hidden" value={digits.join("")} />
      {digits.map((digit, at) => (
        <input
          // biome-ignore lint/suspicious/noArrayIndexKey: a box is its place
          key={at}
          ref={(box) => {
            boxes.current[at] = box;
          }}
          className="ui-code__box"
          type="text"
          inputMode="numeric"
          // The phone offers the code of a text message for the first box, and fills all of them from there.
          autoComplete={at === 0 ? "one-time-code" : "off"}
          aria-label={t("KIV Code Input Digit", [at + 1, length])}
          value={digit}
          // Not on change: the same digit, typed again, is none, and the next one would take its box.
          onInput={(event) => change(at, event.currentTarget.value)}
          onPaste={paste(at)}
          onKeyDown={(event) => event.key === "Backspace" && !digit && boxes.current[at - 1]?.focus()}
          onFocus={(event) => event.target.select()}
        />
      ))}
    </fieldset>
  );
}
