import { t } from "../../translations/translator.ts";
import type { Kiv } from "../kiv.ts";
import type { Id } from "../platform-data.ts";

/** The current voice call. Its widget sets `call` and `conversation`. */
export interface VoipWidget {
  active: boolean;
  call: unknown;
  conversation: unknown;
  cleanup?: () => void;
}

declare module "../kiv.ts" {
  interface KivEventMap {
    /** The widget of a voice call has appeared or disappeared, or its call has begun or ended. */
    "voip:change": [];
  }
}

export interface LazyWidgetMembers {
  VoipWidget?: VoipWidget;
  /**
   * Fetches the appointment's documents again if the widget that shows them has this id, such as "agenda". Only set
   * while a page shows the widget.
   */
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
  /** Registers the templates of the lists and summaries that only a clinic's own views use. */
  loadTemplatePages(): Promise<void>;
  destroyInsuranceCardNumberSelect(): void;
  toggleCloseButtonLauncherEmbedded(show?: boolean): void;
}

interface WidgetModule {
  /** Shows the widget. May return a function that removes it. */
  start(KIV: Kiv, ...options: unknown[]): undefined | (() => void);
}

export type WidgetImports = Partial<
  Record<"loadVoipWidget" | "loadPolicySelect" | "loadTemplatePages", () => Promise<WidgetModule>>
>;

export function createLazyWidgetMembers(KIV: Kiv, widgetImports: WidgetImports): LazyWidgetMembers {
  let unmountPolicySelect: (() => void) | undefined;

  const startWidget = async (name: keyof WidgetImports, ...options: unknown[]) => {
    const importCode = widgetImports[name];
    if (!importCode) return undefined;
    try {
      const code = await KIV.retryLoad(importCode);
      return code.start(KIV, ...options);
    } catch (failure) {
      KIV.log(failure);
      return undefined;
    }
  };

  return {
    async loadVoipWidget(reservationId, memberId, name, cleanup, fromNewPatientsPage = false) {
      try {
        if (!widgetImports.loadVoipWidget) throw new Error("There is no widget for calls");
        const code = await KIV.retryLoad(widgetImports.loadVoipWidget);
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
      unmountPolicySelect = await startWidget("loadPolicySelect", userid);
    },
    async loadTemplatePages() {
      await startWidget("loadTemplatePages");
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
