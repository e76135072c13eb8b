import { useEffect, useRef } from "react";
import { formatInstanceDate, parseInstanceDate } from "../../../core/formats/date-helpers.ts";
import { getMonthsArray, getWeekDaysAbbreviatedArray } from "../../../core/formats/human-dates.ts";
import { Datepicker } from "../../../kit/calendar/datepicker.ts";
import { classes } from "../../../kit/elements.ts";
import { UiAsyncSelect, UiFormField, UiIcon, UiTextInput, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { POLICY_VIEW_INFO_UPDATE, POLICY_VIEW_STREAM, setCalendarFieldOpen } from "../../../records/policies-state.ts";
import type { InsurerOption, PolicyField, PolicyFields } from "../../../records/policy-fields.ts";
import { fillField, setPolicyViewType } from "./actions.ts";
import { CardPhotoSlider } from "./card-photos.tsx";
import { FieldButton } from "./field-button.tsx";
import { usePolicies, usePolicyAction, usePolicyDispatch } from "./hooks.ts";

interface FieldProps<Name extends keyof PolicyFields> {
  field: PolicyFields[Name];
  disabled: boolean;
}

interface PolicySelectFieldProps {
  placeholder: string;
  options: readonly InsurerOption[];
  value: InsurerOption | null;
  onChange: (option: InsurerOption) => void;
  disabled: boolean;
}

const PolicySelectField = ({ placeholder, options, value, onChange, disabled }: PolicySelectFieldProps) => (
  <UiAsyncSelect
    placeholder={placeholder}
    options={options}
    defaultValue={value}
    onChange={onChange}
    isDisabled={disabled}
  />
);

function TextField({ field, disabled }: FieldProps<"holder" | "number">) {
  const dispatch = usePolicyDispatch();
  const { name, value, charsLimit, onlyNumbers, validation } = field;
  return (
    <UiTextInput
      type={onlyNumbers ? "number" : name === "number" ? "code" : "text"}
      placeholder=""
      charsLimit={charsLimit ?? undefined}
      value={value}
      disabled={disabled}
      error={validation.error ? t("Kiv Chars Limit Error", [charsLimit]) : undefined}
      onChange={(text) => dispatch(fillField(name === "holder" ? "holder" : "number", text))}
    />
  );
}

const CALENDAR = "policy-expiration";

function DateField({ field, disabled }: FieldProps<"expiration">) {
  const KIV = useKiv();
  const dispatch = usePolicyDispatch();
  const element = useRef<HTMLDivElement>(null);
  const { value } = field;
  const isOpen = field.options.isCalendarOpen === true && !disabled;

  useEffect(() => {
    if (!isOpen) return;
    const day = value ? parseInstanceDate(KIV, value) : new Date();
    Datepicker({
      selector: `[data-qv-calendar="${CALENDAR}"]`,
      months: getMonthsArray(KIV),
      weekDays: getWeekDaysAbbreviatedArray(KIV),
      fixed: false,
      active: true,
      outerBackground: false,
      showShadow: true,
      fixBottom: true,
      direction: "bottom",
      selectedDate: day,
      dateToShow: day,
      minDate: new Date(new Date().setHours(0, 0, 0, 0)),
      onDaySelect: (chosen) => {
        dispatch(fillField("expiration", formatInstanceDate(KIV, chosen)));
        // The calendar goes, and would take the keyboard's place on the page along.
        element.current?.querySelector("button")?.focus();
        dispatch(setCalendarFieldOpen("expiration", false));
      },
    });
  }, [KIV, dispatch, isOpen, value]);

  return (
    <div ref={element} className="qv-policy-date">
      <FieldButton
        value={value}
        placeholder={t("Select")}
        prompt={<UiIcon name="CalendarLight" size="large" />}
        disabled={disabled}
        isExpanded={isOpen}
        onClick={() => dispatch(setCalendarFieldOpen("expiration", !isOpen))}
      />
      {isOpen && <div data-qv-calendar={CALENDAR} />}
    </div>
  );
}

interface PolicyFormFieldsProps {
  isExpired: boolean;
  /** Whether photos that are taken now can still be sent. */
  takesPhotos: boolean;
}

export function PolicyFormFields({ isExpired, takesPhotos }: PolicyFormFieldsProps) {
  const dispatch = usePolicyDispatch();
  const setView = usePolicyAction(setPolicyViewType);
  const fields = usePolicies((state) => state.addPolicyFields);
  const { type, updateId } = usePolicies((state) => state.policyView);
  const isUpdating = type === POLICY_VIEW_INFO_UPDATE;
  const { name, holder, number, expiration, photo } = fields;
  const labelled = (field: PolicyField) => ({
    title: t(field.placeholder),
    isRequired: field.required && (field === photo ? takesPhotos : !isUpdating),
  });
  const isCalendarOpen = expiration.options.isCalendarOpen === true && !expiration.disabled && !isUpdating;
  const hidesPhotos = photo.disabled || (isExpired && photo.value.length === 0);
  return (
    <>
      <div className={classes("qv-policy-fields", isCalendarOpen && "qv-policy-fields--dated")}>
        <UiFormField {...labelled(name)}>
          <PolicySelectField
            placeholder={t("Select")}
            options={name.options.options ?? []}
            value={name.value}
            onChange={(option) => dispatch(fillField("name", option))}
            disabled={name.disabled || isUpdating}
          />
        </UiFormField>
        <UiFormField {...labelled(holder)}>
          <TextField field={holder} disabled={holder.disabled || isUpdating} />
        </UiFormField>
        <UiFormField {...labelled(number)}>
          <TextField field={number} disabled={number.disabled || isUpdating} />
        </UiFormField>
        <UiFormField {...labelled(expiration)}>
          <DateField field={expiration} disabled={expiration.disabled || isUpdating} />
        </UiFormField>
      </div>
      {!hidesPhotos && (
        <UiFormField {...labelled(photo)}>
          <CardPhotoSlider
            photos={photo.value}
            error={photo.validation.error}
            fetchRequired={photo.options.fetchRequired === true}
            policyId={updateId}
            onClick={takesPhotos ? () => setView(POLICY_VIEW_STREAM, updateId, type) : undefined}
          />
        </UiFormField>
      )}
    </>
  );
}
