import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { useDispatch, useSelector } from "react-redux";
import { canAppMoveFocus } from "../../core/page/focus.ts";
import type { PageStore } from "../../core/page/store-factory.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { getPatientSearchVariants } from "../../utilities/person-data.ts";
import { UiDivider } from "../display/divider.tsx";
import { UiText } from "../display/text.tsx";
import { focusForKeyboardUser, joinClasses } from "../element-props.ts";
import { UiSearchResultItem } from "../inputs/search-box.tsx";
import { MIN_SEARCH_LENGTH, RESULT_BATCH_SIZE, SEARCH_DELAY_MS, SearchInputRow } from "../inputs/search-input-row.tsx";
import { useKiv } from "../kiv-context.ts";
import { UiPopover } from "../overlays/popover.tsx";
import { useInfiniteScroll } from "../use-infinite-scroll.ts";
import { type DropdownStateProps, withClickOutside } from "../with-click-outside.tsx";
import {
  getPatient,
  getPatients,
  type PatientSearchRow,
  type PatientSearchState,
  setSelectedUser,
} from "./patient-search.ts";
import "./patient-search-field.css";

interface PatientSearchFieldProps extends DropdownStateProps {
  defaultValue?: string | null;
  /** Finds only patients who have a future appointment. */
  optFutureRes?: boolean;
  placeholder?: string;
  noResultPlaceholder?: string;
  autoFocus?: boolean;
  /** Selects the patient at once, without fetching the whole record. */
  needsOnlyId?: boolean;
}

/** Moves the focus between the field and the results with the up and down keys. */
function moveFocusWithArrowKeys(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  const focusableElements = [...event.currentTarget.querySelectorAll<HTMLElement>("input, .ui-search__result")];
  const nextElement = focusableElements[focusableElements.indexOf(event.target as HTMLElement) + step];
  if (!nextElement) return;
  event.preventDefault();
  nextElement.focus();
}

type StateWithSearch = { searchPatient: PatientSearchState };

function SearchFieldWithResults(props: PatientSearchFieldProps) {
  const { defaultValue, optFutureRes = false, open = false, onClick: toggle, hocRef } = props;
  const { placeholder = t("Kiv Admin Search Patient"), noResultPlaceholder = t("No Results: patient") } = props;
  const KIV = useKiv();
  const dispatch = useDispatch<PageStore<StateWithSearch>["dispatch"]>();
  const {
    patients,
    patient: patientRequest,
    selectedUser,
  } = useSelector((state: StateWithSearch) => state.searchPatient);
  const [text, setText] = useState(defaultValue ?? "");
  const [rowElement, setRowElement] = useState<HTMLDivElement | null>(null);
  // Does not focus the field if another field has the focus, or on a phone, whose keyboard would cover the menu.
  const [shouldFocus] = useState(() => props.autoFocus && !KIV.config.isMobile() && canAppMoveFocus());
  const isLongEnough = text.length >= MIN_SEARCH_LENGTH;
  // Whether the latest search was for the current text. Results for a previous text are hidden, because the user could
  // select the wrong patient.
  const hasCurrentResults = isLongEnough && !selectedUser && patients.searchText === text;
  // Shows "no results" or an error below the field and not in a popover, which would cover the next step, such as
  // registering the patient.
  const hasNoResults =
    hasCurrentResults && patients.status !== ApiStatus.pending && (patients.error || !patients.data.length);
  const isListShown = open && hasCurrentResults && patients.data.length > 0 && !patients.error;
  const isPatientFixed = !empty(KIV.querystring.userid);
  const findInput = () => rowElement?.querySelector("input");
  const lastClickedPatient = useRef<PatientSearchRow>(null);
  const enteredText = useRef("");
  const searchTimer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const search = (query: string | null) => {
    clearTimeout(searchTimer.current);
    const searchTexts = getPatientSearchVariants(query ?? "", KIV.config.getInstanceConfig("defaultPrefix"));
    dispatch(getPatients(KIV, { query, searchTexts, optFutureRes }));
  };

  // The results stay on the screen until the patient's record has arrived, so that the user can try again.
  const selectPatient = (patient: PatientSearchRow) => {
    if (props.needsOnlyId) dispatch(setSelectedUser(patient));
    else void dispatch(getPatient(KIV, patient.memberid));
    focusForKeyboardUser(findInput());
  };
  /**
   * If the user has pressed Enter and there is only one result, selects this patient and returns true. Enter also works
   * before the response has arrived.
   */
  const selectOnlyResult = (): boolean => {
    const [firstPatient, ...otherPatients] = patients.data;
    const isResultOfEnter =
      patients.status === ApiStatus.fulfilled && patients.searchText === text && enteredText.current === text;
    if (!firstPatient || otherPatients.length > 0 || !isResultOfEnter || !isLongEnough || selectedUser) return false;
    selectPatient(firstPatient);
    return true;
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only when the text changes
  useEffect(() => {
    if (!isLongEnough) {
      search(text === "" ? text : null);
      return;
    }
    searchTimer.current = setTimeout(() => search(text), SEARCH_DELAY_MS);
    return () => clearTimeout(searchTimer.current);
  }, [text]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: opens or closes the list only when the status of the search changes
  useEffect(() => {
    if (selectOnlyResult()) return;
    const isDone = patients.status === ApiStatus.fulfilled || patients.status === ApiStatus.rejected;
    if ((isDone && isLongEnough && !selectedUser) !== open) toggle?.();
  }, [patients.status]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only when a patient is selected
  useEffect(() => {
    if (!selectedUser) return;
    if (open) toggle?.();
    // Selects the text of the patient's name, so that typing replaces it with the name of the next patient.
    const input = findInput();
    if (input === document.activeElement) input?.select();
  }, [selectedUser, rowElement]);

  const changeText = (newText: string) => {
    // Deselects the patient. Also ignores the response for a patient who is still being fetched, because the patient's
    // name would replace the typed text.
    dispatch(setSelectedUser(null));
    setText(newText);
    // Searches again if the user enters the same text, because the next caller may have the same name as the previous
    // one.
    if (newText === text && isLongEnough) search(newText);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the arrow keys move the focus between the controls inside
    <div
      ref={hocRef}
      className={joinClasses("ui-search ui-patient-search", isPatientFixed && "ui-patient-search--fixed")}
      onKeyDown={moveFocusWithArrowKeys}
    >
      <SearchInputRow
        rowRef={setRowElement}
        loading={[patients.status, patientRequest.status].includes(ApiStatus.pending)}
        placeholder={placeholder}
        aria-label={placeholder}
        autoFocus={shouldFocus}
        disabled={isPatientFixed}
        value={selectedUser?.firstRow ?? text}
        onChange={(event) => changeText(event.target.value)}
        onInput={({ currentTarget: { value } }) => {
          // Handles the selected patient's name when it is pasted again. React fires no change event, because the
          // field's text stays the same.
          if (value === selectedUser?.firstRow) changeText(value);
        }}
        onMouseDown={(event) => {
          // A second single click places the cursor, so that the user can correct the name. Other clicks select the
          // whole name.
          const isSecondClick =
            lastClickedPatient.current === selectedUser && event.currentTarget === document.activeElement;
          if (!selectedUser || (isSecondClick && event.detail < 2)) return;
          lastClickedPatient.current = selectedUser;
          // Selects the whole name, so that typing replaces it. The browser would only place the cursor in the name.
          event.preventDefault();
          event.currentTarget.focus();
          event.currentTarget.select();
        }}
        onKeyDown={({ key }) => {
          if (key !== "Enter") return;
          enteredText.current = text;
          if (isLongEnough && !selectedUser && (patients.searchText !== text || patients.error)) search(text);
          else selectOnlyResult();
        }}
      />
      {/* Always rendered, because screen readers announce only changes of an existing status element. */}
      <div role="status" className={hasNoResults ? "ui-patient-search__nobody" : "qv-visually-hidden"}>
        {isListShown && <span>{t("Kiv Patients Found", [patients.data.length])}</span>}
        {hasNoResults &&
          (patients.error ? (
            // biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup
            <UiText color="danger" dangerouslySetInnerHTML={patients.error} />
          ) : (
            <UiText>{noResultPlaceholder}</UiText>
          ))}
      </div>
      <UiPopover open={isListShown} anchorEl={rowElement} sameWidthOfAnchor maxHeight="min(50vh, 24rem)">
        <Results patients={patients} searchText={text} onChoose={selectPatient} />
      </UiPopover>
    </div>
  );
}

interface ResultsProps {
  patients: PatientSearchState["patients"];
  searchText: string;
  onChoose: (patient: PatientSearchState["patients"]["data"][number]) => void;
}

function Results({ patients: { data }, searchText, onChoose }: ResultsProps) {
  const { visibleItems, isComplete, endRef } = useInfiniteScroll(data, RESULT_BATCH_SIZE);

  return (
    <>
      {visibleItems.map((patient, index) => (
        <div key={patient.memberid}>
          {index > 0 && <UiDivider />}
          <UiSearchResultItem
            firstRow={patient.firstRow}
            secondRow={patient.secondRow}
            searchedString={searchText}
            onClick={() => onChoose(patient)}
          />
        </div>
      ))}
      {!isComplete && <div key={visibleItems.length} ref={endRef} />}
    </>
  );
}

/**
 * Searches for the patient for whom staff are working. The selected patient is `searchPatient.selectedUser` in the
 * store.
 */
export const PatientSearchField = withClickOutside(SearchFieldWithResults);
