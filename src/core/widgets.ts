/*
 * Declares the functions that control the page's widgets, together with the state of the voice
 * call, which is a single optional object beside the functions that manage it.
 */
import type { Id } from "./envelope.ts";
import type { Kiv } from "./kiv.ts";

/** The voice call that is open; its widget fills in the call itself. */
export interface VoipWidget {
  active: boolean;
  call: unknown;
  conversation: unknown;
  /**
   * May be absent, so check for it before calling.
   */
  cleanup?: () => void;
}

export interface WidgetMembers {
  VoipWidget?: VoipWidget;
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
  destroyInsuranceCardNumberSelect(): void;
  toggleCloseButtonLauncherEmbedded(show?: boolean): void;
}

export declare function widgetMembers(KIV: Kiv): WidgetMembers;
