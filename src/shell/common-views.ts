import type { AlertOptions, DialogOptions } from "../core/commands.ts";
import type { Kiv } from "../core/kiv.ts";
import type { View } from "../screen/index.ts";

export interface AlertViewOptions {
  model: AlertOptions;
  showChangeSearch?: boolean;
  showReloadPage?: boolean;
  hideCloseAlertButton?: boolean;
}

/** The alert's view; its region reads the record to know whether the alert closes by itself. */
export interface AlertView extends View {
  readonly model: AlertOptions;
}

export interface DialogViewOptions {
  /** `header`, `body` and `footer` are markup; `type` 1 gives the warning look. */
  model: { header?: string; body?: string; footer?: string; type?: number };
  template?: DialogOptions["template"];
  events?: DialogOptions["events"];
}

export interface NativeDialogRecord {
  msg: string;
  btn_msg: string;
  link?: string;
  external?: unknown;
}

export interface Advertiser {
  image?: string;
  title?: string;
  text?: string;
  link?: string;
  KIVMessageURL?: string;
}

export interface CommonViews {
  Alert: new (options: AlertViewOptions) => AlertView;
  Dialog: new (options: DialogViewOptions) => View;
  NativeDialog: new (record: NativeDialogRecord) => View;
  Loading: new (options?: unknown) => View;
  LoadingAdv: new () => View;
  view_functions: {
    timeoutID: ReturnType<typeof setTimeout> | undefined;
    getAdvertisers(): Advertiser[];
    loadingFactory(options?: unknown): View;
    loadingAppDialog(record: NativeDialogRecord): View;
    startAdvLoading(index?: number): void;
    stopAdvLoading(): void;
  };
}

export declare function commonViews(KIV: Kiv): CommonViews;
