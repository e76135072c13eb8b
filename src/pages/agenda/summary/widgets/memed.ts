import type { Kiv } from "../../../../core/kiv.ts";
import { getShownAlertOptions } from "../../../../core/page/regions.ts";
import type { ReservationFields } from "../../../../records/reservation-fields.ts";
import { loadConfiguredScript } from "../../../../services/external-script.ts";
import { parseAccentColor } from "../../../../utilities/accent-color.ts";
import { getPrescriptionScript } from "./prescription-script.ts";

type ModuleEventHandler<Payload> = (payload?: Payload) => void;

/** Reports when a module of the Memed script has started or was closed. */
interface MemedModuleEvents {
  event: {
    add(name: "core:moduleInit", handler: ModuleEventHandler<{ name?: string }>): void;
    add(name: "core:moduleHide", handler: ModuleEventHandler<{ moduleName?: string }>): void;
  };
}
interface MemedHub {
  command: { send(module: string, command: string, data: object): Promise<unknown> };
  module: { show(module: string): void };
  event: {
    add(name: "prescricaoImpressa", handler: ModuleEventHandler<{ prescricao?: { id?: string | number } }>): void;
    add(name: "prescricaoExcluida", handler: ModuleEventHandler<string | number>): void;
  };
  server: { unbindEvents(): void };
}

declare global {
  interface Window {
    MdSinapsePrescricao?: MemedModuleEvents;
    MdHub?: MemedHub;
  }
}

const PRESCRIPTION_MODULE = "plataforma.prescricao";
/** If the module does not start within this time, the app reports an error. */
const MODULE_START_TIMEOUT_MS = 30_000;

interface MemedOptions {
  token: string;
  patient: ReservationFields;
  /** Returns false if the doctor has left the page or signed out while the script was loading. */
  isStillNeeded(): boolean;
  onHide(): void;
  onPrinted(prescription: string | number): void;
  onDeleted(prescription: string | number): void;
}

let scriptElement: HTMLScriptElement | undefined;
let stopWaitingForSessionEnd = () => {};

/**
 * Reloads the app when the next page opens after the end of the session. Otherwise the service's window would cover the
 * sign-in page and still show the prescription. The current alert is saved and shown again after the reload.
 */
function reloadAppAfterSessionEnd(KIV: Kiv): void {
  stopWaitingForSessionEnd();
  const reloadApp = () => {
    const alert = getShownAlertOptions(KIV.alertRegion);
    if (alert) KIV.localStorage.set("alert", alert);
    KIV.refreshKIV();
  };
  const onEnd = () => void KIV.once("route:action", reloadApp);
  KIV.vent.once("session:reset", onEnd);
  stopWaitingForSessionEnd = () => void KIV.vent.off("session:reset", onEnd);
}

/** Opens the prescription service. Rejects if its script cannot be loaded or its window does not appear. */
export async function openMemed(
  KIV: Kiv,
  { token, patient, isStillNeeded, ...callbacks }: MemedOptions,
): Promise<void> {
  window.MdHub?.server.unbindEvents();
  window.MdHub = undefined;
  scriptElement?.remove();
  scriptElement = await loadConfiguredScript(KIV, getPrescriptionScript(KIV, "memed"), {
    "data-color": parseAccentColor(KIV.config.getInstanceConfig("kiv_buttonBckgnd")) ?? "",
    "data-token": token,
  });
  if (!isStillNeeded()) return;

  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error("The prescription module did not start")), MODULE_START_TIMEOUT_MS);
    const modules = window.MdSinapsePrescricao;
    modules?.event.add("core:moduleHide", (module) => {
      if (module?.moduleName !== PRESCRIPTION_MODULE) return;
      stopWaitingForSessionEnd();
      callbacks.onHide();
    });
    modules?.event.add("core:moduleInit", async (module) => {
      const hub = window.MdHub;
      if (module?.name !== PRESCRIPTION_MODULE || !hub) return;
      clearTimeout(timer);
      if (!isStillNeeded()) return resolve();
      try {
        hub.command.send(PRESCRIPTION_MODULE, "setFeatureToggle", { deletePatient: false, editPatient: false });
        await hub.command.send(PRESCRIPTION_MODULE, "setPaciente", {
          nome: `${patient.fname} ${patient.lname}`,
          telefone: (patient.phone ?? "").replace("+55", ""),
          idExterno: patient.memberid,
          cpf: patient.idnumber,
          data_nascimento: patient.birthday,
        });
      } catch (error) {
        reject(error);
        return;
      }
      resolve();
      if (!isStillNeeded()) return;
      reloadAppAfterSessionEnd(KIV);
      hub.module.show(PRESCRIPTION_MODULE);
      hub.event.add("prescricaoImpressa", (event) => event?.prescricao?.id && callbacks.onPrinted(event.prescricao.id));
      hub.event.add("prescricaoExcluida", (prescriptionId) => prescriptionId && callbacks.onDeleted(prescriptionId));
    });
  });
}
