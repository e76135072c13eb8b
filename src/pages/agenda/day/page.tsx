/*
 * Lays out the agenda page: heading, date choice, patient search, the list and a hidden status
 * text for screen readers. The parts share the page's store and not props, so a patient chosen in
 * the search changes the query there, and the list and the announcement follow. The first fetch
 * starts when the page mounts, and each change of the query is also noted on the app object for
 * the way back.
 */
import { useEffect, useRef } from "react";
import { formatTodayInstanceDate } from "../../../core/formats/date-helpers.ts";
import { formatWeekdayDayMonth } from "../../../core/formats/human-dates.ts";
import { getPatient } from "../../../kit/clinic/patient-search.ts";
import { PatientSearchField } from "../../../kit/clinic/patient-search-field.tsx";
import { UiText, useKiv } from "../../../kit/index.ts";
import { getNoPatientFoundText } from "../../../staff/no-patient-found.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { AgendaApp } from "../index.ts";
import {
  encodeAgendaQuery,
  fetchReservationsIfNeeded,
  isLimitedToOwnBookings,
  updateAgendaUrl,
  updateQueryStringWithParam,
} from "./agenda-thunks.ts";
import { AgendaDateHeader } from "./date-header.tsx";
import { countHiddenAppointments } from "./day-groups.ts";
import { AgendaDayList, getEmptyListText } from "./day-list.tsx";
import { useAgendaDispatch, useAgendaState } from "./store.ts";
import "./agenda.css";

export function AgendaPage({ app }: { app: AgendaApp }) {
  const KIV = useKiv();
  const dispatch = useAgendaDispatch();
  const query = useAgendaState((state) => state.reservations.querystring);

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only once, with the query in the URL
  useEffect(() => {
    updateAgendaUrl(KIV, query, true);
    // Runs once because later changes of the query do their own fetching through
    // updateQueryStringWithParam.
    dispatch(fetchReservationsIfNeeded(KIV));
  }, []);
  useEffect(() => {
    // The "agenda:show" event opens this list again, for instance after an appointment, so it has
    // to follow each change of the query.
    app.list = encodeAgendaQuery(KIV, query);
  }, [KIV, app, query]);
  return (
    <div className="qv-agenda" data-e2eid="agenda">
      <div>
        <h1 className="qv-page-title">{t(app.title)}</h1>
        {isLimitedToOwnBookings(KIV) && <UiText color="text_light">{t("Kiv Agenda Own Bookings")}</UiText>}
      </div>
      <div className="qv-agenda__choice">
        <AgendaDateHeader app={app} />
        <AgendaPatientSearch />
      </div>
      <AgendaDayList />
      <p className="qv-visually-hidden" role="status">
        <DayAnnouncement />
      </p>
    </div>
  );
}

/** Tells screen readers which day is shown now, because the focus stays on the arrow button. */
function DayAnnouncement() {
  const KIV = useKiv();
  const { items, isFetching, hasFailed, querystring } = useAgendaState((state) => state.reservations);
  const onlyOwn = useAgendaState((state) => state.showOnlyMyAppointments);
  const { start_date } = querystring;
  // A patient's list has no start_date and is not announced. The surrounding status element stays
  // mounted while this is null, so the text that appears later counts as a change in it.
  if (isFetching || hasFailed || !start_date) return null;
  const hiddenCount = countHiddenAppointments(KIV, items, onlyOwn);
  // With 12 items of which 5 are hidden, 7 are announced. If all 12 are hidden, the count is 0 and
  // the text for an empty list is given the 12 instead.
  const count = items.length - hiddenCount;
  const countText = count > 0 ? t("Kiv Agenda Count", [count]) : getEmptyListText(KIV, hiddenCount);
  return <span>{`${formatWeekdayDayMonth(KIV, start_date)}: ${countText}`}</span>;
}

/**
 * Renders the search field for patients. The selected patient's appointments replace the list of the day. Clearing the
 * field returns to today.
 */
function AgendaPatientSearch() {
  const KIV = useKiv();
  const dispatch = useAgendaDispatch();
  const selectedPatient = useAgendaState((state) => state.searchPatient.selectedUser);
  const userid = useAgendaState((state) => state.reservations.querystring.userid);
  const previousPatient = useRef(selectedPatient);

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only once, for the patient in the URL
  useEffect(() => {
    if (userid) dispatch(getPatient(KIV, userid));
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only when staff select a patient
  useEffect(() => {
    // Must be read before the next line overwrites it. On mounting, the ref holds the current
    // selection, so a patient in the address who is not loaded yet is not mistaken for a cleared
    // field.
    const hadPatient = previousPatient.current !== null;
    previousPatient.current = selectedPatient;
    // Does nothing when the selected patient is already the one in the query, as when the address
    // named the patient. The id is turned into text because the query holds text, so 12 matches
    // "12".
    if (selectedPatient && String(selectedPatient.memberid) !== userid) {
      dispatch(updateQueryStringWithParam(KIV, { userid: String(selectedPatient.memberid) }));
    } else if (!selectedPatient && hadPatient && userid && empty(KIV.querystring.userid)) {
      // Where the app was opened for one fixed patient, clearing the field does not lead to
      // today's list.
      dispatch(updateQueryStringWithParam(KIV, { start_date: formatTodayInstanceDate(KIV) }));
    }
  }, [selectedPatient]);
  return <PatientSearchField needsOnlyId optFutureRes noResultPlaceholder={getNoPatientFoundText(KIV, true)} />;
}
