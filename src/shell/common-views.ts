import { usesNewerPage } from "../core/config/front-ends.ts";
import type { Kiv } from "../core/kiv.ts";
import { askedPlace } from "../core/navigation/page-route.ts";
import { isOnTheWay } from "../core/navigation/way-back.ts";
import type { AlertOptions, DialogOptions } from "../core/page/commands.ts";
import { tapPhone } from "../phrases/clinic-phone.ts";
import { t } from "../phrases/translator.ts";
import { View } from "../screen/index.ts";
import { escapeMarkup } from "../utilities/text.ts";
import { type AdvertisingFunctions, advertising } from "./advertising.ts";
import "./common/alert.hbs";
import "./common/banner.hbs";
import "./common/banner-mobile.hbs";
import "./common/dialog.hbs";
import "./common/loading.hbs";
import "./common/native_dialog.hbs";
import "./icons.ts";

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

export interface CommonViews {
  Alert: new (options: AlertViewOptions) => AlertView;
  Dialog: new (options: DialogViewOptions) => View;
  NativeDialog: new (record: NativeDialogRecord) => View;
  Loading: new () => View;
  LoadingAdv: new () => View;
  view_functions: AdvertisingFunctions & {
    loadingFactory(): View;
    loadingAppDialog(record: NativeDialogRecord): View;
  };
}

/** The alert has to fade out before the search below it moves. */
const SEARCH_AGAIN_DELAY = 500;

/** What can be shown at once, as text. Without a tag in it, a message is none but text. */
function withoutMarkup(msg: string): string {
  if (!msg.includes("<")) return msg;
  return escapeMarkup(new DOMParser().parseFromString(msg, "text/html").body.textContent);
}

export function commonViews(KIV: Kiv): CommonViews {
  const searchAgain = () => {
    const elsewhere = KIV.config.getInstanceConfig("overridechangeSearchBannerUrl");
    if (elsewhere) {
      window.location.assign(String(elsewhere));
      return;
    }
    KIV.execute("KIV:clearAlert");
    setTimeout(() => {
      KIV.TM.updateVisibility({ show: ["#main-region"] });
      if (!KIV.isSearchPage(KIV.getCurrentPage())) KIV.changePage("search");
      else if (usesNewerPage(KIV, "search")) KIV.trigger("search:reset");
      else KIV.trigger("search:change", undefined, undefined, KIV.config.isAllowMultipleReservationsEnabled());
    }, SEARCH_AGAIN_DELAY);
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
      const goesByItself = model.type === "success" && !model.ignoreTimeout;
      return {
        ...model,
        msg: model.msg && tapPhone(withoutMarkup(model.msg)),
        changeSearch: (options.showChangeSearch || model.showChangeSearch !== undefined) && t("Search Again"),
        reloadPage:
          (options.showReloadPage || model.showReloadPage !== undefined || model.tryAgain !== undefined) &&
          t("Try now"),
        vcodeLink: model.showVcodeLink && t("Vcode Alert Link"),
        look: `${goesByItself ? "" : "qv-with-close"}${model.type === "info" ? " qv-customer-alert" : ""}`,
        role: model.type === "danger" || model.type === "warning" ? "alert" : "status",
        showClose: !goesByItself && !options.hideCloseAlertButton && !model.hideCloseAlertButton,
      };
    }

    override events() {
      return {
        "click .js-alert-close": () => this.trigger("alert:close"),
        "click #reload_page": () => {
          KIV.execute("KIV:clearAlert");
          if (this.model.tryAgain) this.model.tryAgain();
          else KIV.refreshKIV();
        },
        "click .js-alert-action": () => this.model.action?.run(),
        "click #change_search": searchAgain,
        "click #vcodeLink": () => {
          const { page = "", route } = askedPlace(KIV);
          KIV.changePage("login", "vcode", isOnTheWay(KIV) ? {} : { anchor: { page, route } });
        },
        "click .pageLink": (event: Event, target: HTMLElement) => {
          event.preventDefault();
          event.stopPropagation();
          KIV.CVM.goToPage(event, target);
        },
      };
    }

    override onRender() {
      void this.showMarkup().catch(KIV.log);
    }

    override onShow() {
      if (!this.model.isOfLeftPage && !this.model.reminder) KIV.TM.scrollTop();
    }

    /** Messages come from the platform, which may repeat what anybody has typed. What cleans them is rarely needed. */
    private async showMarkup(): Promise<void> {
      const { msg } = this.model;
      if (!msg?.includes("<")) return;
      const { safeMarkup } = await import("../kit/markup.ts");
      const place = this.find(".qv-message");
      if (place) place.innerHTML = safeMarkup(tapPhone(msg)).__html;
    }
  }

  class Dialog extends View {
    constructor(private readonly options: DialogViewOptions) {
      super();
      this.template = options.template ?? "dialog";
    }

    override data() {
      return { type: 0, ...this.options.model };
    }

    override events() {
      return this.options.events ?? {};
    }
  }

  class NativeDialog extends View {
    override template = "native_dialog";

    constructor(private readonly record: NativeDialogRecord) {
      super();
    }

    override data() {
      return this.record;
    }

    override events() {
      return {
        "click .dismiss": () => {
          KIV.execute("KIV:dialog:destroy");
          if (this.record.external) KIV.DM.openURLNewTab(this.record.link ?? "", true);
        },
      };
    }
  }

  class Loading extends View {
    override standsFor = "a page to come" as const;
    override template = "loading";
  }

  const rotation = advertising(KIV);

  class LoadingAdv extends View {
    override standsFor = "a page to come" as const;
    override template = "loading_advertising";

    override data() {
      return { advertisers: rotation.getAdvertisers() };
    }

    override onShow() {
      KIV.TM.scrollTop();
      rotation.startAdvLoading();
    }

    override onDestroy() {
      rotation.stopAdvLoading();
    }
  }

  return {
    Alert,
    Dialog,
    NativeDialog,
    Loading,
    LoadingAdv,
    view_functions: Object.assign(rotation, {
      loadingFactory: () => (rotation.getAdvertisers().length > 0 ? new LoadingAdv() : new Loading()),
      loadingAppDialog: (record: NativeDialogRecord) => new NativeDialog(record),
    }),
  };
}
