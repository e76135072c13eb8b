/*
 * Fetches the clinic's places and switches a contact panel on and off in place of the page. The
 * panel's markup is built at the first opening and shared by later ones, while its listeners are
 * attached anew at each opening.
 */
import "./contact-panel.css";
import template from "./contactus.hbs";
import type { ListReturn } from "./envelope.ts";
import type { Kiv } from "./kiv.ts";
import { t } from "./translator.ts";

/** A place of the clinic; `opening_hrs` is markup written by the clinic. */
export interface ContactArea {
  areaTitle?: string;
  webTitle?: string;
  address?: string;
  city?: string;
  landline?: string;
  adminEmail?: string;
  opening_hrs?: string;
  tags?: string;
}

/**
 * Keeps the markup of the first opening; later openings reuse it and do not read their `areas`.
 */
let drawn: string | undefined;

/** Without the places the panel still shows the phone number, which matters most. */
export async function fetchAreas(KIV: Kiv): Promise<ContactArea[]> {
  try {
    const answer = await KIV.ajaxRest<ListReturn<ContactArea>>({
      searchPath: "areas",
      loading: { enabled: true },
      preventThrowException: true,
    });
    const list = answer.return;
    // The list arrives either bare or under `results`; an answer with neither gives an empty list.
    return (Array.isArray(list) ? list : list?.results) ?? [];
  } catch (failure) {
    KIV.log(failure);
    return [];
  }
}

function draw(KIV: Kiv, areas: ContactArea[]): string {
  const { config } = KIV;
  return template({
    areas: areas
      .filter(({ tags }) => !String(tags ?? "").includes("isHiddenArea"))
      .map((area) => ({ ...area, title: area.webTitle || area.areaTitle })),
    center_description: config.getInstanceConfig("kivContactsDescription"),
    adminPhone: config.getInstanceConfig("adminPhone"),
    adminEmail: config.getInstanceConfig("adminEmail"),
    schedule_info: config.getInstanceScheduleInfo(),
    translations: { email: t("email"), KIVCall: t("KIV Call") },
  });
}

/** Shows the panel in the page's place; called again, it brings the page back. */
export function toggleContactPanel(KIV: Kiv, areas: ContactArea[]): void {
  document.body.click();
  KIV.TM.unblockLoading();
  const container = document.getElementById("contactus-container");
  if (!container) return;
  // Read before the region is toggled, because the steps below depend on the direction.
  const opens = container.classList.contains("qv-hide");
  document.body.classList.toggle("find", opens);
  if (opens) {
    drawn ??= draw(KIV, areas);
    // Replacing the markup also drops the previous close button with its listener, so buttons do
    // not collect listeners.
    container.innerHTML = drawn;
  }
  KIV.TM.hide(".header-page");
  KIV.TM.toggleMainRegion("#contactus-container");
  if (!opens) return;

  const close = () => {
    // Removed first, so that one opening handles one hash change at most. The class check below
    // matters because toggling an already hidden panel would open it again.
    window.removeEventListener("hashchange", close);
    if (!container.classList.contains("qv-hide")) toggleContactPanel(KIV, areas);
  };
  // Another page would open behind the panel.
  window.addEventListener("hashchange", close);
  container.querySelector(".js-contactus-close")?.addEventListener("click", close);
  container.querySelector<HTMLElement>("h1")?.focus();
}
