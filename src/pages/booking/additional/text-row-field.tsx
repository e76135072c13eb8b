import { type ReactNode, useId, useState } from "react";
import { UiButton, UiDialog, UiIcon, UiTextArea, useKiv } from "../../../kit/index.ts";
import { FieldError } from "../../../kit/inputs/field.tsx";
import { t } from "../../../phrases/translator.ts";
import { ContentDialog } from "../../../shell/components/index.ts";
import type { BookingField } from "../../../visit/store/index.ts";
import { errorOf, FieldTitle } from "../summary/field-texts.tsx";

interface TextRowFieldProps {
  field: BookingField;
  title: string;
  /** Stands in the row before the text. */
  prompt: string;
  dialogTitle: string;
  /** Class of the row, beside which the dialog opens inside a frame. */
  openerClass: string;
  onChange: (text: string) => void;
}

/**
 * A longer text, written in a dialog and shown in the page as a row. It counts as it is typed: whoever closes the dialog,
 * goes back or loads the page anew believes that it is written.
 */
export function TextRowField({
  field,
  title,
  prompt,
  dialogTitle,
  openerClass,
  onChange,
}: TextRowFieldProps): ReactNode {
  const KIV = useKiv();
  const id = useId();
  const written = String(field.data ?? "");
  const error = errorOf(field);
  const [isOpen, setOpen] = useState(false);
  const [isChanged, setChanged] = useState(false);
  const close = () => setOpen(false);
  const change = (text: string) => {
    setChanged(true);
    onChange(text);
  };
  return (
    <div id={field.id} className="qv-summary__field">
      <FieldTitle id={`${id}title`} isRequired={field.required}>
        {title}
      </FieldTitle>
      <button
        type="button"
        className={`qv-summary__row ${error ? "qv-summary__row--error " : ""}${openerClass}`}
        aria-haspopup="dialog"
        aria-labelledby={`${id}title ${id}text`}
        aria-describedby={error ? `${id}error` : undefined}
        onClick={() => setOpen(true)}
      >
        <span id={`${id}text`} className="qv-summary__row-text">
          {written ? (
            <span className="qv-summary__written">{written}</span>
          ) : (
            <span className="qv-summary__prompt">{prompt}</span>
          )}
        </span>
        <UiIcon name="ChevronRightSolid" color="text_light" size="medium" />
      </button>
      {error && <FieldError id={`${id}error`}>{error}</FieldError>}
      <ContentDialog
        KIV={KIV}
        open={isOpen}
        title={dialogTitle}
        fullScreen={KIV.config.isMobile()}
        showCloseButton
        onClose={close}
      >
        <UiTextArea
          autoFocus
          label={`${dialogTitle}${field.required ? " *" : ""}`}
          placeholder={dialogTitle}
          value={written}
          onChange={change}
        />
        <UiDialog.Footer>
          <UiButton disabled={!isChanged} onClick={close}>
            {t("Insert")}
          </UiButton>
        </UiDialog.Footer>
      </ContentDialog>
    </div>
  );
}
