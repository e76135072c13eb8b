/*
 * Decides by the clinic's setting whether to show the rating, and loads its view only then. An
 * empty row is inserted before loading, and the `lifetime` signal removes both row and view.
 */
import type { Kiv } from "../../core/kiv.ts";
import { isFlagOn } from "../../core/platform-data.ts";

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivShowHaldenCertificationWidget: Partial<
      Record<"desktop" | "mobile" | "app", { enabled?: number | string } | undefined>
    >;
  }
}

function isCertificationWidgetEnabled({ config }: Kiv): boolean {
  const layout = config.isMobile() ? "mobile" : "desktop";
  const setting = config.getInstanceConfig("kivShowHaldenCertificationWidget");
  // In the mobile app, only the "app" entry counts, whatever the layout. A missing entry means
  // off.
  return isFlagOn(setting?.[config.isMobileApp() ? "app" : layout]?.enabled);
}

/**
 * Adds the clinic's certified rating, if enabled, until `lifetime` is aborted. Reserves its space at once, so that the
 * page does not move.
 */
export async function showCertification(
  KIV: Kiv,
  lifetime: AbortSignal,
  insertRow: (row: HTMLElement) => void,
): Promise<void> {
  if (!isCertificationWidgetEnabled(KIV)) return;
  const row = document.createElement("div");
  row.className = "qv-certification noprint";
  insertRow(row);
  // Registered before the loading starts, so that an abort in the meantime also removes the row.
  lifetime.addEventListener("abort", () => row.remove());
  try {
    const { CertificationStrip } = await KIV.retryLoad(() => import("./certification-strip.ts"));
    // An abort event fires only once. After an abort during loading, the listener below would
    // never run, and the strip would not be destroyed.
    if (lifetime.aborted) return;
    const strip = new CertificationStrip(KIV, row);
    lifetime.addEventListener("abort", () => strip.destroy());
    strip.render().show();
  } catch (failure) {
    // A rating that fails to load must not disturb the page, so the failure is logged and the
    // reserved row hidden.
    KIV.log(failure);
    row.hidden = true;
  }
}
