/*
 * Shows the form section for an insurance card number, with a policy picker or a plain number
 * input, depending on a clinic setting. The number lives in the scheduling store: typing writes it
 * there, and a hook copies the number of the selected policy into the same field. Without that
 * field in the booking data nothing is shown.
 */
import { useEffect } from "react";
import { UiFormField, UiTextInput, useKiv } from "../../../kit/index.ts";
import {
  setInsuranceCardNumber,
  useAvailabilities,
  useAvailabilitiesDispatch,
} from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { InsurancePolicyPicker } from "./insurance-policy-picker.tsx";

/** Fills in the number of the insurance card that the user has selected or changed. */
function useCopyCardNumberToForm(): void {
  const dispatch = useAvailabilitiesDispatch();
  const selected = useAvailabilities((state) => state.policies.selected);
  const number = useAvailabilities((state) => state.bookingData.insurance_card_number?.data);
  // biome-ignore lint/correctness/useExhaustiveDependencies: setting the same number again would remove the platform's error message
  useEffect(() => {
    // An undefined number gives the hook nothing to fill in. The effect runs when the selection
    // changes, so a number typed later stays until another policy is selected.
    if (selected && number !== undefined && selected.number !== number) {
      dispatch(setInsuranceCardNumber(selected.number));
    }
  }, [selected, dispatch]);
}

/** The field for the number of the patient's insurance card, which some insurances require. */
export function InsuranceCardNumber() {
  const KIV = useKiv();
  const field = useAvailabilities((state) => state.bookingData.insurance_card_number);
  const digitNumber = useAvailabilities((state) => state.selectedAvailabilities[0]?.insurance_card_auth_digit_number);
  // Must stay above the early return, because React needs the same hooks in the same order on each
  // render.
  useCopyCardNumberToForm();
  if (!field) return null;
  // Zero or less means no fixed length: 8 limits the input to 8 characters and is named in the
  // error, while 0 gives no limit and the general text.
  const digitCount = toInteger(digitNumber) > 0 ? toInteger(digitNumber) : undefined;
  const missingText = digitCount ? t("Kiv Insurance Policy Number Required", [digitCount]) : t("Kiv Field Mandatory");
  const error = field.error ? missingText : undefined;
  const hasCardPicker = KIV.config.isSettingOn("kivAllowPatientsManagePolicySubscriptions");
  return (
    <div id={field.id} className="qv-summary__section">
      <UiFormField
        title={t("Kiv Insurance Card Title")}
        description={t("Kiv Insurance Card Description", [digitCount])}
        isRequired={field.required}
      >
        {hasCardPicker ? (
          <InsurancePolicyPicker error={error} />
        ) : (
          <InsuranceCardInput number={String(field.data ?? "")} digits={digitCount} error={error} />
        )}
      </UiFormField>
    </div>
  );
}

/**
 * Keeps no state of its own; each change goes to the store and comes back as the number.
 */
function InsuranceCardInput({ number, digits, error }: { number: string; digits?: number; error?: string }) {
  const dispatch = useAvailabilitiesDispatch();
  return (
    <UiTextInput
      type="number"
      placeholder={t("Kiv Insurance Card Placeholder")}
      charsLimit={digits}
      value={number}
      onChange={(text) => dispatch(setInsuranceCardNumber(text))}
      error={error}
    />
  );
}
