import { t } from "../../phrases/translator.ts";
import type { Id } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";

/** The voice call that is open; its widget fills in the call itself. */
export interface VoipWidget {
  active: boolean;
  call: unknown;
  conversation: unknown;
  cleanup?: () => void;
}

declare module "../kiv.ts" {
  interface AppEvents {
    /** A call's widget has appeared or gone, or its call has begun or ended. */
    "voip:change": [];
  }
}

export interface WidgetMembers {
  VoipWidget?: VoipWidget;
  /** There while a page shows an appointment's files: fetches the list with that id again. */
  UploadDocument?: { loadDocuments(options: { silent: boolean; id: string }): void };
  loadVoipWidget(
    reservationId: Id | null,
    memberId: Id,
    name: string,
    cleanup?: () => void,
    fromNewPatientsPage?: boolean,
  ): Promise<void>;
  initGlobalVoipObject(cleanup?: () => void): void;
  setGlobalVoipObjectActive(active: boolean): void;
  isGlobalVoipObjectActive(): boolean;
  destroyGlobalVoipObject(): void;
  loadPolicySelect(userid?: Id | null): Promise<void>;
  /** Fills the registry with the lists and summaries that only a clinic's own views draw. */
  loadTemplatePages(): Promise<void>;
  destroyInsuranceCardNumberSelect(): void;
  toggleCloseButtonLauncherEmbedded(show?: boolean): void;
}

interface WidgetCode {
  /** Mounts the widget; may answer the operation that unmounts it. */
  start(KIV: Kiv, ...options: unknown[]): undefined | (() => void);
}

export type WidgetTable = Partial<
  Record<"loadVoipWidget" | "loadPolicySelect" | "loadTemplatePages", () => Promise<WidgetCode>>
>;

export function widgetMembers(KIV: Kiv, widgets: WidgetTable): WidgetMembers {
  let unmountPolicySelect: (() => void) | undefined;

  const start = async (name: keyof WidgetTable, ...options: unknown[]) => {
    const load = widgets[name];
    if (!load) return undefined;
    try {
      const code = await KIV.retryLoad(load);
      return code.start(KIV, ...options);
    } catch (failure) {
      KIV.log(failure);
      return undefined;
    }
  };

  return {
    async loadVoipWidget(reservationId, memberId, name, cleanup, fromNewPatientsPage = false) {
      try {
        if (!widgets.loadVoipWidget) throw new Error("There is no widget for calls");
        const code = await KIV.retryLoad(widgets.loadVoipWidget);
        code.start(KIV, reservationId, memberId, name, cleanup, fromNewPatientsPage);
      } catch (failure) {
        KIV.log(failure);
        KIV.execute("KIV:alert", { type: "danger", msg: t("KIV Voip Widget Not Loaded") });
        cleanup?.();
      }
    },
    initGlobalVoipObject(cleanup) {
      KIV.VoipWidget = { active: true, call: undefined, conversation: undefined, cleanup };
      KIV.trigger("voip:change");
    },
    setGlobalVoipObjectActive(active) {
      if (KIV.VoipWidget) KIV.VoipWidget.active = active;
      KIV.trigger("voip:change");
    },
    isGlobalVoipObjectActive: () => Boolean(KIV.VoipWidget?.active),
    destroyGlobalVoipObject() {
      const cleanup = KIV.VoipWidget?.cleanup;
      delete KIV.VoipWidget;
      cleanup?.();
      KIV.trigger("voip:change");
    },
    async loadPolicySelect(userid = null) {
      unmountPolicySelect = await start("loadPolicySelect", userid);
    },
    async loadTemplatePages() {
      await start("loadTemplatePages");
    },
    destroyInsuranceCardNumberSelect() {
      unmountPolicySelect?.();
      unmountPolicySelect = undefined;
    },
    toggleCloseButtonLauncherEmbedded(show) {
      if (!KIV.config.isOldLauncher(KIV)) return;
      const button = document.querySelector<HTMLElement>("[qv-kiv-launcher-close-button]");
      button?.classList.toggle("qv-hide", show !== true);
    },
  };
}
