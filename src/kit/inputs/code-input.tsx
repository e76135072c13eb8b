import { type ClipboardEvent, type Ref, useEffect, useId, useRef, useState } from "react";
import { t } from "../../translations/translator.ts";
import "./code-input.css";

interface UiCodeInputProps {
  /** Ref of a hidden input whose `value` is always the current code. */
  ref?: Ref<HTMLInputElement>;
  length?: number;
  defaultValue?: string;
  onChange?: (code: string) => void;
  /** Focuses the first digit, for pages whose only purpose is the code. */
  focusOnMount?: boolean;
}

export function UiCodeInput({ ref, length = 6, defaultValue = "", onChange, focusOnMount }: UiCodeInputProps) {
  const [digits, setDigits] = useState<string[]>(() => Array.from({ length }, (_, index) => defaultValue[index] ?? ""));
  const digitInputs = useRef<(HTMLInputElement | null)[]>([]);
  const id = useId();
  useEffect(() => {
    if (focusOnMount) digitInputs.current[0]?.focus({ preventScroll: true });
  }, [focusOnMount]);

  const enterDigits = (index: number, typed: string) => {
    const newDigits = [...digits];
    if (typed)
      for (const [offset, digit] of [...typed.slice(0, length - index)].entries()) newDigits[index + offset] = digit;
    else newDigits[index] = "";
    setDigits(newDigits);
    onChange?.(newDigits.join(""));
    if (!typed) return;
    const nextInput = digitInputs.current[index + typed.length];
    if (nextInput) nextInput.focus();
    else digitInputs.current[length - 1]?.blur();
  };

  const change = (index: number, text: string) => {
    // Removes the old digit if the user types another digit next to it.
    const typed = text.length === 2 && digits[index] ? text.replace(digits[index], "") : text;
    if (/^\d*$/.test(typed)) enterDigits(index, typed);
  };

  const createPasteHandler = (index: number) => (event: ClipboardEvent) => {
    event.preventDefault();
    const code = event.clipboardData.getData("text").replace(/\D/g, "");
    if (code) enterDigits(index, code.slice(0, length - index));
  };

  return (
    <fieldset className="ui-code" aria-labelledby={`${id}legend`}>
      <legend id={`${id}legend`} className="qv-visually-hidden">
        {t("KIV Code Input")}
      </legend>
      <input ref={ref} type="hidden" value={digits.join("")} />
      {digits.map((digit, index) => (
        <input
          // biome-ignore lint/suspicious/noArrayIndexKey: each input belongs to a fixed position of the code
          key={index}
          ref={(input) => {
            digitInputs.current[index] = input;
          }}
          className="ui-code__box"
          type="text"
          inputMode="numeric"
          // Phones offer the code from a text message in the first input and fill in all digits from there.
          autoComplete={index === 0 ? "one-time-code" : "off"}
          aria-label={t("KIV Code Input Digit", [index + 1, length])}
          value={digit}
          // Uses `onInput`, because `onChange` ignores the same digit typed again.
          onInput={(event) => change(index, event.currentTarget.value)}
          onPaste={createPasteHandler(index)}
          onKeyDown={(event) => event.key === "Backspace" && !digit && digitInputs.current[index - 1]?.focus()}
          onFocus={(event) => event.target.select()}
        />
      ))}
    </fieldset>
  );
}
