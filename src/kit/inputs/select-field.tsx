/*
 * Renders a button with the chosen option's label, and a dialog with an optional text filter and
 * the list of options. The list component is loaded lazily, and until it is there the dialog shows
 * only the space reserved for it. The list receives the filtered options and hands back the
 * clicked option itself, which sets the value here, closes the dialog and is then reported to the
 * caller.
 */
import { useContext, useId, useRef, useState } from "react";
import { t } from "../../translations/translator.ts";
import { UiText } from "../display/text.tsx";
import { joinClasses } from "../element-props.ts";
import { UiDialog } from "../overlays/dialog.tsx";
import { useLazyComponent } from "../use-lazy-component.ts";
import {
  lazyOptionListBox,
  MAX_FULLY_RENDERED_OPTIONS,
  OPTION_ROW_HEIGHT_PX,
  type UiOption,
} from "./lazy-option-list-box.ts";
import { UiTextInput } from "./text-input.tsx";
import { FieldContext, FieldError, useSyncedState } from "./use-field.tsx";
import "./field-rows.css";

interface UiSelectFieldProps<Option extends UiOption> {
  title?: string;
  options: readonly Option[];
  showFilter?: boolean;
  error?: string;
  value?: UiOption["value"];
  onSelect?: (option: Option) => void;
}

export function UiSelectField<Option extends UiOption>(props: UiSelectFieldProps<Option>) {
  const { title, options, showFilter = true, error, onSelect } = props;
  const [value, setValue] = useSyncedState(props.value);
  // A value without a matching option counts as no selection, and the button then shows the prompt
  // text.
  const selectedOption = options.find((option) => option.value === value);
  const [open, setOpen] = useState(false);
  const [filter, setFilter] = useState("");
  const ChoiceList = useLazyComponent(lazyOptionListBox, open, () => setOpen(false));
  const buttonRef = useRef<HTMLButtonElement>(null);
  // If there is a `labelId`, that label names the button; otherwise the hidden title does. The
  // chosen text and the prompt are read after it.
  const { labelId } = useContext(FieldContext);
  const id = useId();

  // Counts all options, not the matches, so the sizes below stay fixed during filtering: 3 options
  // reserve 123 px, 10 are capped at 180 px and 150 at 320 px. The list itself decides by the
  // matches whether it renders only visible rows.
  const isLong = options.length > MAX_FULLY_RENDERED_OPTIONS;
  // Keeps the dialog's height while the filter shortens the list, so that the rows do not move when the user wants to
  // tap one.
  const listHeight = `${Math.min(options.length * OPTION_ROW_HEIGHT_PX, isLong ? 320 : 180)}px`;

  const searchText = filter.toLowerCase();
  // The text may occur anywhere in the label, in upper or lower case: "an" finds both "Andorra"
  // and "Canada". Without a filter, the original array is passed on.
  const matchingOptions = searchText
    ? options.filter((option) => option.label.toLowerCase().includes(searchText))
    : options;

  const openDialog = () => {
    // Closing keeps the filter, so it is cleared here to start each visit with the full list.
    setFilter("");
    setOpen(true);
  };
  // Also runs when the selected option is clicked again, so `onSelect` may receive the same value
  // twice and the dialog still closes.
  const selectOption = (option: Option) => {
    setValue(option.value);
    setOpen(false);
    onSelect?.(option);
  };

  return (
    <div className="ui-field-row">
      <button
        ref={buttonRef}
        type="button"
        className={joinClasses("ui-field-box qv-choice", !!error && "ui-field-box--error")}
        aria-haspopup="dialog"
        aria-labelledby={`${labelId ?? `${id}title`} ${id}chosen ${id}prompt`}
        aria-describedby={error && `${id}error`}
        onClick={openDialog}
      >
        <span id={`${id}title`} hidden>
          {title}
        </span>
        <span
          id={`${id}chosen`}
          className={joinClasses("ui-select__chosen", !selectedOption && "ui-select__chosen--none")}
        >
          {selectedOption?.label ?? t("KIV Summary Select")}
        </span>{" "}
        <span id={`${id}prompt`} className="qv-visually-hidden">
          {t("Select")}
        </span>
      </button>
      {error && <FieldError id={`${id}error`}>{error}</FieldError>}
      <UiDialog
        open={open}
        title={title}
        label={t("Select")}
        maxHeight={isLong ? "500px" : undefined}
        onClose={() => setOpen(false)}
      >
        <UiDialog.Content>
          {showFilter && (
            <UiTextInput
              placeholder={t("Search")}
              label={t("Search")}
              icon="MagnifyingGlassLight"
              value={filter}
              onChange={setFilter}
            />
          )}
          <div style={{ minHeight: listHeight }}>
            {matchingOptions.length ? (
              ChoiceList && (
                <ChoiceList
                  options={matchingOptions}
                  selected={selectedOption}
                  onSelect={(option) => selectOption(option as Option)}
                  label={title}
                />
              )
            ) : (
              <div role="status">
                <UiText>{t("No Results")}</UiText>
              </div>
            )}
          </div>
        </UiDialog.Content>
      </UiDialog>
    </div>
  );
}
