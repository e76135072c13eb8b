/*
 * Connects the commands of the search page to its widgets. Selecting and deselecting take one
 * path: the widget is looked up by name, asked for its leave under an abort signal, and changed
 * only if it agrees and no newer choice has aborted that signal. A change then goes into the URL
 * and starts the search again. The promise of the whole decision is handed to
 * `KIV.searchRun.hold`, while a switch goes straight to the widget.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { t } from "../../../phrases/translator.ts";
import type { Base, Item } from "./base.ts";

declare module "../../../core/kiv.ts" {
  interface Commands {
    "KIV:widget:select": (name: string, item: Item) => Promise<void>;
    "KIV:widget:deselect": (name: string) => Promise<void>;
    "KIV:widget:switch": (name: string, targetName: string) => void;
    "KIV:search:notify": (alert?: AlertOptions) => void;
    "KIV:search:clearAlert": () => void;
  }
  interface AppEvents {
    /** True while something that the search needs is not chosen yet. */
    "search:button:visibility": [isBlocked: boolean];
  }
}

/** The widget that a command is for; a page without it leaves the command alone. */
export function widgetNamed<Widget extends Base = Base>(KIV: Kiv, name: string): Widget | undefined {
  const widget = KIV.widgets[name];
  if (!widget) KIV.log(`Widget ${name} NOT found`);
  return widget as Widget | undefined;
}

type Allows = (widget: Base, signal: AbortSignal) => unknown;

export function registerWidgetCommands(KIV: Kiv): void {
  /** Waits for the widget's leave. A choice made in the meantime counts alone. */
  const decide = async (widget: Base, allows: Allows, take: (widget: Base) => void): Promise<boolean> => {
    const signal = widget.startChoice();
    try {
      const isAllowed = Boolean(await allows(widget, signal));
      // The signal is read after the wait, because a newer choice can abort it while `allows` is
      // pending. An overtaken choice still answers true if it was allowed.
      if (isAllowed && !signal.aborted) take(widget);
      return isAllowed;
    } catch (failure) {
      // An overtaken choice that fails is neither logged nor redrawn, since `redraw` would disturb
      // the display of the newer one.
      if (signal.aborted) return true;
      KIV.log(failure);
      widget.redraw();
      return false;
    }
  };
  const choose = async (name: string, allows: Allows, take: (widget: Base) => void) => {
    const widget = widgetNamed(KIV, name);
    if (widget) await KIV.searchRun.hold(widget, decide(widget, allows, take));
  };

  KIV.commands.setHandlers({
    "KIV:widget:select": (name, item) =>
      choose(
        name,
        (widget, signal) => widget.beforeUserSelect(item, signal),
        (widget) => {
          // False means that the selection is the same as before, so the route and the lists are
          // left alone.
          if (!widget.select(item, true)) return;
          KIV.searchAppLayout?.showChangeSearch();
          widget.updateQuerystringRouteAndSearchAgain();
        },
      ),
    "KIV:widget:deselect": (name) =>
      choose(
        name,
        (widget) => widget.beforeUserDeselect(),
        (widget) => {
          if (widget.deselect(true)) widget.updateQuerystringRouteAndSearchAgain();
        },
      ),
    "KIV:widget:switch": (name, targetName) => widgetNamed(KIV, name)?.switchWidget(targetName, true),
    "KIV:search:notify": (alert) => {
      const region = KIV.searchAppLayout?.searchAlertRegion;
      const Alert = KIV.Common?.Views.Alert;
      if (!region) return;
      if (alert && Alert) {
        const msg = alert.msg || t(alert.type === "success" ? "OK" : "KO");
        region.show(new Alert({ model: { ...alert, msg }, showChangeSearch: true }));
      }
      // Runs without an alert too, so the bare command just brings the region into view.
      KIV.TM.scrollToElement(region.el);
    },
    "KIV:search:clearAlert": () => KIV.searchAppLayout?.searchAlertRegion.closeAlert(),
  });
}
