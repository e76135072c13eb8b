import type { ReactNode } from "react";
import type { ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { kitView } from "../../kit/index.ts";
import { t } from "../../phrases/translator.ts";
import type { AreaFields, InsuranceFields, TypologyFields } from "../../records/catalogue.ts";
import { latestVisits } from "../../records/latest-visits.ts";
import { isReservationStartPast } from "../../records/reservation-status.ts";
import { tellMissingPage, waitForList } from "../../shell/waiting.ts";
import { empty } from "../../utilities/emptiness.ts";
import { DoctorPage } from "./doctor/page.tsx";
import { areaTitle, type Doctor, favouritesAmong, recentDoctors } from "./doctors.ts";
import type { FindDoctorApp } from "./index.ts";
import { Home } from "./lists/home.tsx";
import { AreasList, InsurancesList, ResourcesList, TypologiesList } from "./lists/lists.tsx";
import { RecentsResources, RecentsResourcesToContact } from "./lists/recents.tsx";
import "./find-doctor.css";

type ListRequest<Entry> = Parameters<typeof waitForList<Entry>> extends [Kiv, ...infer Rest] ? Rest : never;

const show = (KIV: Kiv, screen: ReactNode) => KIV.mainTransitionRegion.show(kitView(KIV, screen), "never ages");

/** Where the search for a doctor begins takes the place of a list without entries: Back would lead here again. */
function showHomeInstead(KIV: Kiv): void {
  KIV.navigate("find_doctor", { replace: true });
  KIV.trigger("find_doctor:home");
}

function goHome(KIV: Kiv, alert: Partial<AlertOptions> = {}): void {
  showHomeInstead(KIV);
  KIV.execute("KIV:alert", { type: alert.type ?? "warning", msg: alert.msg || t("No Results") });
}

/** A missing answer comes with a text of its own, which nobody has shown yet. */
const tellMissing = (KIV: Kiv, refusal: ResponseEnvelope) => tellMissingPage(KIV, { ...refusal, exception: "" });

const isShown = ({ isHiddenResource }: { [field: string]: unknown }) => empty(isHiddenResource);

export async function showHome(KIV: Kiv, app: FindDoctorApp): Promise<void> {
  if (!app.resources) {
    const read = await waitForList(KIV, KIV.request("resource:entities:new"));
    if (!read) return;
    if ("refusal" in read) {
      tellMissing(KIV, read.refusal);
      return;
    }
    // A clinic without a doctor is more likely a mistake of the moment.
    if (read.entries.length > 0) app.resources = read.entries;
  }
  const doctors = app.resources ?? [];
  show(KIV, <Home doctors={doctors} favourites={favouritesAmong(KIV, doctors)} />);
}

/**
 * The entries of a list on the way to a doctor. Where the platform refuses it, the person starts again from the home
 * screen; one that did not come can be asked for again where it is missing.
 */
async function readList<Entry>(KIV: Kiv, ...wanted: ListRequest<Entry>): Promise<Entry[] | undefined> {
  const read = await waitForList(KIV, ...wanted);
  if (read && "entries" in read) return read.entries;
  if (read) goHome(KIV, { msg: read.refusal.msg });
  return undefined;
}

export async function showTypologies(KIV: Kiv): Promise<void> {
  const typologies = await readList<TypologyFields>(KIV, KIV.request("typology:entities:new"));
  if (typologies) show(KIV, <TypologiesList typologies={typologies.filter(isShown)} />);
}

export async function showAreas(KIV: Kiv): Promise<void> {
  const areas = await readList<AreaFields>(KIV, KIV.request("area:entities:new"));
  if (areas?.length === 0) goHome(KIV);
  else if (areas) {
    show(KIV, <AreasList areas={areas.filter(({ tags }) => !String(tags ?? "").includes("isHiddenArea"))} />);
  }
}

export async function showInsurances(KIV: Kiv): Promise<void> {
  const insurances = (await readList<InsuranceFields>(KIV, KIV.request("insurance:entities:new")))?.filter(isShown);
  if (insurances?.length === 0) goHome(KIV);
  else if (insurances) show(KIV, <InsurancesList insurances={insurances} />);
}

/** What the doctors have in common, in words: mostly known from the list before. Without it the page is still of use. */
async function titleFor(KIV: Kiv, [name, id]: [string, unknown]): Promise<string | undefined> {
  const lists = {
    typologyid: () => KIV.request("typology:entities:new"),
    areaid: () => KIV.request("area:entities:new"),
    insuranceid: () => KIV.request("insurance:entities:new"),
  };
  const list = lists[name as keyof typeof lists]?.();
  await list?.fetch(KIV, { background: true }).catch(() => undefined);
  const entry: Partial<TypologyFields & AreaFields & InsuranceFields> | undefined = list
    ?.toJSON()
    .find((one) => String(Reflect.get(one, name)) === String(id));
  return entry && (entry.typologyTitle || entry.insurance_title || areaTitle(entry));
}

/** The doctors of one specialty, place or insurance, or of one name. */
export async function showResources(KIV: Kiv, ...criterion: [name: string, value: unknown]): Promise<void> {
  const route = KIV.getCurrentRoute();
  const naming = titleFor(KIV, criterion);
  const query = Object.fromEntries([criterion]);
  const doctors = await readList<Doctor>(KIV, KIV.request("resource:entities:new"), query);
  if (doctors?.length === 0) goHome(KIV);
  if (!doctors?.length) return;
  const title = await naming;
  if (KIV.getCurrentRoute() === route) show(KIV, <ResourcesList title={title} doctors={doctors} />);
}

export async function showResource(KIV: Kiv, resourceid: unknown): Promise<void> {
  const query = { resourceid, include_schedules_info: 1 };
  const read = await waitForList<Doctor>(KIV, KIV.request("resource:entities:new"), query);
  if (!read) return;
  if ("refusal" in read) {
    tellMissing(KIV, read.refusal);
    return;
  }
  const [doctor] = read.entries;
  // Links outlive the doctors whom they lead to.
  if (!doctor) {
    goHome(KIV, { msg: `${t("Kiv Doctor Missed")} ${t("Kiv Missed Then")}` });
    return;
  }
  KIV.TM.scrollTop();
  show(KIV, <DoctorPage doctor={favouritesAmong(KIV, [doctor])[0] ?? doctor} />);
}

/** The doctors of the patient's appointments: to open them, or to write to them. */
export async function showRecents(KIV: Kiv, app: FindDoctorApp, purpose: "list" | "contact"): Promise<void> {
  if (!app.recentResources && KIV.isLoggedIn()) {
    const read = await waitForList(KIV, KIV.request("reservation:entities:new"), latestVisits(KIV));
    if (!read) return;
    if ("refusal" in read) {
      tellMissing(KIV, read.refusal);
      return;
    }
    app.recentResources = recentDoctors(read.entries, (last) => isReservationStartPast(KIV, last));
  }
  const Screen = purpose === "list" ? RecentsResources : RecentsResourcesToContact;
  show(KIV, <Screen doctors={app.recentResources ?? []} />);
}
