import "./contact-panel.css";
import { t } from "../../translations/translator.ts";
import type { Kiv } from "../kiv.ts";
import template from "./contactus.hbs";

/** A location of the clinic; `opening_hrs` is markup written by the clinic. */
export interface ClinicLocation {
  areaTitle?: string;
  webTitle?: string;
  address?: string;
  city?: string;
  landline?: string;
  adminEmail?: string;
  opening_hrs?: string;
  tags?: string;
}

let cachedMarkup: string | undefined;

/** Returns an empty list after an error, because the panel can still show the phone number. */
export async function fetchClinicLocations(KIV: Kiv): Promise<ClinicLocation[]> {
  try {
    return (await KIV.request("area:entities")).toJSON() as ClinicLocation[];
  } catch (failure) {
    KIV.log(failure);
    return [];
  }
}

function renderContactMarkup(KIV: Kiv, areas: ClinicLocation[]): string {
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

/** Shows the contact panel in place of the page, or hides it again. Closing it returns the focus to the `opener`. */
export function toggleContactPanel(KIV: Kiv, areas: ClinicLocation[], opener?: Element | null): void {
  document.body.click();
  KIV.TM.unblockLoading();
  const container = document.getElementById("contactus-container");
  if (!container) return;
  const isOpening = container.classList.contains("qv-hide");
  document.body.classList.toggle("find", isOpening);
  if (isOpening) {
    container.innerHTML = cachedMarkup ?? renderContactMarkup(KIV, areas);
    // Caches the panel only if it contains locations. Otherwise the panel would stay without locations after a failed
    // request.
    if (areas.length) cachedMarkup = container.innerHTML;
  }
  KIV.TM.hide(".header-page");
  KIV.TM.toggleMainRegion("#contactus-container");
  if (!isOpening) return;

  const close = () => {
    window.removeEventListener("hashchange", close);
    if (container.classList.contains("qv-hide")) return;
    toggleContactPanel(KIV, areas);
    if (opener instanceof HTMLElement) opener.focus({ preventScroll: true });
  };
  // Closes the panel on a page change, because it would cover the new page.
  window.addEventListener("hashchange", close);
  container.querySelector(".js-contactus-close")?.addEventListener("click", close);
  container.querySelector<HTMLElement>("h1")?.focus();
}
