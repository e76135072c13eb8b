import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { addRoutes, type SubApp } from "../../framework/index.ts";
import { collapseReadAlerts } from "../../staff/collapse-read-alerts.ts";
import { initializePatientStrip } from "../../staff/patient-strip.tsx";
import { decodeQuery } from "../../utilities/query.ts";
import { agendaGuard } from "./agenda-guard.ts";
import { encodeAgendaQuery, getAgendaRoute } from "./day/agenda-thunks.ts";
import { showAgendaPage } from "./day/show-agenda-page.tsx";
import { showSummary } from "./summary/show-summary.tsx";

export interface AgendaApp extends SubApp {
  title: string;
  /**
   * Query of the list that was shown last, or an empty text for today's list. The back button of an appointment opens
   * this list.
   */
  list?: string;
  /** The day that was shown before the user selected a patient. Undefined means today. */
  day?: string;
}

declare module "../../core/kiv.ts" {
  interface KivEventMap {
    /** Opens the list that was shown last. If there is none, opens the list of `day`, which is today by default. */
    "agenda:show": [day?: string | null];
  }
}

export function register(KIV: Kiv): void {
  const app: AgendaApp = {
    name: "AgendaApp",
    page: "agenda",
    title: "Kiv Appointments",
    onStop() {
      app.list = undefined;
      app.day = undefined;
    },
  };
  KIV.registerSubApp(app);
  // Collapses the messages about previous patients when staff open another page, so that they do not cover the next
  // patient.
  KIV.on("route:action", () => collapseReadAlerts(KIV));
  initializePatientStrip(KIV);

  const guard = () => agendaGuard(KIV);
  const showList = (query?: Id | null) =>
    KIV.executeAction(
      app.name,
      (text: string) => showAgendaPage(KIV, app, text),
      [decodeQuery(String(query ?? ""))],
      guard,
    );
  const openList = (query = "") => {
    KIV.navigate(getAgendaRoute(query));
    showList(query);
  };
  const openSummary = (resid?: Id | null) => {
    if (resid) KIV.executeAction(app.name, (id: Id) => showSummary(KIV, app, id), [resid], guard);
    else openList();
  };

  KIV.addInitializer(() =>
    addRoutes({
      agenda: () => openList(),
      "agenda/query(/:encoded_querystring)": showList,
      "agenda/:id/summary": openSummary,
    }),
  );

  KIV.on("agenda:show", (day) => openList(app.list ?? encodeAgendaQuery(KIV, day ? { start_date: day } : {})));
}
