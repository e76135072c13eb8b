/*
 * Requests a doctor's day at one location and turns the answer into an agenda grid. A result other
 * than "OK" rejects before a grid is built, and loadResourceAgenda passes that rejection on, so
 * its caller must handle it.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { getNestedItems, type Id, type ResponseEnvelope } from "../../../core/platform-data.ts";
import { type AgendaBooking, type AgendaGrid, buildAgendaGrid, type WorkingHours } from "./agenda-grid.ts";

interface AgendaResponse {
  workingtimes?: WorkingHours[];
  reservations?: AgendaBooking[];
}

/**
 * Fetches the doctor's appointments of one day at one location. Rejects with the response if the result is not "OK".
 */
async function fetchResourceAgenda(
  KIV: Kiv,
  resourceid: Id,
  areaid: Id,
  start_date: string,
): Promise<ResponseEnvelope<AgendaResponse>> {
  const response = await KIV.ajaxRest<AgendaResponse>({
    searchPath: "reservations/_agenda_view",
    querystring: { start_date, resourceid, areaid },
    ajax: { options: { method: "GET", nocache: 1 } },
    background: true,
  });
  return response.result === "OK" ? response : Promise.reject(response);
}

export async function loadResourceAgenda(
  KIV: Kiv,
  resourceid: Id,
  areaid: Id,
  start_date: string,
  start_date_num_week: unknown,
): Promise<AgendaGrid> {
  // The weekday is not part of the request. It only selects the matching working hours in
  // buildAgendaGrid, so it must belong to start_date.
  const { return: day } = await fetchResourceAgenda(KIV, resourceid, areaid, start_date);
  return buildAgendaGrid(
    KIV,
    getNestedItems(day?.workingtimes),
    getNestedItems(day?.reservations),
    start_date_num_week,
  );
}
