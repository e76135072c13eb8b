/*
 * Creates the view classes for alerts, dialogs and loading masks, all bound by closure to one
 * `KIV`. An alert first renders its message as plain text through `data()`, then replaces it with
 * sanitized markup once the sanitizer has been imported. Its clicks end in the `alert:close`
 * event, in commands and page changes on `KIV`, or in callbacks from the model. The loading masks
 * and `view_functions` share one advertising object, which starts when a mask is shown and must be
 * stopped when that mask is destroyed.
 */
import { usesNewerPage } from "../core/config/newer-pages.ts";
import type { Kiv } from "../core/kiv.ts";
import { getOpeningOrCurrentRoute } from "../core/navigation/page-route.ts";
import { hasReturnRoute } from "../core/navigation/return-route.ts";
import type { AlertOptions, DialogOptions } from "../core/page/commands.ts";
import { View } from "../framework/index.ts";
import { linkClinicPhone } from "../translations/clinic-phone.ts";
import { t } from "../translations/translator.ts";
import { escapeHtml } from "../utilities/text.ts";
import { type AdvertisingFunctions, createAdvertisingFunctions } from "./advertising.ts";
import "./common/alert.hbs";
import "./common/banner.hbs";
import "./common/banner-mobile.hbs";
import "./common/dialog.hbs";
import "./common/loading.hbs";
import "./common/native_dialog.hbs";
import "./icon-classes.ts";

/**
 * A flag that is set here is enough by itself. `data()` also looks at the flag of the same name in
 * the model.
 */
export interface AlertViewOptions {
  model: AlertOptions;
  showChangeSearch?: boolean;
  showReloadPage?: boolean;
  hideCloseAlertButton?: boolean;
}

/** View of an alert. Its region reads `model` to decide whether the alert closes automatically. */
export interface AlertView extends View {
  readonly model: AlertOptions;
}

export interface DialogViewOptions {
  /** `header`, `body` and `footer` contain HTML. `type` 1 shows the dialog as a warning. */
  model: { header?: string; body?: string; footer?: string; type?: number };
  template?: DialogOptions["template"];
  events?: DialogOptions["events"];
}

/**
 * Becomes the template's data unchanged. If `external` is truthy, dismissing the dialog also opens
 * `link`.
 */
export interface NativeDialogContent {
  msg: string;
  btn_msg: string;
  link?: string;
  external?: unknown;
}

export interface CommonViews {
  Alert: new (options: AlertViewOptions) => AlertView;
  Dialog: new (options: DialogViewOptions) => View;
  NativeDialog: new (record: NativeDialogContent) => View;
  Loading: new () => View;
  LoadingAdv: new () => View;
  view_functions: AdvertisingFunctions & {
    loadingFactory(): View;
    loadingAppDialog(record: NativeDialogContent): View;
  };
}

/**
 * How long an alert takes to fade out. A new search starts only afterwards, so that the page does not move during the
 * fade.
 */
const ALERT_FADE_MS = 500;

/** Returns a message's text without tags. The text is shown until the sanitizer has been loaded. */
function stripMarkup(msg: string): string {
  // Text without "<" is returned as it is, so entities in it are kept and nothing is parsed.
  if (!msg.includes("<")) return msg;
  // `textContent` decodes entities, so the text is escaped again before it is used as HTML. For
  // example, "a &lt; b<br>" becomes "a < b" and then "a &lt; b". Scripts do not run in a document
  // made by `DOMParser`.
  return escapeHtml(new DOMParser().parseFromString(msg, "text/html").body.textContent);
}

export function createCommonViews(KIV: Kiv): CommonViews {
  // A clinic's own search URL takes precedence and leaves the page, so the alert is not cleared
  // and no event follows. Otherwise the alert is cleared first, and the rest waits for its fade.
  const searchAgain = () => {
    const clinicSearchUrl = KIV.config.getInstanceConfig("overridechangeSearchBannerUrl");
    if (clinicSearchUrl) {
      window.location.assign(String(clinicSearchUrl));
      return;
    }
    KIV.execute("KIV:clearAlert");
    setTimeout(() => {
      KIV.TM.updateVisibility({ show: ["#main-region"] });
      // The page is read when the timer fires, not at the click, so a page change during the fade
      // counts. Other pages open the search, the newer search page is reset, and the older one
      // gets the change event with the setting for multiple reservations.
      if (!KIV.isSearchPage(KIV.getCurrentPage())) KIV.changePage("search");
      else if (usesNewerPage(KIV, "search")) KIV.trigger("search:reset");
      else KIV.trigger("search:change", undefined, undefined, KIV.config.isAllowMultipleReservationsEnabled());
    }, ALERT_FADE_MS);
  };

  class Alert extends View {
    override template = "alert";
    readonly model: AlertOptions;

    constructor(private readonly options: AlertViewOptions) {
      super();
      this.model = options.model;
    }

    override data() {
      const { model, options } = this;
      // Decides both the look and the close button. A plain success alert gets neither
      // `qv-with-close` nor a button, while `{ type: "info" }` gets the look "qv-with-close
      // qv-customer-alert", the role "status" and a button.
      const closesAutomatically = model.type === "success" && !model.ignoreTimeout;
      // The model is spread first, so that the computed values below replace its raw ones, above
      // all `msg`.
      return {
        ...model,
        msg: model.msg && linkClinicPhone(stripMarkup(model.msg)),
        changeSearch: (options.showChangeSearch || model.showChangeSearch !== undefined) && t("Search Again"),
        reloadPage:
          (options.showReloadPage || model.showReloadPage !== undefined || model.retry !== undefined) && t("Try now"),
        vcodeLink: model.showVcodeLink && t("Vcode Alert Link"),
        look: `${closesAutomatically ? "" : "qv-with-close"}${model.type === "info" ? " qv-customer-alert" : ""}`,
        role: model.type === "danger" || model.type === "warning" ? "alert" : "status",
        showClose: !closesAutomatically && !options.hideCloseAlertButton && !model.hideCloseAlertButton,
      };
    }

    override events() {
      return {
        "click .js-alert-close": () => this.trigger("alert:close"),
        "click #reload_page": () => {
          // Clears the old alert before the retry, so that an alert shown by the retry itself is
          // not removed. Without a `retry` in the model, the whole app is refreshed.
          KIV.execute("KIV:clearAlert");
          if (this.model.retry) this.model.retry();
          else KIV.refreshKIV();
        },
        "click .js-alert-action": () => this.model.action?.run(),
        "click #change_search": searchAgain,
        "click #vcodeLink": () => {
          const { page = "", route } = getOpeningOrCurrentRoute(KIV);
          // Passes the current page and route as the anchor only if no return route exists yet, so
          // an existing one is not replaced.
          KIV.changePage("login", "vcode", hasReturnRoute(KIV) ? {} : { anchor: { page, route } });
        },
        "click .pageLink": (event: Event, target: HTMLElement) => {
          event.preventDefault();
          event.stopPropagation();
          KIV.CVM.goToPage(event, target);
        },
      };
    }

    override onRender() {
      // Rendering does not wait for the import. If it fails, the error is logged and the plain
      // text stays.
      void this.showMarkup().catch(KIV.log);
    }

    override onShow() {
      // An alert carried over from the previous page, or one with a secondary name, leaves the
      // scroll position alone.
      if (!this.model.isFromPreviousPage && !this.model.secondaryAlertName) KIV.TM.scrollTop();
    }

    /**
     * Adds the message's formatting without scripts, because it may contain text typed by users. Few messages need the
     * sanitizer, so it is loaded on demand.
     */
    private async showMarkup(): Promise<void> {
      // Starts from the model's original message, because the rendered text has already lost its
      // tags. The phone link has to be added again for the same reason.
      const { msg } = this.model;
      if (!msg?.includes("<")) return;
      const { sanitizeHtml } = await import("../kit/sanitize-html.ts");
      // Looked up only after the import, since the element may be gone by then.
      const messageElement = this.find(".qv-message");
      if (messageElement) messageElement.innerHTML = sanitizeHtml(linkClinicPhone(msg)).__html;
    }
  }

  class Dialog extends View {
    constructor(private readonly options: DialogViewOptions) {
      super();
      // Set in the constructor, because the template depends on the options of each dialog.
      this.template = options.template ?? "dialog";
    }

    override data() {
      // 0 is the default type. A `type` in the model replaces it.
      return { type: 0, ...this.options.model };
    }

    override events() {
      return this.options.events ?? {};
    }
  }

  class NativeDialog extends View {
    override template = "native_dialog";

    constructor(private readonly record: NativeDialogContent) {
      super();
    }

    override data() {
      return this.record;
    }

    override events() {
      return {
        "click .dismiss": () => {
          // The dialog closes in either case, and before the link opens in a new tab.
          KIV.execute("KIV:dialog:destroy");
          if (this.record.external) KIV.DM.openURLNewTab(this.record.link ?? "", true);
        },
      };
    }
  }

  class Loading extends View {
    override placeholderKind = "loading" as const;
    override template = "loading";
  }

  // Created once for each call of `createCommonViews`, so the mask below and the callers of
  // `view_functions` start and stop the same rotation.
  const advertising = createAdvertisingFunctions(KIV);

  class LoadingAdv extends View {
    override placeholderKind = "loading" as const;
    override template = "loading_advertising";

    override data() {
      return { advertisers: advertising.getAdvertisers() };
    }

    override onShow() {
      KIV.TM.scrollTop();
      // Starts only when the mask is shown, so its advertisement elements have already been
      // rendered.
      advertising.startAdvLoading();
    }

    override onDestroy() {
      // Needed for each mask that was started, or the rotation would outlive its elements.
      advertising.stopAdvLoading();
    }
  }

  return {
    Alert,
    Dialog,
    NativeDialog,
    Loading,
    LoadingAdv,
    view_functions: Object.assign(advertising, {
      // Counts the advertisements on each call, so the choice follows the current settings.
      // `Object.assign` extends `advertising` itself and does not make a copy.
      loadingFactory: () => (advertising.getAdvertisers().length > 0 ? new LoadingAdv() : new Loading()),
      loadingAppDialog: (record: NativeDialogContent) => new NativeDialog(record),
    }),
  };
}
