import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { addRoutes, type SubApp } from "../../screen/index.ts";
import { nameBookedPatient } from "../../staff/booked-for.tsx";
import { gatherMessages } from "../../staff/earlier-messages.ts";
import { decodeQuery } from "../../utilities/query.ts";
import { listText } from "./day/operations.ts";
import { showDayList } from "./day/view.tsx";
import { agendaGuard } from "./guard.ts";
import { showSummary } from "./summary/view.tsx";

export interface AgendaApp extends SubApp {
  title: string;
  /** The list that was on show last, to which an appointment leads back. */
  list?: string;
  /** The day that was looked at before a patient; none is today. */
  day?: string;
}

declare module "../../core/kiv.ts" {
  interface AppEvents {
    /** `day` is for whoever opened an appointment without a list before. */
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
  // The next patient sees the screen, too.
  KIV.on("route:action", () => gatherMessages(KIV));
  nameBookedPatient(KIV);

  const guard = () => agendaGuard(KIV);
  const show = (query?: Id | null) =>
    KIV.executeAction(
      app.name,
      (text: string) => showDayList(KIV, app, text),
      [decodeQuery(String(query ?? ""))],
      guard,
    );
  const openList = (query = "") => {
    KIV.navigate(`agenda/query${query && `/${query}`}`);
    show(query);
  };
  const summary = (resid?: Id | null) => {
    if (resid) KIV.executeAction(app.name, (id: Id) => showSummary(KIV, app, id), [resid], guard);
    else openList();
  };

  KIV.addInitializer(() =>
    addRoutes({
      agenda: () => openList(),
      "agenda/query(/:encoded_querystring)": show,
      "agenda/:id/summary": summary,
    }),
  );

  KIV.on("agenda:show", (day) => openList(app.list ?? listText(day ? { start_date: day } : {})));
}
