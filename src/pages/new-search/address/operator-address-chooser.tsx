import { useEffect, useRef, useState } from "react";
import { UiButton, UiIcon } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { addressItem } from "../criteria/items.ts";
import type { Criterion } from "../criteria/types.ts";
import { useSearch } from "../store/context.ts";
import { keepLastAddress } from "../store/search.ts";
import { selectCriterion } from "../store/selection.ts";
import { loadAddressService, type Position } from "./places-service.ts";
import "./address.css";

/** By this name clinics style the service's suggestions. */
const FIELD = "google_autocomplete";

interface OperatorAddressChooserProps {
  criterion: Criterion;
  /** The address that is chosen already. */
  value: string | undefined;
  backToAreaCriterion: () => void;
}

type Problem = "KIV Address Service Missing" | "KIV Address Not Found" | "KIV Address Without Suggestion";

/** An operator looks for times near an address: the patient's, or one that is typed. */
export function OperatorAddressChooser({ criterion, value, backToAreaCriterion }: OperatorAddressChooserProps) {
  const search = useSearch();
  const { name, icon } = criterion;
  const field = useRef<HTMLInputElement>(null);
  // What was chosen already comes before where the patient lives.
  const [wanted] = useState(value === undefined ? search.selectedPatientAddress : null);
  const [disabled, setDisabled] = useState(wanted !== null);
  const [problem, setProblem] = useState<Problem>();

  useEffect(() => {
    const input = field.current;
    if (!input) return;
    let isGone = false;
    let stopSuggesting = () => {};

    const choose = (position: Position | undefined) => {
      setProblem(position ? undefined : "KIV Address Without Suggestion");
      if (!position) return;
      const address = { ...position, localization: input.value };
      keepLastAddress(search.KIV, address);
      selectCriterion(search, name, addressItem("KIV Select Address", address), address.localization);
    };

    const start = async () => {
      const service = await loadAddressService(search.KIV);
      if (isGone) return;
      stopSuggesting = service.suggest(input, choose);
      search.selectedPatientAddress = null;
      if (wanted === null) return;
      const position = await service.find(input, wanted);
      // Whoever has gone back to the list meanwhile does not want it any more.
      if (isGone) return;
      setDisabled(false);
      input.value = position ? wanted.trim() : "";
      if (position) choose(position);
      else setProblem("KIV Address Not Found");
    };
    start().catch((error) => {
      search.KIV.log(error);
      if (!isGone) setProblem("KIV Address Service Missing");
    });
    return () => {
      isGone = true;
      stopSuggesting();
    };
  }, [search, name, wanted]);

  return (
    <section className="criterion-card" data-criterion={name}>
      <div className="criterion-card__row address-chooser__row">
        <UiIcon name={icon[0] ?? "LocationDotLight"} color="primary" size="large" />
        <div className="criterion-card__text address-chooser">
          <label htmlFor={FIELD} className="criterion-card__question">
            {t("KIV Choose Address")}
          </label>
          <input
            ref={field}
            id={FIELD}
            type="text"
            autoComplete="off"
            className="address-chooser__field"
            placeholder={t("KIV Address Placeholder")}
            defaultValue={value ?? wanted ?? ""}
            disabled={disabled}
            aria-describedby={problem && `${FIELD}-problem`}
            data-e2eid="criterion-address"
          />
          {problem && (
            <span id={`${FIELD}-problem`} className="address-chooser__problem" role="alert">
              {t(problem)}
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
