import { usesNewerPage } from "../../core/config/front-ends.ts";
import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { addRoutes } from "../../screen/index.ts";
import { nameBookedPatient } from "../../staff/booked-for.tsx";
import { gatherMessages } from "../../staff/earlier-messages.ts";
import { empty } from "../../utilities/emptiness.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { decodeQuery, encodeQuery } from "../../utilities/query.ts";
import { showClassicConsole } from "./classic/view.tsx";
import { showConsole } from "./console/view.tsx";
import { patientsGuard } from "./guard.ts";
import { createPatientsApp } from "./module.ts";
import { showPrintPage } from "./print/controller.ts";

export type { PatientsApp } from "./module.ts";

type Param = Id | null;

declare module "../../core/kiv.ts" {
  interface AppEvents {
    /** `replace`: the page before was none to come back to. */
    "patients:show": [userid?: Param];
    "patients:old_show": [querystring?: string];
    "patients:print": [resid: Id];
    "patients:old_print": [resid: Id];
  }
}

const queryFor = (userid?: Param) => (empty(userid) ? "&" : `&userid=${pathSegment(userid)}`);

export function register(KIV: Kiv): void {
  const app = createPatientsApp(KIV);
  KIV.registerSubApp(app);
  KIV.on("route:action", () => gatherMessages(KIV));
  nameBookedPatient(KIV);

  const run = (show: () => void) => KIV.executeAction(app.name, show, [], () => patientsGuard(KIV));
  const isNew = () => usesNewerPage(KIV, "patients");

  const openOld = (query: string) => {
    const encoded = encodeQuery(query);
    KIV.navigate(`patients/query/${encoded}`);
    oldShow(encoded);
  };
  const openNew = (userid?: Param) => {
    KIV.navigate(empty(userid) ? "patients" : `patients/user/${pathSegment(userid)}`);
    index(userid);
  };
  const index = (userid?: Param) => {
    if (isNew()) run(() => showConsole(KIV, app, KIV.querystring.userid || userid || null));
    else openOld(queryFor(userid));
  };
  const oldShow = (encoded?: Param) => {
    if (isNew()) {
      openNew();
      return;
    }
    const query = decodeQuery(String(encoded ?? ""));
    run(() => {
      // Only now: before the sign-in nobody knows who it is.
      const fixed = KIV.querystring.userid;
      if (!empty(fixed) && !query.includes("userid")) openOld(`${query}${queryFor(fixed)}`);
      else showClassicConsole(KIV, app, query);
    });
  };
  const print = (userid?: Param, id?: Param) =>
    run(() => showPrintPage(KIV, app, { querystring: queryFor(userid), id: id ?? "" }));
  const oldPrint = (encoded?: Param, id?: Param) =>
    run(() => showPrintPage(KIV, app, { querystring: decodeQuery(String(encoded ?? "")), id: id ?? "" }));

  KIV.addInitializer(() =>
    addRoutes({
      "patients(/user/:userid)": index,
      "patients(/user/:userid)/print/:id": print,
      "patients/query(/:encoded_querystring)": oldShow,
      "patients/query(/:encoded_querystring)/print/:id": oldPrint,
    }),
  );

  KIV.on("patients:show", openNew);
  KIV.on("patients:old_show", (querystring = "&") => openOld(querystring));
  const openPrint = (resid: Id) =>
    KIV.navigate(`${KIV.getCurrentRoute()}/print/${pathSegment(resid)}`, { trigger: true });
  KIV.on("patients:print", openPrint);
  KIV.on("patients:old_print", openPrint);
}
