import { useContext, useId, useRef, useState } from "react";
import { t } from "../../phrases/translator.ts";
import { UiText } from "../display/text.tsx";
import { classes } from "../elements.ts";
import { UiDialog } from "../overlays/dialog.tsx";
import { useLatePart } from "../use-late-part.ts";
import { choiceList, LONG_LIST, ROW_HEIGHT, type UiOption } from "./choices.ts";
import { FieldContext, FieldError, useFollowedValue } from "./field.tsx";
import { UiTextInput } from "./text-input.tsx";
import "./field-rows.css";

interface UiSelectFieldProps<Option extends UiOption> {
  title?: string;
  options: readonly Option[];
  showFilter?: boolean;
  error?: string;
  /** The `value` of the option that is chosen already. */
  value?: UiOption["value"];
  onSelect?: (option: Option) => void;
}

export function UiSelectField<Option extends UiOption>(props: UiSelectFieldProps<Option>) {
  const { title, options, showFilter = true, error, onSelect } = props;
  const [value, setValue] = useFollowedValue(props.value);
  const chosen = options.find((option) => option.value === value);
  const [open, setOpen] = useState(false);
  const [filter, setFilter] = useState("");
  const ChoiceList = useLatePart(choiceList, open, () => setOpen(false));
  const row = useRef<HTMLButtonElement>(null);
  const { labelId } = useContext(FieldContext);
  const id = useId();

  const long = options.length > LONG_LIST;
  // The dialog keeps its height while the filter shortens the list, so that no row moves from under the finger.
  const listHeight = `${Math.min(options.length * ROW_HEIGHT, long ? 320 : 180)}px`;

  const searched = filter.toLowerCase();
  const found = searched ? options.filter((option) => option.label.toLowerCase().includes(searched)) : options;

  const show = () => {
    setFilter("");
    setOpen(true);
  };
  const choose = (option: Option) => {
    setValue(option.value);
    setOpen(false);
    onSelect?.(option);
  };

  return (
    <div className="ui-field-row">
      <button
        ref={row}
        type="button"
        className={classes("ui-field-box qv-choice", !!error && "ui-field-box--error")}
        aria-haspopup="dialog"
        aria-labelledby={`${labelId ?? `${id}title`} ${id}chosen ${id}prompt`}
        aria-describedby={error && `${id}error`}
        onClick={show}
      >
        <span id={`${id}title`} hidden>
          {title}
        </span>
        <span id={`${id}chosen`} className={classes("ui-select__chosen", !chosen && "ui-select__chosen--none")}>
          {chosen?.label ?? t("KIV Summary Select")}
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
        maxHeight={long ? "500px" : undefined}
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
            {found.length ? (
              ChoiceList && (
                <ChoiceList
                  options={found}
                  selected={chosen}
                  onSelect={(option) => choose(option as Option)}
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
