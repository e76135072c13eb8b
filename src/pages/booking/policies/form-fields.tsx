/*
 * Renders the fields of the card form from addPolicyFields in the policies state and writes each
 * input back with fillField. The same fields serve a new card and a stored one; for a stored card
 * all but the photos are locked. The date field keeps its open state in the store, because the
 * surrounding layout depends on it as well. Photos are not taken here: the click switches the
 * dialog to the camera view.
 */
import { useEffect, useRef } from "react";
import { formatInstanceDate, parseInstanceDate } from "../../../core/formats/date-helpers.ts";
import { getMonthsArray, getWeekDaysAbbreviatedArray } from "../../../core/formats/human-dates.ts";
import { Datepicker } from "../../../kit/calendar/datepicker.ts";
import { joinClasses } from "../../../kit/element-props.ts";
import { UiAsyncSelect, UiFormField, UiIcon, UiTextInput, useKiv } from "../../../kit/index.ts";
import type { InsuranceCardFormState, InsurerOption, PolicyField } from "../../../records/insurance-card-fields.ts";
import {
  POLICY_VIEW_INFO_UPDATE,
  POLICY_VIEW_STREAM,
  setCalendarFieldOpen,
} from "../../../records/insurance-cards-state.ts";
import { t } from "../../../translations/translator.ts";
import { fillField, setPolicyViewType } from "./actions.ts";
import { CardPhotoSlider } from "./card-photos.tsx";
import { FieldButton } from "./field-button.tsx";
import { useBoundPolicyAction, usePoliciesState, usePolicyDispatch } from "./hooks.ts";

/**
 * Name ties the props to one entry of the form state, so a component for "expiration" cannot be
 * given the field of another type.
 */
interface PolicyFieldProps<Name extends keyof InsuranceCardFormState> {
  field: InsuranceCardFormState[Name];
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

function TextField({ field, disabled }: PolicyFieldProps<"holder" | "number">) {
  const dispatch = usePolicyDispatch();
  const { name, value, charsLimit, onlyNumbers, validation } = field;
  // A field for digits only uses the "number" input, the card number otherwise uses "code", and
  // the holder uses "text". The error text names charsLimit, the length that addPolicy demands.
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

/**
 * Links the element rendered below to the selector given to Datepicker; both must use the same
 * value.
 */
const CALENDAR_ID = "policy-expiration";

function ExpirationDateField({ field, disabled }: PolicyFieldProps<"expiration">) {
  const KIV = useKiv();
  const dispatch = usePolicyDispatch();
  const containerRef = useRef<HTMLDivElement>(null);
  const { value } = field;
  // A disabled field stays closed even if the stored flag still says open.
  const isOpen = field.options.isCalendarOpen === true && !disabled;

  // Runs after rendering, when the calendar's element exists and the selector can find it. While
  // the calendar is open, a changed value draws it again with the new date.
  useEffect(() => {
    if (!isOpen) return;
    // An empty field starts at today, since there is no text to parse.
    const selectedDay = value ? parseInstanceDate(KIV, value) : new Date();
    // The earliest date is today at midnight instead of the current time, so the time of day plays
    // no part in the limit.
    Datepicker({
      selector: `[data-qv-calendar="${CALENDAR_ID}"]`,
      months: getMonthsArray(KIV),
      weekDays: getWeekDaysAbbreviatedArray(KIV),
      fixed: false,
      active: true,
      outerBackground: false,
      showShadow: true,
      fixBottom: true,
      direction: "bottom",
      selectedDate: selectedDay,
      dateToShow: selectedDay,
      minDate: new Date(new Date().setHours(0, 0, 0, 0)),
      // Stores the date first, then moves the focus, then closes the calendar. The last two must
      // stay in this order.
      onDaySelect: (chosenDay) => {
        dispatch(fillField("expiration", formatInstanceDate(KIV, chosenDay)));
        // Focuses the button before the calendar closes, because the focus would be lost with the calendar.
        containerRef.current?.querySelector("button")?.focus();
        dispatch(setCalendarFieldOpen("expiration", false));
      },
    });
  }, [KIV, dispatch, isOpen, value]);

  return (
    <div ref={containerRef} className="qv-policy-date">
      <FieldButton
        value={value}
        placeholder={t("Select")}
        actionLabel={<UiIcon name="CalendarLight" size="large" />}
        disabled={disabled}
        isExpanded={isOpen}
        onClick={() => dispatch(setCalendarFieldOpen("expiration", !isOpen))}
      />
      {isOpen && <div data-qv-calendar={CALENDAR_ID} />}
    </div>
  );
}

interface PolicyFormFieldsProps {
  isExpired: boolean;
  /** Whether new photos can still be uploaded. */
  canTakePhotos: boolean;
}

export function PolicyFormFields({ isExpired, canTakePhotos }: PolicyFormFieldsProps) {
  const dispatch = usePolicyDispatch();
  const setView = useBoundPolicyAction(setPolicyViewType);
  const fields = usePoliciesState((state) => state.addPolicyFields);
  const { type, updateId } = usePoliciesState((state) => state.policyView);
  const isUpdating = type === POLICY_VIEW_INFO_UPDATE;
  const { name, holder, number, expiration, photo } = fields;
  // A locked field is not marked as required, because the user could not fill it in. Photos follow
  // their own rule: they can still be required for a stored card, as long as new ones can be
  // taken.
  const getTitleProps = (field: PolicyField) => ({
    title: t(field.placeholder),
    isRequired: field.required && (field === photo ? canTakePhotos : !isUpdating),
  });
  // Repeats the condition under which ExpirationDateField shows its calendar, including the lock
  // for stored cards. If the two differed, the layout class would not match what is on the screen.
  const isCalendarOpen = expiration.options.isCalendarOpen === true && !expiration.disabled && !isUpdating;
  // An expired card without photos in the form gets no photo field at all, while one that has them
  // still shows them.
  const hidesPhotos = photo.disabled || (isExpired && photo.value.length === 0);
  // When no photos can be taken, the slider gets no onClick and therefore offers no button.
  // Otherwise the click passes the card's id and the current view type on to the camera view.
  return (
    <>
      <div className={joinClasses("qv-policy-fields", isCalendarOpen && "qv-policy-fields--dated")}>
        <UiFormField {...getTitleProps(name)}>
          <PolicySelectField
            placeholder={t("Select")}
            options={name.options.options ?? []}
            value={name.value}
            onChange={(option) => dispatch(fillField("name", option))}
            disabled={name.disabled || isUpdating}
          />
        </UiFormField>
        <UiFormField {...getTitleProps(holder)}>
          <TextField field={holder} disabled={holder.disabled || isUpdating} />
        </UiFormField>
        <UiFormField {...getTitleProps(number)}>
          <TextField field={number} disabled={number.disabled || isUpdating} />
        </UiFormField>
        <UiFormField {...getTitleProps(expiration)}>
          <ExpirationDateField field={expiration} disabled={expiration.disabled || isUpdating} />
        </UiFormField>
      </div>
      {!hidesPhotos && (
        <UiFormField {...getTitleProps(photo)}>
          <CardPhotoSlider
            photos={photo.value}
            error={photo.validation.error}
            fetchRequired={photo.options.fetchRequired === true}
            policyId={updateId}
            onClick={canTakePhotos ? () => setView(POLICY_VIEW_STREAM, updateId, type) : undefined}
          />
        </UiFormField>
      )}
    </>
  );
}
