import { useEffect } from "react";
import { UiFormField, UiTextInput, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { setInsuranceCardNumber, useAvailabilities, useAvailabilitiesDispatch } from "../../../visit/store/index.ts";
import { InsurancePolicyPicker } from "./insurance-policy-picker.tsx";

/** A card that was picked, added or completed is the one to book with. */
function useNumberOfChosenCard(): void {
  const dispatch = useAvailabilitiesDispatch();
  const selected = useAvailabilities((state) => state.policies.selected);
  const number = useAvailabilities((state) => state.bookingData.insurance_card_number?.data);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same number again would wipe the platform's refusal
  useEffect(() => {
    if (selected && number !== undefined && selected.number !== number) {
      dispatch(setInsuranceCardNumber(selected.number));
    }
  }, [selected, dispatch]);
}

/** Some insurers want the number of the patient's card with each booking. */
export function InsuranceCardNumber() {
  const KIV = useKiv();
  const field = useAvailabilities((state) => state.bookingData.insurance_card_number);
  const digitNumber = useAvailabilities((state) => state.selectedAvailabilities[0]?.insurance_card_auth_digit_number);
  useNumberOfChosenCard();
  if (!field) return null;
  const digits = wholeNumber(digitNumber) > 0 ? wholeNumber(digitNumber) : undefined;
  const wrong = digits ? t("Kiv Insurance Policy Number Required", [digits]) : t("Kiv Field Mandatory");
  const error = field.error ? wrong : undefined;
  const isPicked = KIV.config.isSettingOn("kivAllowPatientsManagePolicySubscriptions");
  return (
    <div id={field.id} className="qv-summary__section">
      <UiFormField
        title={t("Kiv Insurance Card Title")}
        description={t("Kiv Insurance Card Description", [digits])}
        isRequired={field.required}
      >
        {isPicked ? (
          <InsurancePolicyPicker error={error} />
        ) : (
          <InsuranceCardInput number={String(field.data ?? "")} digits={digits} error={error} />
        )}
      </UiFormField>
    </div>
  );
}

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
