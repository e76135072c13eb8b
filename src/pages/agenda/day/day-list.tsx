import { Fragment, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { formatClockTime, formatWeekdayDayMonth } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { ownWords } from "../../../core/memory/drafts.ts";
import { classes } from "../../../kit/elements.ts";
import { UiIcon, UiSpinner, UiText, useKiv } from "../../../kit/index.ts";
import { useAppEvent } from "../../../kit/use-app-event.ts";
import { useChanges } from "../../../kit/use-changes.ts";
import { usePortions } from "../../../kit/use-portions.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  getReservationStatusTag,
  isOnSiteReservation,
  isRemoteMeetingReservation,
} from "../../../records/reservation-status.ts";
import { FailedCard, StateCard } from "../../../shell/components/index.ts";
import { changePageFromList, keptListPlace, useKeptPlace } from "../../../shell/list-place.ts";
import { PatientLine } from "../../../staff/patient-line.tsx";
import { summaryRoute } from "../../../staff/visit-under-way.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { serviceName } from "../../../utilities/service-name.ts";
import { countLeftOut, type DayGroup, groupByDay, isPastDay, nextAppointment, seesColleagues } from "./groups.ts";
import { fetchReservationsIfNeeded, listsOwnBookings } from "./operations.ts";
import { useAgenda, useAgendaDispatch } from "./store.ts";

const CLOCK = 30_000;
const PORTION = 30;

/** Who is next. The page stays open all day. */
function useNext(groups: readonly DayGroup[]): ReservationFields | undefined {
  const KIV = useKiv();
  const [time, setTime] = useState(Date.now);
  const nextAt = useCallback(
    (now: number) =>
      nextAppointment(
        KIV,
        groups.flatMap(({ reservations }) => reservations),
        now,
      ),
    [KIV, groups],
  );
  useEffect(() => {
    const timer = setInterval(() => setTime(Date.now()), CLOCK);
    return () => clearInterval(timer);
  }, []);
  useAppEvent("app:seen", () => setTime(Date.now()));
  return useMemo(() => nextAt(time), [nextAt, time]);
}

/** What lies further down may be covered by a phone's bar. */
const IN_SIGHT = 0.9;

/**
 * A patient's list may go back for years. Whoever comes back to a list finds it as it stood. A frame is as tall as its
 * content, and does not scroll.
 */
function useBeginAtNext(KIV: Kiv, isDrawn: boolean, userid = ""): void {
  const begun = useRef<string>(undefined);
  useLayoutEffect(() => {
    if (!isDrawn || begun.current === userid) return;
    begun.current = userid;
    if (window.history.state?.listPlace || KIV.config.isInIFrame()) return;
    const next =
      document.querySelector(".qv-agenda-row--next") ??
      document.querySelector(".qv-agenda__day:not(.qv-agenda__day--past) .qv-agenda-row");
    const isSeen = next && next.getBoundingClientRect().bottom < window.innerHeight * IN_SIGHT;
    if (!isSeen) next?.scrollIntoView({ block: "center" });
  }, [KIV, isDrawn, userid]);
}

export function AgendaDayList() {
  const KIV = useKiv();
  const dispatch = useAgendaDispatch();
  const { items, isFetching, hasFailed, failure, querystring, today } = useAgenda((state) => state.reservations);
  const onlyOwn = useAgenda((state) => state.showOnlyMyAppointments);
  const groups = useMemo(() => groupByDay(KIV, items, onlyOwn), [KIV, items, onlyOwn]);
  const leftOut = countLeftOut(KIV, items, onlyOwn);
  const hasSwitch = useAgenda((state) => state.showOnlyMyAppointmentsOptionVisibility);
  const wayToOthers = hasSwitch ? t("Kiv Agenda Show Others") : "";
  const next = useNext(groups);
  const isDrawn = !isFetching && groups.length > 0;
  useKeptPlace(KIV, isDrawn);
  useBeginAtNext(KIV, isDrawn, querystring.userid);
  if (isFetching) return <UiSpinner />;
  if (hasFailed) {
    return (
      <FailedCard
        title={t("Kiv Agenda Failed")}
        reason={failure}
        onRetry={() => void dispatch(fetchReservationsIfNeeded(KIV))}
      />
    );
  }
  if (groups.length === 0) {
    const text = `${emptyDayText(KIV, leftOut, querystring.userid)} ${leftOut > 0 ? wayToOthers : ""}`;
    return <StateCard icon="MagnifyingGlassLight" text={text.trim()} />;
  }
  // A patient's list opens at what is to come: nobody would see it further up.
  const firstToCome = groups.find(({ date }) => !isPastDay(KIV, date, today)) ?? groups[0];
  return groups.map((group) => (
    <Fragment key={group.date}>
      {leftOut > 0 && group === firstToCome && (
        <UiText color="text_light">
          {t("Kiv Agenda Left Out", [leftOut])} {wayToOthers}
        </UiText>
      )}
      <Day group={group} nextResid={next?.resid} />
    </Fragment>
  ));
}

/** `userid` is whose list it is; without one it is a day's. */
export function emptyDayText(KIV: Kiv, leftOut: number, userid?: string): string {
  if (leftOut > 0) return t("Kiv Resource Agenda No Appointments: own");
  if (listsOwnBookings(KIV)) return t("Kiv Resource Agenda No Appointments: booked");
  return t(
    userid && !seesColleagues(KIV)
      ? "Kiv Resource Agenda No Appointments: with you"
      : "Kiv Resource Agenda No Appointments",
  );
}

function Day({ group: { date, reservations }, nextResid }: { group: DayGroup; nextResid: ReservationFields["resid"] }) {
  const KIV = useKiv();
  const before = reservations.findIndex(({ resid }) => resid === nextResid);
  const { drawn, isWhole, endRef } = usePortions(reservations, PORTION + Math.max(0, before), keptListPlace().y);
  const count = reservations.length;
  const today = useAgenda((state) => state.reservations.today);
  const unsaved = ownWords(KIV).map(({ route }) => route);
  const isPast = isPastDay(KIV, date, today);
  return (
    <section className={classes("qv-agenda__day", isPast && "qv-agenda__day--past")}>
      <h2 className="qv-agenda__heading">
        {formatWeekdayDayMonth(KIV, date)}
        <small>
          {isPast && `${t("Kiv Agenda Past")} · `}
          {t("Kiv Agenda Count", [count])}
        </small>
      </h2>
      <ul className="qv-agenda__rows">
        {drawn.map((reservation) => (
          <li key={reservation.resid} id={`res-${reservation.resid}`}>
            <Row
              reservation={reservation}
              isNext={reservation.resid === nextResid}
              hasUnsavedNote={unsaved.includes(summaryRoute(reservation.resid))}
            />
          </li>
        ))}
        {!isWhole && <li key={drawn.length} ref={endRef} aria-hidden="true" />}
      </ul>
    </section>
  );
}

interface RowProps {
  reservation: ReservationFields;
  isNext: boolean;
  hasUnsavedNote: boolean;
}

function Row({ reservation, isNext, hasUnsavedNote }: RowProps) {
  const KIV = useKiv();
  const { startTime, fname, social_name, lname, lname_2, documents_number } = reservation;
  useChanges();
  const { status_text, status_class } = getReservationStatusTag(KIV, reservation);
  const first = `${fname ?? ""}${empty(social_name) ? "" : `/${social_name}`}`;
  const name = [first, lname, lname_2].filter((part) => !empty(part)).join(" ");
  const isOthers = String(reservation.resourceid) !== String(KIV.getLoggedUserId());
  const details = [
    serviceName(reservation),
    isOthers && reservation.resourceName,
    KIV.config.isSearchWidgetEnabled("insurances") && reservation.insuranceTitle,
    isOnSiteReservation(reservation) && reservation.areaTitle,
  ].filter((text): text is string => typeof text === "string" && text !== "");
  return (
    <button
      type="button"
      className={`qv-agenda-row ${isNext ? "qv-agenda-row--next" : ""}`}
      onClick={() => void changePageFromList(KIV, "agenda", summaryRoute(reservation.resid))}
      data-e2eid="agenda-appointment"
    >
      <span className="qv-agenda-row__time">
        {formatClockTime(KIV, startTime)}
        {isNext && <span className="qv-agenda-row__next">{t("Kiv Agenda Next")}</span>}
      </span>
      <span className="qv-agenda-row__about">
        <span className="qv-staff-who">
          <PatientLine name={name} birthday={reservation.birthday} />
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
        {wholeNumber(documents_number) > 0 && (
          <span className="qv-staff-status">
            <UiIcon name="PaperclipSolid" size="small" />
            <span className="qv-visually-hidden">{t("Kiv Agenda Documents", [""])}</span> {documents_number}
          </span>
        )}
      </span>
      <UiIcon name="ChevronRightSolid" color="primary" size="medium" />
    </button>
  );
}
