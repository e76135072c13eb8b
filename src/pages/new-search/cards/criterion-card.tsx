import { type ReactNode, useEffect, useRef, useState } from "react";
import { formatWeekdayDayMonth } from "../../../core/formats/human-dates.ts";
import { UiButton, UiDialog, UiIcon, type UiIconName, useWindowForm } from "../../../kit/index.ts";
import { safeMarkup } from "../../../kit/markup.ts";
import { phraseKeys, t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { forgetLink, isNarrowedByLink } from "../../../visit/visit.ts";
import { isCriterionBlocked } from "../criteria/auto-choice.ts";
import { COMBINED_CRITERION } from "../criteria/constants.ts";
import { isNoSelection, wishTitle } from "../criteria/items.ts";
import { isAnswered } from "../criteria/keys.ts";
import { type Criterion, isPair } from "../criteria/types.ts";
import { isLastPlace, isSuggested } from "../criteria/wizard.ts";
import { CriterionSelector } from "../lists/criterion-selector.tsx";
import { DateAnswers } from "../lists/date-answers.tsx";
import { useSearch, useSearchState } from "../store/context.ts";
import { retryCriterion } from "../store/fetching.ts";
import "./cards.css";

interface CriterionCardProps {
  criterion: Criterion;
  /** Other ways to answer, below the question. */
  children?: ReactNode;
  /** An operator wants to type an address. */
  onAddress?: () => void;
}

const chosenId = ({ selected, cart }: Criterion) =>
  isPair(selected) ? selected.subItem.id : (selected ?? cart[0])?.id;

/** A question with its answer. Where there is a choice, a press opens the possible answers. */
export function CriterionCard({ criterion, children, onAddress }: CriterionCardProps) {
  const { settings } = useSearch();
  const { name, hasFetched, combinedCriteria } = criterion;
  const asked = combinedCriteria.length > 0 ? combinedCriteria : [criterion];
  const isEmpty = asked.every(({ data }) => !data?.length);
  const isBlocked = isCriterionBlocked(criterion, settings);
  return (
    <section className="criterion-card" data-criterion={name} tabIndex={-1}>
      {!hasFetched ? (
        <CriterionLoaderCard criterion={criterion} />
      ) : isEmpty ? (
        <CriterionEmptyCard criterion={criterion} />
      ) : isBlocked ? (
        <div className="criterion-card__row" data-e2eid={`criterion-${name}-${chosenId(criterion)}-blocked`}>
          <Question criterion={criterion} />
        </div>
      ) : (
        <OpenableCard criterion={criterion} onAddress={onAddress} />
      )}
      {hasFetched && !isBlocked && isLastPlace(criterion, settings) && (
        <p className="criterion-card__missed">{t("Kiv Search Last Place")}</p>
      )}
      {hasFetched && <Missed criterion={criterion} />}
      {hasFetched && <Description criterion={criterion} />}
      {children}
    </section>
  );
}

const Icons = ({ icon }: { icon: UiIconName[] }) => (
  <span className="criterion-card__icons">
    {icon.map((glyph) => (
      <UiIcon key={glyph} name={glyph} color="primary" size="large" />
    ))}
  </span>
);

function Question({ criterion }: { criterion: Criterion }) {
  const { KIV } = useSearch();
  const { name, icon, labels, selected, selectedTitle, cart } = criterion;
  const day = name === "dates" && !isPair(selected) && selected?.start_date;
  const chosen = day ? formatWeekdayDayMonth(KIV, day) : selectedTitle;
  const answer = cart.length > 0 ? cart.map(({ title }) => title).join(", ") : chosen;
  return (
    <>
      <Icons icon={icon} />
      <span className="criterion-card__text">
        <span className="criterion-card__question">{t(labels.title)}</span>
        <span className="criterion-card__answer" data-open={!isAnswered(criterion) || undefined}>
          {answer}
        </span>
      </span>
    </>
  );
}

const namelessMissed: Record<string, string | undefined> = phraseKeys({
  resources: "Kiv Doctor Missed",
  activities: "Kiv Service Missed",
});

/** An answer that was given before and does not fit the others any more. */
export function Missed({ criterion }: { criterion: Criterion }) {
  const { settings } = useSearch();
  const { name, missed, cart } = criterion;
  const services = useSearchState((state) => state.multipleCart.cart);
  const given = name === "activities" ? services.map(({ activityid }) => activityid) : cart.map(({ id }) => id);
  const title = missed && wishTitle(missed, given);
  // A link may ask by number alone for a doctor who has left the clinic, or a service that is no more.
  const nameless = missed && !title && !isNoSelection(missed) && namelessMissed[name];
  // Nobody misses what only the page had proposed.
  const isOwn = !isSuggested({ ...criterion, selected: null, cart: [], prevSelection: missed }, settings);
  return isOwn && (title || nameless) ? (
    <p className="criterion-card__missed" role="status">
      {title ? t("Kiv Criterion Missed", [title]) : t(nameless || "")}
    </p>
  ) : null;
}

/** What the clinic says of the chosen answer. */
function Description({ criterion: { selected } }: { criterion: Criterion }) {
  const { description } = (isPair(selected) ? selected.subItem : selected) ?? {};
  if (empty(description)) return null;
  // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned where it is inserted
  return <div className="criterion-card__notice" dangerouslySetInnerHTML={safeMarkup(description ?? "")} />;
}

const namesOf = ({ name, combinedCriteria }: Criterion): string[] =>
  (combinedCriteria.length > 0 ? combinedCriteria.map((one) => one.name) : [name]).map((key) => t(key));

const CriterionLoaderCard = ({ criterion }: { criterion: Criterion }) => (
  <div className="criterion-card__row" role="status">
    <Icons icon={criterion.icon} />
    <span className="criterion-card__text">
      {t(
        criterion.name === COMBINED_CRITERION ? "Kiv Search Combined Loader" : "Kiv Search Criterion Loading",
        namesOf(criterion),
      )}
    </span>
    <UiIcon name="SpinnerThirdSolid" color="primary" rotate />
  </div>
);

/** Texts for a question without any possible answer, by whether it has to be answered. */
const noData: Record<string, string | undefined> = phraseKeys({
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

/** Nothing to choose from: either there is nothing, or the list did not come. */
function CriterionEmptyCard({ criterion }: { criterion: Criterion }) {
  const search = useSearch();
  const { name, icon, error, compulsory, combinedCriteria } = criterion;
  // Earlier questions without a choice are no place to change anything either.
  const isFirst = useSearchState(
    ({ criteria }) =>
      criteria.find(({ isHidden, data, name: one }) => one === name || (!isHidden && data?.length))?.name === name,
  );
  const reason = error ?? combinedCriteria.find((one) => one.error)?.error;
  // No earlier answer could be changed to find more.
  const isHopeless = combinedCriteria.length > 0 || (compulsory && isFirst);
  // Only the address can have narrowed the first question.
  const isLinked = isNarrowedByLink(search.KIV) || isNarrowedByLink(search.getState().originalQuery);
  const nothing = isLinked ? "No Results: outdated link" : "Kiv Criteria Zero Entities Found";
  const text = reason ?? (isHopeless ? nothing : noData[`${compulsory} ${name}`]);
  const retry = () => {
    search.KIV.execute("KIV:clearAlert");
    retryCriterion(search, name);
  };
  const searchAgain = () => {
    forgetLink(search.KIV);
    search.KIV.trigger("search:reset");
  };
  return (
    <div className="criterion-card__row" data-state={compulsory || reason ? "problem" : undefined} role="status">
      <Icons icon={icon} />
      <span className="criterion-card__text">{t(text ?? "Nothing found")}</span>
      {reason && (
        <UiButton type="light" size="small" onClick={retry}>
          {t("Retry")}
        </UiButton>
      )}
      {!reason && isHopeless && isLinked && (
        <UiButton type="light" size="small" onClick={searchAgain}>
          {t("Search Again")}
        </UiButton>
      )}
    </div>
  );
}

function OpenableCard({ criterion, onAddress }: CriterionCardProps) {
  const isMobile = useWindowForm();
  const [isOpen, setOpen] = useState(false);
  const card = useRef<HTMLDivElement>(null);
  const row = useRef<HTMLButtonElement>(null);
  const { name, labels } = criterion;

  // Whoever came here with the keyboard while the list was on its way goes on from the question itself.
  useEffect(() => {
    if (card.current?.parentElement === document.activeElement) row.current?.focus({ preventScroll: true });
  }, []);

  useEffect(() => {
    if (!isOpen || isMobile) return;
    // What is typed at once finds an answer. A tablet's keyboard would cover the list.
    const isTouched = window.matchMedia?.("(pointer: coarse)").matches;
    if (!isTouched) card.current?.querySelector("input")?.focus({ preventScroll: true });
    // What has opened below the window's edge would not be seen. Another list may be closing above it.
    const scrolling = requestAnimationFrame(() =>
      card.current?.scrollIntoView({ block: "nearest", behavior: "smooth" }),
    );
    // Only once a press has done what it was meant for: the page moves as the list closes.
    const leave = (event: MouseEvent | KeyboardEvent) => {
      const place = card.current;
      const isInside = place && (event.composedPath().includes(place) || place.contains(document.activeElement));
      const isEscape = "key" in event && event.key === "Escape";
      if (isInside && !isEscape) return;
      setOpen(false);
      if (isInside) row.current?.focus({ preventScroll: true });
    };
    document.addEventListener("click", leave);
    document.addEventListener("keyup", leave);
    return () => {
      cancelAnimationFrame(scrolling);
      document.removeEventListener("click", leave);
      document.removeEventListener("keyup", leave);
    };
  }, [isOpen, isMobile]);

  const close = () => {
    setOpen(false);
    showNext(name, isMobile);
  };
  const content =
    name === "dates" ? (
      <DateAnswers criterion={criterion} onChosen={close} />
    ) : (
      <CriterionSelector criterion={criterion} onChosen={close} onAddress={onAddress} />
    );
  return (
    <div ref={card} className={isOpen ? "criterion-card__open" : undefined}>
      <button
        ref={row}
        type="button"
        className="criterion-card__row"
        aria-expanded={isOpen}
        data-e2eid={`criterion-${name}`}
        // The second tap of a double tap would close it again.
        onClick={({ detail }) => detail < 2 && setOpen(!isOpen)}
      >
        <Question criterion={criterion} />
        <span className="criterion-card__arrow" data-open={isOpen && !isMobile ? true : undefined}>
          <UiIcon name="ChevronRightSolid" color="primary" size="medium" />
        </span>
      </button>
      {isMobile ? (
        <UiDialog
          open={isOpen}
          fullScreen
          isFilled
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

const cardsOnPage = () => [...document.querySelectorAll<HTMLElement>("[data-criterion]")];

/** The next question comes into view by itself; with a keyboard one goes on from there, also while its list is coming. */
function showNext(name: string, isMobile: boolean): void {
  // By its place: the box for two questions gives way to the one that was answered.
  const position = cardsOnPage().findIndex(({ dataset }) => dataset.criterion === name) + 1;
  requestAnimationFrame(() => {
    const next = cardsOnPage()[position];
    next?.scrollIntoView({ block: "center", behavior: "smooth" });
    if (!isMobile) (next?.querySelector("button") ?? next)?.focus({ preventScroll: true });
  });
}
