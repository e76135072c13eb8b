import { isOn } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";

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
  return isOn(setting?.[config.isMobileApp() ? "app" : layout]?.enabled);
}

/**
 * Adds the strip of the clinics that have one, for as long as the header lives. Its row is kept free until the score is
 * there, so that the page below stays where it is.
 */
export async function showCertification(
  KIV: Kiv,
  lifetime: AbortSignal,
  add: (row: HTMLElement) => void,
): Promise<void> {
  if (!isCertificationWidgetEnabled(KIV)) return;
  const row = document.createElement("div");
  row.className = "qv-certification noprint";
  add(row);
  lifetime.addEventListener("abort", () => row.remove());
  try {
    const { CertificationStrip } = await KIV.retryLoad(() => import("./certification-strip.ts"));
    if (lifetime.aborted) return;
    const strip = new CertificationStrip(KIV, row);
    lifetime.addEventListener("abort", () => strip.destroy());
    strip.render().show();
  } catch (failure) {
    KIV.log(failure);
    row.hidden = true;
  }
}
