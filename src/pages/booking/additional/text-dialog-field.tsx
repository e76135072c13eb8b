import { type ReactNode, useId, useState } from "react";
import { UiButton, UiDialog, UiIcon, UiTextArea, useKiv } from "../../../kit/index.ts";
import { FieldError } from "../../../kit/inputs/use-field.tsx";
import type { BookingField } from "../../../scheduling/store/index.ts";
import { ContentDialog } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { FieldHeading, getErrorText } from "../summary/field-texts.tsx";

interface TextDialogFieldProps {
  field: BookingField;
  title: string;
  /** Shown while there is no text. */
  emptyText: string;
  dialogTitle: string;
  /** An additional class of the row that opens the dialog. */
  rowClass: string;
  onChange: (text: string) => void;
}

/**
 * A field for a longer text, which the user types in a dialog. Each change goes into the booking form at once, so the
 * text also remains if the user closes the dialog, goes back or reloads the page.
 */
export function TextDialogField({
  field,
  title,
  emptyText,
  dialogTitle,
  rowClass,
  onChange,
}: TextDialogFieldProps): ReactNode {
  const KIV = useKiv();
  const id = useId();
  const currentText = String(field.data ?? "");
  const error = getErrorText(field);
  const [isOpen, setOpen] = useState(false);
  const [isChanged, setIsChanged] = useState(false);
  const close = () => setOpen(false);
  const handleChange = (text: string) => {
    setIsChanged(true);
    onChange(text);
  };
  return (
    <div id={field.id} className="qv-summary__field">
      <FieldHeading id={`${id}title`} isRequired={field.required}>
        {title}
      </FieldHeading>
      <button
        type="button"
        className={`qv-summary__row ${error ? "qv-summary__row--error " : ""}${rowClass}`}
        aria-haspopup="dialog"
        aria-labelledby={`${id}title ${id}text`}
        aria-describedby={error ? `${id}error` : undefined}
        onClick={() => setOpen(true)}
      >
        <span id={`${id}text`} className="qv-summary__row-text">
          {currentText ? (
            <span className="qv-summary__written">{currentText}</span>
          ) : (
            <span className="qv-summary__prompt">{emptyText}</span>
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
          value={currentText}
          onChange={handleChange}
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
