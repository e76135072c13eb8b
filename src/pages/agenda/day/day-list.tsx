/*
 * Renders the fetched appointments as days with rows, and marks the patient who comes next. The
 * items from the store pass through `groupByDay`, which also applies the choice to hide
 * colleagues, and the resulting groups feed both the sections and the search for the next
 * appointment. The scroll effect finds its target by CSS class after rendering, so it depends on
 * class names set in `DaySection` and `AppointmentRow`. It also needs the next row to be among the
 * first rows drawn, which `DaySection` takes into account when it asks for its first batch.
 */
import { faPaperclip } from "@fortawesome/free-solid-svg-icons";
import { Fragment, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { formatClockTime, formatWeekdayDayMonth } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { getOwnUnsavedTextInfos } from "../../../core/storage/drafts.ts";
import { joinClasses } from "../../../kit/element-props.ts";
import { UiIcon, UiSpinner, UiText, useKiv } from "../../../kit/index.ts";
import { useAppEvent } from "../../../kit/use-app-event.ts";
import { useInfiniteScroll } from "../../../kit/use-infinite-scroll.ts";
import { useRerenderOnPendingChange } from "../../../kit/use-rerender.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  getReservationStatusTag,
  isOnSiteReservation,
  isRemoteMeetingReservation,
} from "../../../records/reservation-status.ts";
import { EmptyStateCard, ErrorCard } from "../../../shell/components/index.ts";
import { getSavedListPosition, openLazyPageFromList, useRestoredListPosition } from "../../../shell/list-position.ts";
import { getDoctorAppointmentRoute } from "../../../staff/ongoing-appointment.ts";
import { PatientNameAndAge } from "../../../staff/patient-name-and-age.tsx";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { getServiceName } from "../../../utilities/service-name.ts";
import { fetchReservationsIfNeeded, isLimitedToOwnBookings } from "./agenda-thunks.ts";
import {
  canSeeColleagues,
  countHiddenAppointments,
  type DayGroup,
  findNextAppointment,
  groupByDay,
  isPastDay,
} from "./day-groups.ts";
import { useAgendaDispatch, useAgendaState } from "./store.ts";

/**
 * `findNextAppointment` counts in whole minutes, so two updates a minute are enough to move the
 * mark without a noticeable delay.
 */
const CLOCK_INTERVAL_MS = 30_000;
const ROWS_PER_BATCH = 30;

/** Returns the next patient's appointment. A timer updates it, because the page stays open all day. */
function useNextAppointment(groups: readonly DayGroup[]): ReservationFields | undefined {
  const KIV = useKiv();
  // Passes `Date.now` itself, not its result, so React calls it only for the first render.
  const [currentTime, setCurrentTime] = useState(Date.now);
  // Searches the groups instead of the store's items, so a hidden appointment can never be marked.
  // Days other than today may stay in the list, because `findNextAppointment` skips them. A new
  // list changes this callback, so the mark is updated at once and not only at the next tick.
  const findNextAt = useCallback(
    (now: number) =>
      findNextAppointment(
        KIV,
        groups.flatMap(({ reservations }) => reservations),
        now,
      ),
    [KIV, groups],
  );
  useEffect(() => {
    const timer = setInterval(() => setCurrentTime(Date.now()), CLOCK_INTERVAL_MS);
    return () => clearInterval(timer);
  }, []);
  // Browsers may slow down timers while a page is hidden, so the time is also updated on this
  // event.
  useAppEvent("app:seen", () => setCurrentTime(Date.now()));
  return useMemo(() => findNextAt(currentTime), [findNextAt, currentTime]);
}

/** Share of the window's height that counts as visible. A phone's toolbar may cover the rest. */
const VISIBLE_WINDOW_RATIO = 0.9;

/**
 * Scrolls to the next appointment, because a patient's list may begin years ago. If no appointment is next, scrolls to
 * the first one that is not on a past day. Does nothing if the window already shows the appointment, if the list
 * returns to a saved scroll position, or inside a frame, which does not scroll.
 */
function useScrollToNextAppointment(KIV: Kiv, isRendered: boolean, userid = ""): void {
  // Remembers whose list was last scrolled, so that a background refresh does not move the page
  // under the user's hands. It starts as `undefined`, which differs from the "" of a day's list,
  // so the first list is handled too. Moving from one day to another keeps "" and does not scroll
  // again.
  const scrolledUserId = useRef<string>(undefined);
  // A layout effect runs before the browser paints, so the user does not first see the top of the
  // list and then a jump.
  useLayoutEffect(() => {
    if (!isRendered || scrolledUserId.current === userid) return;
    // Set before the checks below, so that a list which skips scrolling now is not scrolled by a
    // later render.
    scrolledUserId.current = userid;
    if (window.history.state?.listPosition || KIV.config.isInIFrame()) return;
    // If there is neither a next appointment nor a day that is not past, both searches return null
    // and the page stays where it is.
    const nextRowElement =
      document.querySelector(".qv-agenda-row--next") ??
      document.querySelector(".qv-agenda__day:not(.qv-agenda__day--past) .qv-agenda-row");
    // In a window 800 pixels high, the row's lower edge must be above 720 to count as visible.
    const isVisible =
      nextRowElement && nextRowElement.getBoundingClientRect().bottom < window.innerHeight * VISIBLE_WINDOW_RATIO;
    if (!isVisible) nextRowElement?.scrollIntoView({ block: "center" });
  }, [KIV, isRendered, userid]);
}

export function AgendaDayList() {
  const KIV = useKiv();
  const dispatch = useAgendaDispatch();
  const { items, isFetching, hasFailed, failureText, querystring, today } = useAgendaState(
    (state) => state.reservations,
  );
  const onlyOwn = useAgendaState((state) => state.showOnlyMyAppointments);
  // Keeps the same array until the items or the choice change. Otherwise each render would search
  // for the next appointment again.
  const groups = useMemo(() => groupByDay(KIV, items, onlyOwn), [KIV, items, onlyOwn]);
  const hiddenCount = countHiddenAppointments(KIV, items, onlyOwn);
  const hasToggle = useAgendaState((state) => state.showOnlyMyAppointmentsOptionVisibility);
  // Users without the toggle get no hint, because they could not follow it.
  const showOthersHint = hasToggle ? t("Kiv Agenda Show Others") : "";
  const nextReservation = useNextAppointment(groups);
  // Also false after a failed fetch, since that leaves the list empty. Neither scroll hook acts
  // until there are rows to scroll to.
  const isRendered = !isFetching && groups.length > 0;
  useRestoredListPosition(KIV, isRendered);
  useScrollToNextAppointment(KIV, isRendered, querystring.userid);
  // A background refresh does not dispatch `FETCH_RESERVATIONS`, so the rows stay on screen during
  // it and the spinner appears only for a regular fetch.
  if (isFetching) return <UiSpinner />;
  // Must come before the check for an empty list. A failed fetch also has no items and would
  // otherwise claim that there are no appointments.
  if (hasFailed) {
    return (
      <ErrorCard
        title={t("Kiv Agenda Failed")}
        reason={failureText}
        onRetry={() => void dispatch(fetchReservationsIfNeeded(KIV))}
      />
    );
  }
  if (groups.length === 0) {
    const text = `${getEmptyListText(KIV, hiddenCount, querystring.userid)} ${hiddenCount > 0 ? showOthersHint : ""}`;
    return <EmptyStateCard icon="MagnifyingGlassLight" text={text.trim()} />;
  }
  // Shows the number of hidden appointments above the first upcoming day. The page scrolls there, so a text further up
  // would not be seen.
  const firstUpcomingGroup = groups.find(({ date }) => !isPastDay(KIV, date, today)) ?? groups[0];
  // If all days are past, the count appears above the first group. Dates work as keys because
  // `groupByDay` creates one group per date.
  return groups.map((group) => (
    <Fragment key={group.date}>
      {hiddenCount > 0 && group === firstUpcomingGroup && (
        <UiText color="text_light">{`${t("Kiv Agenda Left Out", [hiddenCount])} ${showOthersHint}`}</UiText>
      )}
      <DaySection group={group} nextResid={nextReservation?.resid} />
    </Fragment>
  ));
}

/**
 * Returns the text for an empty list. `userid` is the patient whose list is shown. It is missing for the list of a day.
 */
export function getEmptyListText(KIV: Kiv, hiddenCount: number, userid?: string): string {
  // Checked first, because appointments do exist here and the other texts would deny that.
  if (hiddenCount > 0) return t("Kiv Resource Agenda No Appointments: own");
  if (isLimitedToOwnBookings(KIV)) return t("Kiv Resource Agenda No Appointments: booked");
  // Says "with you" only to a doctor whose list leaves out what the patient has booked with
  // others. A doctor who sees colleagues gets the general text, because the list covers them too.
  return t(
    userid && !canSeeColleagues(KIV)
      ? "Kiv Resource Agenda No Appointments: with you"
      : "Kiv Resource Agenda No Appointments",
  );
}

function DaySection({
  group: { date, reservations },
  nextResid,
}: {
  group: DayGroup;
  nextResid: ReservationFields["resid"];
}) {
  const KIV = useKiv();
  // Gives -1 if the next appointment is on another day or there is none. `Math.max` below turns
  // that into 0.
  const nextIndex = reservations.findIndex(({ resid }) => resid === nextResid);
  // Asks for enough rows to include the next appointment, so that the scroll effect can find it.
  // With the next one at index 40, the first batch is 70 rows; without one on this day, it is 30.
  const { visibleItems, isComplete, endRef } = useInfiniteScroll(
    reservations,
    ROWS_PER_BATCH + Math.max(0, nextIndex),
    getSavedListPosition().y,
  );
  // Counts the whole day, including rows that are not drawn yet.
  const count = reservations.length;
  const today = useAgendaState((state) => state.reservations.today);
  // A draft is matched to a row by its route, so the rows must build theirs with the same
  // `getDoctorAppointmentRoute` that opens the page.
  const unsavedNoteRoutes = getOwnUnsavedTextInfos(KIV).map(({ route }) => route);
  const isPast = isPastDay(KIV, date, today);
  return (
    <section className={joinClasses("qv-agenda__day", isPast && "qv-agenda__day--past")}>
      <h2 className="qv-agenda__heading">
        {formatWeekdayDayMonth(KIV, date)}
        <small>{`${isPast ? `${t("Kiv Agenda Past")} · ` : ""}${t("Kiv Agenda Count", [count])}`}</small>
      </h2>
      <ul className="qv-agenda__rows">
        {visibleItems.map((reservation) => (
          <li key={reservation.resid} id={`res-${reservation.resid}`}>
            <AppointmentRow
              reservation={reservation}
              isNext={reservation.resid === nextResid}
              hasUnsavedNote={unsavedNoteRoutes.includes(getDoctorAppointmentRoute(reservation.resid))}
            />
          </li>
        ))}
        {!isComplete && <li key={visibleItems.length} ref={endRef} aria-hidden="true" />}
      </ul>
    </section>
  );
}

interface AppointmentRowProps {
  reservation: ReservationFields;
  isNext: boolean;
  hasUnsavedNote: boolean;
}

function AppointmentRow({ reservation, isNext, hasUnsavedNote }: AppointmentRowProps) {
  const KIV = useKiv();
  const { startTime, fname, social_name, lname, lname_2, documents_number } = reservation;
  useRerenderOnPendingChange();
  const { status_text, status_class } = getReservationStatusTag(KIV, reservation);
  // A first name "Anna" with the social name "Leo" becomes "Anna/Leo".
  const firstNames = `${fname ?? ""}${empty(social_name) ? "" : `/${social_name}`}`;
  const name = [firstNames, lname, lname_2].filter((part) => !empty(part)).join(" ");
  // Compares as text, because an id may be a number in one place and a text in the other. The
  // doctor's name is shown only if the appointment is not in the user's own calendar.
  const isInOtherCalendar = String(reservation.resourceid) !== String(KIV.getLoggedUserId());
  // A part that does not apply is `false` or missing. The filter removes these and empty texts, so
  // no separator is left without a text beside it.
  const details = [
    getServiceName(reservation),
    isInOtherCalendar && reservation.resourceName,
    KIV.config.isSearchWidgetEnabled("insurances") && reservation.insuranceTitle,
    isOnSiteReservation(reservation) && reservation.areaTitle,
  ].filter((text): text is string => typeof text === "string" && text !== "");
  return (
    <button
      type="button"
      className={`qv-agenda-row ${isNext ? "qv-agenda-row--next" : ""}`}
      onClick={() => void openLazyPageFromList(KIV, "agenda", getDoctorAppointmentRoute(reservation.resid))}
      data-e2eid="agenda-appointment"
    >
      <span className="qv-agenda-row__time">
        <span>{formatClockTime(KIV, startTime)}</span>
        {isNext && <span className="qv-agenda-row__next">{t("Kiv Agenda Next")}</span>}
      </span>
      <span className="qv-agenda-row__about">
        <span className="qv-staff-who">
          <PatientNameAndAge name={name} birthday={reservation.birthday} />
        </span>
        <span className="qv-agenda-row__details">{details.join(" · ")}</span>
      </span>
      <span className="qv-agenda-row__tags">
        <span className={`qv-staff-status qv-staff-status--${status_class}`}>{status_text}</span>
        {hasUnsavedNote && (
          <span className="qv-staff-status qv-staff-status--warning">{t("Kiv Agenda Note Unsaved")}</span>
        )}
        {isRemoteMeetingReservation(reservation) && (
          <span className="qv-staff-status">
            <UiIcon name="VideoLight" size="small" /> {t("Online")}
          </span>
        )}
        {toInteger(documents_number) > 0 && (
          <span className="qv-staff-status">
            <UiIcon name={faPaperclip} size="small" />
            <span className="qv-visually-hidden">{t("Kiv Agenda Documents", [""])}</span>{" "}
            <span>{documents_number}</span>
          </span>
        )}
      </span>
      <UiIcon name="ChevronRightSolid" color="primary" size="medium" />
    </button>
  );
}
