/*
 * Copies the text of another element on the page, found by its selector at the moment of the
 * click, and calls `onCopied` only if the copy succeeded.
 */
import { UiIcon } from "../../../../kit/index.ts";
import { t } from "../../../../translations/translator.ts";
import { copyText } from "../../../../utilities/copy-text.ts";

interface NoteCopyButtonProps {
  copiedElementSelector: string;
  /**
   * Reaches the button as `aria-disabled` and not as the native attribute, so it can still take
   * focus and the click handler has to check the flag itself.
   */
  disabled: boolean;
  onCopied: () => void;
}

const getElementText = (element: HTMLElement | null): string =>
  // biome-ignore lint/performance/useDomNodeTextContent: `textContent` would lose the line breaks
  element instanceof HTMLTextAreaElement ? element.value : (element?.innerText ?? "");

export function NoteCopyButton({ copiedElementSelector, disabled, onCopied }: NoteCopyButtonProps) {
  const copy = async () => {
    // A selector that matches nothing gives an empty text here, not an error.
    const text = getElementText(document.querySelector<HTMLElement>(copiedElementSelector));
    if (await copyText(text, t("KIV Copy Note"))) onCopied();
  };
  return (
    <button
      type="button"
      className={`ui-square-button copyButton${disabled ? " qv-pointer-disabled" : ""}`}
      data-clipboard-target={copiedElementSelector}
      aria-label={t("KIV Copy Note")}
      aria-disabled={disabled || undefined}
      onClick={() => !disabled && void copy()}
    >
      <UiIcon name="CopyLight" size="medium" />
    </button>
  );
}
