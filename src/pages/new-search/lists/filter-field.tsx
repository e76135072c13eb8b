/*
 * Renders a controlled text input for filtering a list, and hands the list's combobox attributes
 * and key handler to that input, so the arrow keys reach the list while the field has the focus.
 */
import { UiIcon } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import type { ComboboxProps } from "./virtual-item-list.tsx";

interface FilterFieldProps extends ComboboxProps {
  value: string;
  onChange: (text: string) => void;
  placeholder: string;
}

/**
 * The clear button reports "" through onChange and disappears once the owner passes that back as
 * value.
 */
export const FilterField = ({ value, onChange, placeholder, ...comboboxProps }: FilterFieldProps) => (
  <div className="criterion-filter">
    <UiIcon name="MagnifyingGlassLight" color="primary" />
    <input
      {...comboboxProps}
      type="text"
      inputMode="search"
      enterKeyHint="search"
      autoComplete="off"
      className="criterion-filter__field"
      aria-label={placeholder}
      placeholder={placeholder}
      value={value}
      onChange={(event) => onChange(event.target.value)}
    />
    {value && (
      <button
        type="button"
        className="criterion-filter__clear"
        aria-label={t("Clear Choice")}
        onClick={() => onChange("")}
      >
        <UiIcon name="XmarkSolid" color="text_light" />
      </button>
    )}
  </div>
);
