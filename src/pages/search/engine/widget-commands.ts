/*
 * Registers the commands through which views and tests change a widget's selection, and those that
 * show or close the search alert. Selecting and deselecting share one path: find the widget, ask
 * it for permission, apply the change, then update the route and search again. The widget updater
 * receives the promise of that check, so it can hold back list reloads until the check has
 * settled.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { t } from "../../../translations/translator.ts";
import type { Base, Item } from "./base.ts";

declare module "../../../core/kiv.ts" {
  interface Commands {
    "KIV:widget:select": (name: string, item: Item) => Promise<void>;
    "KIV:widget:deselect": (name: string) => Promise<void>;
    "KIV:widget:switch": (name: string, targetName: string) => void;
    "KIV:search:notify": (alert?: AlertOptions) => void;
    "KIV:search:clearAlert": () => void;
  }
  interface KivEventMap {
    /** True while the search cannot start, for example because a compulsory criterion is missing. */
    "search:button:visibility": [isBlocked: boolean];
  }
}

/** Returns the widget with this name. Logs a message if the page does not have it. */
export function findWidget<Widget extends Base = Base>(KIV: Kiv, name: string): Widget | undefined {
  const widget = KIV.widgets[name];
  if (!widget) KIV.log(`Widget ${name} NOT found`);
  return widget as Widget | undefined;
}

/**
 * The result may be a plain value or a promise; anything truthy allows the change.
 */
type SelectionCheck = (widget: Base, signal: AbortSignal) => unknown;

export function registerCommonWidgetCommands(KIV: Kiv): void {
  /**
   * Changes the selection after the widget has allowed it. If the user selects something else in the meantime, only the
   * new selection counts.
   */
  const selectIfAllowed = async (
    widget: Base,
    checkSelection: SelectionCheck,
    applySelection: (widget: Base) => void,
  ): Promise<boolean> => {
    const signal = widget.startSelection();
    try {
      const isAllowed = Boolean(await checkSelection(widget, signal));
      if (isAllowed && !signal.aborted) applySelection(widget);
      return isAllowed;
    } catch (failure) {
      // A superseded selection that fails counts as allowed, so it does not make pendingSelection
      // report a refusal. Other failures resolve to false instead of rejecting, because a
      // rejection would leave the widget among the updater's pending selections.
      if (signal.aborted) return true;
      KIV.log(failure);
      widget.redraw();
      return false;
    }
  };
  const changeSelection = async (
    name: string,
    checkSelection: SelectionCheck,
    applySelection: (widget: Base) => void,
  ) => {
    const widget = findWidget(KIV, name);
    // The check already starts while this argument is evaluated, before the updater registers its
    // promise.
    if (widget)
      await KIV.widgetUpdater.waitForSelection(widget, selectIfAllowed(widget, checkSelection, applySelection));
  };

  KIV.commands.setHandlers({
    "KIV:widget:select": (name, item) =>
      changeSelection(
        name,
        (widget, signal) => widget.beforeUserSelect(item, signal),
        (widget) => {
          // If the widget reports no change, the route stays as it is and no new search starts.
          if (!widget.select(item, true)) return;
          KIV.searchAppLayout?.showChangeSearch();
          widget.updateQuerystringRouteAndSearchAgain();
        },
      ),
    "KIV:widget:deselect": (name) =>
      changeSelection(
        name,
        (widget) => widget.beforeUserDeselect(),
        (widget) => {
          if (widget.deselect(true)) widget.updateQuerystringRouteAndSearchAgain();
        },
      ),
    "KIV:widget:switch": (name, targetName) => findWidget(KIV, name)?.switchWidget(targetName, true),
    "KIV:search:notify": (alert) => {
      const region = KIV.searchAppLayout?.searchAlertRegion;
      const Alert = KIV.Common?.Views.Alert;
      if (!region) return;
      if (alert && Alert) {
        // An alert of type danger without a message shows the phrase for KO. Without an alert, the
        // command just scrolls to the region.
        const msg = alert.msg || t(alert.type === "success" ? "OK" : "KO");
        region.show(new Alert({ model: { ...alert, msg }, showChangeSearch: true }));
      }
      KIV.TM.scrollToElement(region.el);
    },
    "KIV:search:clearAlert": () => KIV.searchAppLayout?.searchAlertRegion.closeAlert(),
  });
}
