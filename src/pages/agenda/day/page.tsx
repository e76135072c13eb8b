import { useEffect, useRef } from "react";
import { formatTodayInstanceDate } from "../../../core/formats/date-helpers.ts";
import { formatWeekdayDayMonth } from "../../../core/formats/human-dates.ts";
import { getPatient } from "../../../kit/clinic/patient-search.ts";
import { PatientSearchField } from "../../../kit/clinic/patient-search-field.tsx";
import { UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { nobodyFoundText } from "../../../staff/nobody-found.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { AgendaApp } from "../index.ts";
import { AgendaDateHeader } from "./date-header.tsx";
import { AgendaDayList, emptyDayText } from "./day-list.tsx";
import { countLeftOut } from "./groups.ts";
import {
  fetchReservationsIfNeeded,
  listsOwnBookings,
  listText,
  showRoute,
  updateQueryStringWithParam,
} from "./operations.ts";
import { useAgenda, useAgendaDispatch } from "./store.ts";
import "./agenda.css";

export function AgendaPage({ app }: { app: AgendaApp }) {
  const KIV = useKiv();
  const dispatch = useAgendaDispatch();
  const query = useAgenda((state) => state.reservations.querystring);

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, for what the page opens with
  useEffect(() => {
    showRoute(KIV, query, true);
    dispatch(fetchReservationsIfNeeded(KIV));
  }, []);
  useEffect(() => {
    // Tomorrow today's list is another one.
    app.list = query.start_date === formatTodayInstanceDate(KIV) ? "" : listText(query);
  }, [KIV, app, query]);
  return (
    <div className="qv-agenda" data-e2eid="agenda">
      <div>
        <h1 className="qv-page-title">{t(app.title)}</h1>
        {listsOwnBookings(KIV) && <UiText color="text_light">{t("Kiv Agenda Own Bookings")}</UiText>}
      </div>
      <div className="qv-agenda__choice">
        <AgendaDateHeader app={app} />
        <AgendaPatientSearch />
      </div>
      <AgendaDayList />
      <p className="qv-visually-hidden" role="status">
        <ShownDay />
      </p>
    </div>
  );
}

/** Whoever steps to another day stays on the arrow, and hears what has come. */
function ShownDay() {
  const KIV = useKiv();
  const { items, isFetching, hasFailed, querystring } = useAgenda((state) => state.reservations);
  const onlyOwn = useAgenda((state) => state.showOnlyMyAppointments);
  const { start_date } = querystring;
  if (isFetching || hasFailed || !start_date) return null;
  const leftOut = countLeftOut(KIV, items, onlyOwn);
  const count = items.length - leftOut;
  const visits = count > 0 ? t("Kiv Agenda Count", [count]) : emptyDayText(KIV, leftOut);
  return `${formatWeekdayDayMonth(KIV, start_date)}: ${visits}`;
}

/** A chosen patient takes the place of the day; without one it is today again. */
function AgendaPatientSearch() {
  const KIV = useKiv();
  const dispatch = useAgendaDispatch();
  const selected = useAgenda((state) => state.searchPatient.selectedUser);
  const userid = useAgenda((state) => state.reservations.querystring.userid);
  const before = useRef(selected);

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, for the patient whom the address names
  useEffect(() => {
    if (userid) dispatch(getPatient(KIV, userid));
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another choice changes the list
  useEffect(() => {
    const wasChosen = before.current !== null;
    before.current = selected;
    if (selected && String(selected.memberid) !== userid) {
      dispatch(updateQueryStringWithParam(KIV, { userid: String(selected.memberid) }));
    } else if (!selected && wasChosen && userid && empty(KIV.querystring.userid)) {
      dispatch(updateQueryStringWithParam(KIV, { start_date: formatTodayInstanceDate(KIV) }));
    }
  }, [selected]);
  return <PatientSearchField optFutureRes noResultPlaceholder={nobodyFoundText(KIV, true)} />;
}
