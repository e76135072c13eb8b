import type { Kiv } from "../../../../core/kiv.ts";
import { alertOf } from "../../../../core/page/regions.ts";
import type { ReservationFields } from "../../../../records/reservation-fields.ts";
import { loadConfiguredScript } from "../../../../services/provider-script.ts";
import { accentColor } from "../../../../utilities/accent-color.ts";

type Handler<Payload> = (payload?: Payload) => void;

/** What the app uses of the service's script. */
interface MemedModules {
  event: {
    add(name: "core:moduleInit", handler: Handler<{ name?: string }>): void;
    add(name: "core:moduleHide", handler: Handler<{ moduleName?: string }>): void;
  };
}
interface MemedHub {
  command: { send(module: string, command: string, data: object): Promise<unknown> };
  module: { show(module: string): void };
  event: {
    add(name: "prescricaoImpressa", handler: Handler<{ prescricao?: { id?: string | number } }>): void;
    add(name: "prescricaoExcluida", handler: Handler<string | number>): void;
  };
  server: { unbindEvents(): void };
}

declare global {
  interface Window {
    MdSinapsePrescricao?: MemedModules;
    MdHub?: MemedHub;
  }
}

const PRESCRIPTIONS = "plataforma.prescricao";
/** Milliseconds after which a module that does not show itself counts as missing. */
const PATIENCE = 30_000;

interface MemedOptions {
  token: string;
  patient: ReservationFields;
  /** Asked again once the script has come: the page may have been left meanwhile. */
  isWanted(): boolean;
  onHide(): void;
  onPrinted(prescription: string | number): void;
  onDeleted(prescription: string | number): void;
}

let script: HTMLScriptElement | undefined;
let stopWatching = () => {};

/**
 * Only a new start takes away what an outside script has put over the page: a patient's prescription must not lie over
 * the sign-in. What is said there is still to be read.
 */
function watchSession(KIV: Kiv): void {
  stopWatching();
  const startAnew = () => {
    const alert = alertOf(KIV.alertRegion);
    if (alert) KIV.localStorage.set("alert", alert);
    KIV.refreshKIV();
  };
  const onEnd = () => void KIV.once("route:action", startAnew);
  KIV.vent.once("session:reset", onEnd);
  stopWatching = () => void KIV.vent.off("session:reset", onEnd);
}

/** Settles once the service's window shows; rejects when it does not come. */
export async function openMemed(KIV: Kiv, { token, patient, isWanted, ...tell }: MemedOptions): Promise<void> {
  window.MdHub?.server.unbindEvents();
  window.MdHub = undefined;
  script?.remove();
  script = await loadConfiguredScript(KIV, KIV.config.getInstanceConfig("prescriptionScripts")?.memed, {
    "data-color": accentColor(KIV.config.getInstanceConfig("kiv_buttonBckgnd")) ?? "",
    "data-token": token,
  });
  if (!isWanted()) return;

  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error("The prescription module did not start")), PATIENCE);
    const modules = window.MdSinapsePrescricao;
    modules?.event.add("core:moduleHide", (module) => {
      if (module?.moduleName !== PRESCRIPTIONS) return;
      stopWatching();
      tell.onHide();
    });
    modules?.event.add("core:moduleInit", async (module) => {
      const hub = window.MdHub;
      if (module?.name !== PRESCRIPTIONS || !hub) return;
      clearTimeout(timer);
      if (!isWanted()) return resolve();
      try {
        hub.command.send(PRESCRIPTIONS, "setFeatureToggle", { deletePatient: false, editPatient: false });
        await hub.command.send(PRESCRIPTIONS, "setPaciente", {
          nome: `${patient.fname} ${patient.lname}`,
          telefone: (patient.phone ?? "").replace("+55", ""),
          idExterno: patient.memberid,
          cpf: patient.idnumber,
          data_nascimento: patient.birthday,
        });
      } catch (failure) {
        reject(failure);
        return;
      }
      resolve();
      if (!isWanted()) return;
      watchSession(KIV);
      hub.module.show(PRESCRIPTIONS);
      hub.event.add(
        "prescricaoImpressa",
        (printed) => printed?.prescricao?.id && tell.onPrinted(printed.prescricao.id),
      );
      hub.event.add("prescricaoExcluida", (deleted) => deleted && tell.onDeleted(deleted));
    });
  });
}
