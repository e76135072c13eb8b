import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { useDispatch, useSelector } from "react-redux";
import { isFocusFree } from "../../core/page/focus.ts";
import type { PageStore } from "../../core/page/store-factory.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import { t } from "../../phrases/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { searchedTexts } from "../../utilities/person-data.ts";
import { UiDivider } from "../display/divider.tsx";
import { UiText } from "../display/text.tsx";
import { classes, returnFocus } from "../elements.ts";
import { UiSearchResultItem } from "../inputs/search-box.tsx";
import { LEAST_LETTERS, PORTION, SEARCH_DELAY, SearchRow } from "../inputs/search-row.tsx";
import { useKiv } from "../kiv-context.ts";
import { UiPopover } from "../overlays/popover.tsx";
import { usePortions } from "../use-portions.ts";
import { type ClickOutsideProps, withClickOutside } from "../with-click-outside.tsx";
import { getPatients, type PatientSearchRow, type PatientSearchState, setSelectedUser } from "./patient-search.ts";
import "./patient-search-field.css";

interface PatientSearchFieldProps extends ClickOutsideProps {
  defaultValue?: string | null;
  /** Finds only patients with an appointment to come. */
  optFutureRes?: boolean;
  placeholder?: string;
  noResultPlaceholder?: string;
  /** The page begins with it. */
  autoFocus?: boolean;
}

/** The arrows lead from the field through the patients found, and back. */
function moveByArrows(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  const stops = [...event.currentTarget.querySelectorAll<HTMLElement>("input, .ui-search__result")];
  const next = stops[stops.indexOf(event.target as HTMLElement) + step];
  if (!next) return;
  event.preventDefault();
  next.focus();
}

type StateWithSearch = { searchPatient: PatientSearchState };

function SearchField(props: PatientSearchFieldProps) {
  const { defaultValue, optFutureRes = false, open = false, onClick: toggle, hocRef } = props;
  const { placeholder = t("Kiv Admin Search Patient"), noResultPlaceholder = t("No Results: patient") } = props;
  const KIV = useKiv();
  const dispatch = useDispatch<PageStore<StateWithSearch>["dispatch"]>();
  const { patients, selectedUser } = useSelector((state: StateWithSearch) => state.searchPatient);
  const [text, setText] = useState(defaultValue ?? "");
  const [row, setRow] = useState<HTMLDivElement | null>(null);
  // A phone would hide its menu for the keyboard, and whoever uses something already keeps it.
  const [takesFocus] = useState(() => props.autoFocus && !KIV.config.isMobile() && isFocusFree());
  const isSearched = text.length >= LEAST_LETTERS;
  // Whoever types on and presses Enter must not get somebody who was found for fewer letters.
  const isAnswered = isSearched && !selectedUser && patients.searched === text;
  // In the page, not over it: what to do next stands below, such as registering the patient.
  const isNobody = isAnswered && patients.status !== ApiStatus.pending && (patients.error || !patients.data.length);
  const isListed = open && isAnswered && patients.data.length > 0 && !patients.error;
  const isFixed = !empty(KIV.querystring.userid);
  const field = () => row?.querySelector("input");
  const clickedFor = useRef<PatientSearchRow>(null);
  const entered = useRef("");
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const search = (query: string | null) => {
    clearTimeout(timer.current);
    const texts = searchedTexts(query ?? "", KIV.config.getInstanceConfig("defaultPrefix"));
    dispatch(getPatients(KIV, { query, texts, optFutureRes }));
  };

  const choose = (patient: PatientSearchRow) => {
    dispatch(setSelectedUser(patient));
    returnFocus(field());
    if (open) toggle?.();
  };
  /** Enter chooses the only patient found, also when it was pressed before the answer came. */
  const chooseOnly = (): boolean => {
    const [only, ...others] = patients.data;
    const isFound = patients.status === ApiStatus.fulfilled && patients.searched === text && entered.current === text;
    if (!only || others.length > 0 || !isFound || !isSearched || selectedUser) return false;
    choose(only);
    return true;
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new text is searched for
  useEffect(() => {
    if (!isSearched) {
      search(text === "" ? text : null);
      return;
    }
    timer.current = setTimeout(() => search(text), SEARCH_DELAY);
    return () => clearTimeout(timer.current);
  }, [text]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the list follows the search, whoever closed it meanwhile
  useEffect(() => {
    if (chooseOnly()) return;
    const isDone = patients.status === ApiStatus.fulfilled || patients.status === ApiStatus.rejected;
    if ((isDone && isSearched && !selectedUser) !== open) toggle?.();
  }, [patients.status]);

  // Whoever types while a patient is on show looks for the next one.
  useEffect(() => {
    const input = row?.querySelector("input");
    if (selectedUser && input === document.activeElement) input?.select();
  }, [selectedUser, row]);

  const type = (typed: string) => {
    // Also a patient who is still on the way would take the place of what is typed.
    dispatch(setSelectedUser(null));
    setText(typed);
    // The next caller may have the very name that found the one before.
    if (typed === text && isSearched) search(typed);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys move between the controls inside
    <div
      ref={hocRef}
      className={classes("ui-search ui-patient-search", isFixed && "ui-patient-search--fixed")}
      onKeyDown={moveByArrows}
    >
      <SearchRow
        rowRef={setRow}
        loading={patients.status === ApiStatus.pending}
        placeholder={placeholder}
        aria-label={placeholder}
        autoFocus={takesFocus}
        disabled={isFixed}
        value={selectedUser?.firstRow ?? text}
        onChange={(event) => type(event.target.value)}
        onInput={({ currentTarget: { value } }) => {
          // The next caller's name is pasted, and is the very same: for React nothing has changed.
          if (value === selectedUser?.firstRow) type(value);
        }}
        onMouseDown={(event) => {
          // A second click, which is no double one, is for whoever wants to change the name and has not left the field.
          const isSecond = clickedFor.current === selectedUser && event.currentTarget === document.activeElement;
          if (!selectedUser || (isSecond && event.detail < 2)) return;
          clickedFor.current = selectedUser;
          // The browser would put the caret into a name that is selected already, and the next one would join it.
          event.preventDefault();
          event.currentTarget.focus();
          event.currentTarget.select();
        }}
        onKeyDown={({ key }) => {
          if (key !== "Enter") return;
          entered.current = text;
          if (isSearched && !selectedUser && (patients.searched !== text || patients.error)) search(text);
          else chooseOnly();
        }}
      />
      {/* Always there: a screen reader hears only what comes into a place that it knows. */}
      <div role="status" className={isNobody ? "ui-patient-search__nobody" : "qv-visually-hidden"}>
        {isListed && t("Kiv Patients Found", [patients.data.length])}
        {isNobody &&
          (patients.error ? (
            // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText
            <UiText color="danger" dangerouslySetInnerHTML={patients.error} />
          ) : (
            <UiText>{noResultPlaceholder}</UiText>
          ))}
      </div>
      <UiPopover open={isListed} anchorEl={row} sameWidthOfAnchor maxHeight="min(50vh, 24rem)">
        <Results patients={patients} searched={text} onChoose={choose} />
      </UiPopover>
    </div>
  );
}

interface ResultsProps {
  patients: PatientSearchState["patients"];
  searched: string;
  onChoose: (patient: PatientSearchState["patients"]["data"][number]) => void;
}

function Results({ patients: { data }, searched, onChoose }: ResultsProps) {
  const { drawn, isWhole, endRef } = usePortions(data, PORTION);

  return (
    <>
      {drawn.map((patient, at) => (
        <div key={patient.memberid}>
          {at > 0 && <UiDivider />}
          <UiSearchResultItem
            firstRow={patient.firstRow}
            secondRow={patient.secondRow}
            searchedString={searched}
            onClick={() => onChoose(patient)}
          />
        </div>
      ))}
      {!isWhole && <div key={drawn.length} ref={endRef} />}
    </>
  );
}

/** Finds the patient on whose behalf an operator works. The chosen one is `searchPatient.selectedUser` of the store. */
export const PatientSearchField = withClickOutside(SearchField);
