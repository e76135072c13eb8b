/*
 * Renders the summary's input for an insurance card number, or nothing when the booking data has
 * no such field. The text is read from the store and each change is dispatched back to it, so the
 * component holds no state of its own.
 */
import { setInsuranceCardNumber, useAvailabilities, useAvailabilitiesDispatch } from "../../availabilities/index.ts";
import { t } from "../../core/translator.ts";
import { UiFormField, UiTextInput } from "../../kit/index.ts";
import { wholeNumber } from "../../records/reservation-fields.ts";

/** Some insurers want the number of the patient's card with each booking. */
export function InsuranceCardNumber() {
  const dispatch = useAvailabilitiesDispatch();
  const field = useAvailabilities((state) => state.bookingData.insurance_card_number);
  // Only the first selected slot decides the expected length.
  const digitNumber = useAvailabilities((state) => state.selectedAvailabilities[0]?.insurance_card_auth_digit_number);
  if (!field) return null;
  // A count of 0 or less becomes undefined, so no limit is passed and the general mandatory
  // message applies. With 8, both limit and error text receive 8.
  const digits = wholeNumber(digitNumber) > 0 ? wholeNumber(digitNumber) : undefined;
  const error = digits ? t("Kiv Insurance Policy Number Required", [digits]) : t("Kiv Field Mandatory");
  return (
    <div id={field.id} className="qv-summary__section">
      <UiFormField
        title={t("Kiv Insurance Card Title")}
        description={t("Kiv Insurance Card Description", [digits])}
        isRequired={field.required}
      >
        <UiTextInput
          type="number"
          placeholder={t("Kiv Insurance Card Placeholder")}
          charsLimit={digits}
          value={String(field.data ?? "")}
          onChange={(text) => dispatch(setInsuranceCardNumber(text))}
          error={field.error ? error : undefined}
        />
      </UiFormField>
    </div>
  );
}
