import "./contact-panel.css";
import { t } from "../../phrases/translator.ts";
import type { Kiv } from "../kiv.ts";
import template from "./contactus.hbs";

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

let drawn: string | undefined;

/** Without the places the panel still shows the phone number, which matters most. */
export async function fetchAreas(KIV: Kiv): Promise<ContactArea[]> {
  try {
    return (await KIV.request("area:entities")).toJSON() as ContactArea[];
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

/** Shows the panel in the page's place; called again, it brings the page back, and the focus to the `opener`. */
export function toggleContactPanel(KIV: Kiv, areas: ContactArea[], opener?: Element | null): void {
  document.body.click();
  KIV.TM.unblockLoading();
  const container = document.getElementById("contactus-container");
  if (!container) return;
  const opens = container.classList.contains("qv-hide");
  document.body.classList.toggle("find", opens);
  if (opens) {
    container.innerHTML = drawn ?? draw(KIV, areas);
    // Places that could not be had this time are asked for again.
    if (areas.length) drawn = container.innerHTML;
  }
  KIV.TM.hide(".header-page");
  KIV.TM.toggleMainRegion("#contactus-container");
  if (!opens) return;

  const close = () => {
    window.removeEventListener("hashchange", close);
    if (container.classList.contains("qv-hide")) return;
    toggleContactPanel(KIV, areas);
    if (opener instanceof HTMLElement) opener.focus({ preventScroll: true });
  };
  // Another page would open behind the panel.
  window.addEventListener("hashchange", close);
  container.querySelector(".js-contactus-close")?.addEventListener("click", close);
  container.querySelector<HTMLElement>("h1")?.focus();
}
