import { type ReactNode, useEffect, useRef, useState } from "react";
import { formatWeekdayDayMonth } from "../../../core/formats/human-dates.ts";
import { UiButton, UiDialog, UiIcon, type UiIconName, useIsMobilePage } from "../../../kit/index.ts";
import { sanitizeClinicHtml } from "../../../kit/sanitize-html.ts";
import { hasLinkCriteria, removeAllLinkCriteria } from "../../../scheduling/booking-draft.ts";
import { declareTranslationKeys, t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { isCriterionBlocked } from "../criteria/auto-selection.ts";
import { COMBINED_CRITERION } from "../criteria/constants.ts";
import { hasSelection } from "../criteria/criterion-helpers.ts";
import { isNoSelection, joinSelectionTitles } from "../criteria/criterion-items.ts";
import { type Criterion, isGroupedItem } from "../criteria/criterion-types.ts";
import { isLastBookedAreaAutoSelected, isLastBookedAreaSuggestion } from "../criteria/wizard-state.ts";
import { CriterionSelector } from "../lists/criterion-selector.tsx";
import { LazyDateCriterion } from "../lists/lazy-date-criterion.tsx";
import { retryCriterion } from "../store/fetch-lists.ts";
import { useSearch, useSearchState } from "../store/search-context.ts";
import "./cards.css";

interface CriterionCardProps {
  criterion: Criterion;
  /** Buttons below the criterion, such as "Add another service". */
  children?: ReactNode;
  /** Called when an operator selects "address" in the list of locations. */
  onEnterAddress?: () => void;
}

const getSelectedId = ({ selected, cart }: Criterion) =>
  isGroupedItem(selected) ? selected.subItem.id : (selected ?? cart[0])?.id;

/**
 * Shows a criterion with its selected item. A click opens the list of items, unless the only possible item is selected.
 */
export function CriterionCard({ criterion, children, onEnterAddress }: CriterionCardProps) {
  const { settings } = useSearch();
  const { name, hasFetched, combinedCriteria } = criterion;
  const shownCriteria = combinedCriteria.length > 0 ? combinedCriteria : [criterion];
  const isEmpty = shownCriteria.every(({ data }) => !data?.length);
  const isBlocked = isCriterionBlocked(criterion, settings);
  return (
    <section className="criterion-card" data-criterion={name} tabIndex={-1}>
      {!hasFetched ? (
        <CriterionLoaderCard criterion={criterion} />
      ) : isEmpty ? (
        <CriterionEmptyCard criterion={criterion} />
      ) : isBlocked ? (
        <div className="criterion-card__row" data-e2eid={`criterion-${name}-${getSelectedId(criterion)}-blocked`}>
          <CriterionSummary criterion={criterion} />
        </div>
      ) : (
        <ExpandableCard criterion={criterion} onEnterAddress={onEnterAddress} />
      )}
      {hasFetched && !isBlocked && isLastBookedAreaAutoSelected(criterion, settings) && (
        <p className="criterion-card__missed">{t("Kiv Search Last Place")}</p>
      )}
      {hasFetched && <UnavailableSelection criterion={criterion} />}
      {hasFetched && <SelectedItemDescription criterion={criterion} />}
      {children}
    </section>
  );
}

const CriterionIcons = ({ icon }: { icon: UiIconName[] }) => (
  <span className="criterion-card__icons">
    {icon.map((iconName) => (
      <UiIcon key={iconName} name={iconName} color="primary" size="large" />
    ))}
  </span>
);

function CriterionSummary({ criterion }: { criterion: Criterion }) {
  const { KIV } = useSearch();
  const { name, icon, labels, selected, selectedTitle, cart } = criterion;
  const day = name === "dates" && !isGroupedItem(selected) && selected?.start_date;
  const selectedText = day ? formatWeekdayDayMonth(KIV, day) : selectedTitle;
  const selectionText = cart.length > 0 ? cart.map(({ title }) => title).join(", ") : selectedText;
  return (
    <>
      <CriterionIcons icon={icon} />
      <span className="criterion-card__text">
        <span className="criterion-card__question">{t(labels.title)}</span>
        <span className="criterion-card__answer" data-open={!hasSelection(criterion) || undefined}>
          {selectionText}
        </span>
      </span>
    </>
  );
}

const UNAVAILABLE_MESSAGE_KEYS: Record<string, string | undefined> = declareTranslationKeys({
  resources: "Kiv Doctor Missed",
  activities: "Kiv Service Missed",
});

/** Says that an item which the user had selected is not available with the other criteria. */
export function UnavailableSelection({ criterion }: { criterion: Criterion }) {
  const { settings } = useSearch();
  const { name, unavailableSelection, cart } = criterion;
  const cartServices = useSearchState((state) => state.multipleCart.cart);
  const selectedIds =
    name === "activities" ? cartServices.map(({ activityid }) => activityid) : cart.map(({ id }) => id);
  const title = unavailableSelection && joinSelectionTitles(unavailableSelection, selectedIds);
  // Uses a message without a name if the link contains only the id of a doctor or service that no longer exists.
  const untitledMessageKey =
    unavailableSelection && !title && !isNoSelection(unavailableSelection) && UNAVAILABLE_MESSAGE_KEYS[name];
  // Shows no message about the location of the patient's last appointment, because only the app had suggested it.
  const isChosenByUser = !isLastBookedAreaSuggestion(
    { ...criterion, selected: null, cart: [], prevSelection: unavailableSelection },
    settings,
  );
  return isChosenByUser && (title || untitledMessageKey) ? (
    <p className="criterion-card__missed" role="status">
      {title ? t("Kiv Criterion Missed", [title]) : t(untitledMessageKey || "")}
    </p>
  ) : null;
}

/** Shows the clinic's description of the selected item. */
function SelectedItemDescription({ criterion: { selected } }: { criterion: Criterion }) {
  const { description } = (isGroupedItem(selected) ? selected.subItem : selected) ?? {};
  if (empty(description)) return null;
  // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized
  return <div className="criterion-card__notice" dangerouslySetInnerHTML={sanitizeClinicHtml(description ?? "")} />;
}

const translateCriterionNames = ({ name, combinedCriteria }: Criterion): string[] =>
  (combinedCriteria.length > 0 ? combinedCriteria.map((innerCriterion) => innerCriterion.name) : [name]).map((key) =>
    t(key),
  );

const CriterionLoaderCard = ({ criterion }: { criterion: Criterion }) => (
  <div className="criterion-card__row" role="status">
    <CriterionIcons icon={criterion.icon} />
    <span className="criterion-card__text">
      {t(
        criterion.name === COMBINED_CRITERION ? "Kiv Search Combined Loader" : "Kiv Search Criterion Loading",
        translateCriterionNames(criterion),
      )}
    </span>
    <UiIcon name="SpinnerThirdSolid" color="primary" rotate />
  </div>
);

/** Messages for an empty list. Each key consists of `compulsory` and the criterion's name. */
const EMPTY_LIST_MESSAGE_KEYS: Record<string, string | undefined> = declareTranslationKeys({
  "true activities": "KIV Compulsory activities No Data",
  "false activities": "KIV Not Compulsory activities No Data",
  "true areas": "KIV Compulsory areas No Data",
  "false areas": "KIV Not Compulsory areas No Data",
  "true provinces_areas": "KIV Compulsory provinces_areas No Data",
  "false provinces_areas": "KIV Not Compulsory provinces_areas No Data",
  "true regions_areas": "KIV Compulsory regions_areas No Data",
  "false regions_areas": "KIV Not Compulsory regions_areas No Data",
  "true resources": "KIV Compulsory resources No Data",
  "false resources": "KIV Not Compulsory resources No Data",
  "true insurances": "KIV Compulsory insurances No Data",
  "false insurances": "KIV Not Compulsory insurances No Data",
  "true times": "KIV Compulsory times No Data",
  "false times": "KIV Not Compulsory times No Data",
});

/** Shown if the list is empty or could not be loaded. */
function CriterionEmptyCard({ criterion }: { criterion: Criterion }) {
  const search = useSearch();
  const { name, icon, error, compulsory, combinedCriteria } = criterion;
  // True if no earlier criterion on the page has items to choose from.
  const isFirst = useSearchState(
    ({ criteria }) =>
      criteria.find(({ isHidden, data, name: criterionName }) => criterionName === name || (!isHidden && data?.length))
        ?.name === name,
  );
  const errorMessage = error ?? combinedCriteria.find((innerCriterion) => innerCriterion.error)?.error;
  // True if the user cannot continue, because this criterion is compulsory and no earlier criterion has items to choose
  // from. Always true for a combined criterion.
  const isSearchImpossible = combinedCriteria.length > 0 || (compulsory && isFirst);
  // The URL may contain criteria that limit the list. If the user cannot continue, the page offers a new search without
  // these criteria.
  const isLimitedByLink = hasLinkCriteria(search.KIV) || hasLinkCriteria(search.getState().originalQuery);
  const emptySearchMessage = isLimitedByLink ? "No Results: outdated link" : "Kiv Criteria Zero Entities Found";
  const text =
    errorMessage ?? (isSearchImpossible ? emptySearchMessage : EMPTY_LIST_MESSAGE_KEYS[`${compulsory} ${name}`]);
  const searchAgain = () => {
    removeAllLinkCriteria(search.KIV);
    search.KIV.trigger("search:reset");
  };
  return (
    <div className="criterion-card__row" data-state={compulsory || errorMessage ? "problem" : undefined} role="status">
      <CriterionIcons icon={icon} />
      <span className="criterion-card__text">{t(text ?? "Nothing found")}</span>
      {errorMessage && (
        <UiButton type="light" size="small" onClick={() => retryCriterion(search, name)}>
          {t("Retry")}
        </UiButton>
      )}
      {!errorMessage && isSearchImpossible && isLimitedByLink && (
        <UiButton type="light" size="small" onClick={searchAgain}>
          {t("Search Again")}
        </UiButton>
      )}
    </div>
  );
}

function ExpandableCard({ criterion, onEnterAddress }: CriterionCardProps) {
  const isMobile = useIsMobilePage();
  const [isOpen, setOpen] = useState(false);
  const card = useRef<HTMLDivElement>(null);
  const rowButton = useRef<HTMLButtonElement>(null);
  const { name, labels } = criterion;

  // Moves the keyboard focus from the card to its button, which appears only after the list has loaded.
  useEffect(() => {
    if (card.current?.parentElement === document.activeElement) rowButton.current?.focus({ preventScroll: true });
  }, []);

  useEffect(() => {
    if (!isOpen || isMobile) return;
    // Focuses the filter field, so that the user can type at once. Does not focus it on touch screens, because the
    // keyboard would cover the list.
    const hasTouchScreen = window.matchMedia?.("(pointer: coarse)").matches;
    if (!hasTouchScreen) card.current?.querySelector("input")?.focus({ preventScroll: true });
    // Scrolls the open list into view. Waits for the next frame, because another list may be closing above it.
    const animationFrameId = requestAnimationFrame(() =>
      card.current?.scrollIntoView({ block: "nearest", behavior: "smooth" }),
    );
    // Closes the list on Escape, or when the user clicks or tabs out of it. Waits until the click is complete, because
    // closing the list moves the page.
    const closeOnOutsideEvent = (event: MouseEvent | KeyboardEvent) => {
      const cardElement = card.current;
      const isInside =
        cardElement && (event.composedPath().includes(cardElement) || cardElement.contains(document.activeElement));
      const isEscape = "key" in event && event.key === "Escape";
      if (isInside && !isEscape) return;
      setOpen(false);
      if (isInside) rowButton.current?.focus({ preventScroll: true });
    };
    document.addEventListener("click", closeOnOutsideEvent);
    document.addEventListener("keyup", closeOnOutsideEvent);
    return () => {
      cancelAnimationFrame(animationFrameId);
      document.removeEventListener("click", closeOnOutsideEvent);
      document.removeEventListener("keyup", closeOnOutsideEvent);
    };
  }, [isOpen, isMobile]);

  const closeAndShowNext = () => {
    setOpen(false);
    scrollToNextCriterion(name, isMobile);
  };
  const content =
    name === "dates" ? (
      <LazyDateCriterion criterion={criterion} onChosen={closeAndShowNext} />
    ) : (
      <CriterionSelector criterion={criterion} onChosen={closeAndShowNext} onEnterAddress={onEnterAddress} />
    );
  return (
    <div ref={card} className={isOpen ? "criterion-card__open" : undefined}>
      <button
        ref={rowButton}
        type="button"
        className="criterion-card__row"
        aria-expanded={isOpen}
        data-e2eid={`criterion-${name}`}
        // Ignores the second click of a double click, which would close the list again.
        onClick={({ detail }) => detail < 2 && setOpen(!isOpen)}
      >
        <CriterionSummary criterion={criterion} />
        <span className="criterion-card__arrow" data-open={isOpen && !isMobile ? true : undefined}>
          <UiIcon name="ChevronRightSolid" color="primary" size="medium" />
        </span>
      </button>
      {isMobile ? (
        <UiDialog
          open={isOpen}
          fullScreen
          hasScrollingContent
          title={t(labels.title)}
          onClose={() => setOpen(false)}
          e2eid={`criterion-${name}-fullscreen`}
        >
          <div className="criterion-card__full">{content}</div>
        </UiDialog>
      ) : (
        isOpen && content
      )}
    </div>
  );
}

const getCriterionDomElements = () => [...document.querySelectorAll<HTMLElement>("[data-criterion]")];

/**
 * Scrolls to the next criterion. On a wide screen, also moves the keyboard focus there, even while the list is loading.
 */
function scrollToNextCriterion(name: string, isMobile: boolean): void {
  // Finds the next criterion by its position, because the card of a combined criterion is replaced after a selection.
  const nextIndex = getCriterionDomElements().findIndex(({ dataset }) => dataset.criterion === name) + 1;
  requestAnimationFrame(() => {
    const next = getCriterionDomElements()[nextIndex];
    next?.scrollIntoView({ block: "center", behavior: "smooth" });
    if (!isMobile) (next?.querySelector("button") ?? next)?.focus({ preventScroll: true });
  });
}
