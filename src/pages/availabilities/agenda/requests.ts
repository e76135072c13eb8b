import { entriesOf, type Id, type ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { type AgendaBooking, type AgendaGrid, buildAgendaGrid, type WorkingTime } from "./agenda-grid.ts";

interface AgendaReturn {
  workingtimes?: WorkingTime[];
  reservations?: AgendaBooking[];
}

/** The doctor's appointments of one day at one place. Rejects with whatever came instead. */
async function fetchResourceAgenda(
  KIV: Kiv,
  resourceid: Id,
  areaid: Id,
  start_date: string,
): Promise<ResponseEnvelope<AgendaReturn>> {
  const answer = await KIV.ajaxRest<AgendaReturn>({
    searchPath: "reservations/_agenda_view",
    querystring: { start_date, resourceid, areaid },
    ajax: { options: { method: "GET", nocache: 1 } },
    background: true,
  });
  return answer.result === "OK" ? answer : Promise.reject(answer);
}

export async function loadResourceAgenda(
  KIV: Kiv,
  resourceid: Id,
  areaid: Id,
  start_date: string,
  start_date_num_week: unknown,
): Promise<AgendaGrid> {
  const { return: day } = await fetchResourceAgenda(KIV, resourceid, areaid, start_date);
  return buildAgendaGrid(KIV, entriesOf(day?.workingtimes), entriesOf(day?.reservations), start_date_num_week);
}
