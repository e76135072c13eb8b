import { UiIcon } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { FieldKeys } from "./entry-list.tsx";

interface FilterFieldProps extends FieldKeys {
  value: string;
  onChange: (text: string) => void;
  placeholder: string;
}

/** Where a person types to shorten a list. */
export const FilterField = ({ value, onChange, placeholder, ...keys }: FilterFieldProps) => (
  <div className="criterion-filter">
    <UiIcon name="MagnifyingGlassLight" color="primary" />
    <input
      {...keys}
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
