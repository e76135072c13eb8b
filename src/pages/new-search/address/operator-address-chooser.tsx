/*
 * Shows a text field in which an operator picks an address, and makes the choice the selected item
 * of the given criterion. After mounting, an effect loads the maps service and attaches its
 * suggestions to the input; a patient's address waiting in the search is then looked up without
 * further typing. Suggestions and lookup both end in `selectPosition`, which saves the address and
 * selects it. The field is uncontrolled: its text lives in the DOM element, where the effect reads
 * and writes it.
 */
import { useEffect, useRef, useState } from "react";
import { UiButton, UiIcon } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { addressItem } from "../criteria/criterion-items.ts";
import type { Criterion } from "../criteria/criterion-types.ts";
import { saveLastAddress } from "../store/create-search.ts";
import { useSearch } from "../store/search-context.ts";
import { selectCriterion } from "../store/select-criterion.ts";
import { type Coordinates, loadAddressService } from "./address-service.ts";
import "./address.css";

/** The id of the address field. Clinics' own styles and scripts may use it. */
const ADDRESS_INPUT_ID = "google_autocomplete";

interface OperatorAddressChooserProps {
  criterion: Criterion;
  /** The text of the selected address. Undefined if no address is selected. */
  value: string | undefined;
  backToAreaCriterion: () => void;
}

type AddressErrorKey = "KIV Address Service Missing" | "KIV Address Not Found" | "KIV Address Without Suggestion";

/** Lets an operator search for slots near an address: the patient's address, or one that the operator types. */
export function OperatorAddressChooser({ criterion, value, backToAreaCriterion }: OperatorAddressChooserProps) {
  const search = useSearch();
  const { name, icon } = criterion;
  const inputRef = useRef<HTMLInputElement>(null);
  // Fills in the patient's address, unless an address is already selected.
  const [patientAddress] = useState(value === undefined ? search.selectedPatientAddress : null);
  // Locks the field during the lookup of the patient's address, because the result overwrites the
  // text. Without such an address the field can be used from the start.
  const [disabled, setDisabled] = useState(patientAddress !== null);
  const [errorKey, setErrorKey] = useState<AddressErrorKey>();

  useEffect(() => {
    const input = inputRef.current;
    if (!input) return;
    let isUnmounted = false;
    // Does nothing until the suggestions are attached, so that the cleanup can also run while the
    // service is still loading.
    let removeListener = () => {};

    const selectPosition = (position: Coordinates | undefined) => {
      // A text confirmed without a suggestion only shows the message. An address selected earlier
      // stays selected.
      setErrorKey(position ? undefined : "KIV Address Without Suggestion");
      if (!position) return;
      const address = { ...position, localization: input.value };
      saveLastAddress(search.KIV, address);
      selectCriterion(search, name, addressItem("KIV Select Address", address), address.localization);
    };

    const start = async () => {
      const service = await loadAddressService(search.KIV);
      // Stops before a listener is added that no cleanup would remove. The patient's address then
      // also stays in the search for the next time the field opens.
      if (isUnmounted) return;
      removeListener = service.showSuggestions(input, selectPosition);
      // Uses the address up, so that a later opening does not fill it in again. `patientAddress`
      // keeps it for the lookup below.
      search.selectedPatientAddress = null;
      if (patientAddress === null) return;
      const position = await service.findCoordinates(input, patientAddress);
      // Ignores the result if the operator has closed the address field or left the page in the meantime.
      if (isUnmounted) return;
      setDisabled(false);
      // Must come before `selectPosition`, which takes the text from the input: " Via Roma 1 " is
      // saved as "Via Roma 1".
      input.value = position ? patientAddress.trim() : "";
      if (position) selectPosition(position);
      else setErrorKey("KIV Address Not Found");
    };
    start().catch((error) => {
      search.KIV.log(error);
      if (!isUnmounted) setErrorKey("KIV Address Service Missing");
    });
    return () => {
      isUnmounted = true;
      removeListener();
    };
  }, [search, name, patientAddress]);

  return (
    <section className="criterion-card" data-criterion={name}>
      <div className="criterion-card__row address-chooser__row">
        <UiIcon name={icon[0] ?? "LocationDotLight"} color="primary" size="large" />
        <div className="criterion-card__text address-chooser">
          <label htmlFor={ADDRESS_INPUT_ID} className="criterion-card__question">
            {t("KIV Choose Address")}
          </label>
          <input
            ref={inputRef}
            id={ADDRESS_INPUT_ID}
            type="text"
            autoComplete="off"
            className="address-chooser__field"
            placeholder={t("KIV Address Placeholder")}
            defaultValue={value ?? patientAddress ?? ""}
            disabled={disabled}
            aria-describedby={errorKey && `${ADDRESS_INPUT_ID}-problem`}
            data-e2eid="criterion-address"
          />
          {errorKey && (
            <span id={`${ADDRESS_INPUT_ID}-problem`} className="address-chooser__problem" role="alert">
              {t(errorKey)}
            </span>
          )}
        </div>
        <UiButton type="text" size="small" onClick={backToAreaCriterion}>
          {t("KIV Choose Facility")}
        </UiButton>
      </div>
    </section>
  );
}
