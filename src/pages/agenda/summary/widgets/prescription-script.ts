import type { Kiv } from "../../../../core/kiv.ts";
import { isFlagOn } from "../../../../core/platform-data.ts";
import { getPageGlobals } from "../../../../core/start/globals.ts";
import type { ExternalScript } from "../../../../services/external-script.ts";

interface PrescriptionScript extends ExternalScript {
  /** Access data for clinics without their own. */
  clientId?: string;
  clientSecret?: string;
}

declare module "../../../../core/start/globals.ts" {
  interface KivGlobals {
    /** Scripts of the prescription services. `osigu-sandbox` is the test system of `osigu`. */
    prescriptionScripts?: Partial<Record<"memed" | "osigu" | "osigu-sandbox", PrescriptionScript>>;
  }
}

/** Returns the script of the service, or undefined if the page contains none. */
export function getPrescriptionScript(KIV: Kiv, provider: "memed" | "osigu"): PrescriptionScript | undefined {
  const usesSandbox = isFlagOn(KIV.config.getInstanceConfig("prescriptionSoftwares")?.osigu?.use_sandbox);
  return getPageGlobals().prescriptionScripts?.[provider === "osigu" && usesSandbox ? "osigu-sandbox" : provider];
}

/** Whether doctors can write prescriptions with this service. Nexodata opens a page and needs no script. */
export const isPrescriptionProviderAvailable = (KIV: Kiv, provider: string): boolean =>
  provider === "nexodata" ||
  ((provider === "memed" || provider === "osigu") && Boolean(getPrescriptionScript(KIV, provider)?.src));
