/*
 * Keeps the first day of a search and shows it on a button that opens a calendar. When the widget
 * is filled, the day comes from the search fields, from a server request or from today's date, and
 * a past day is raised to today. A click in the calendar takes another path: it runs a command
 * whose handler finds the widget, stores the day and updates the route. Both paths meet in
 * selectDate, which keeps the stored day, the start_date search field and the button text in step.
 */
import { getInstanceToday } from "../../../core/formats/date-helpers.ts";
import {
  dateObjToHumanDate,
  getMonthsArray,
  getWeekDaysAbbreviatedArray,
  humanDateToDateObj,
} from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { View } from "../../../framework/index.ts";
import { Datepicker, type DatepickerHandle } from "../../../kit/calendar/datepicker.ts";
import { realEmpty } from "../../../utilities/emptiness.ts";
import { Base, type SearchField } from "../engine/base.ts";
import { findWidget } from "../engine/widget-commands.ts";
import type {} from "./settings.ts";
import "./date_widget.hbs";

declare module "../../../core/kiv.ts" {
  interface Commands {
    "KIV:widget:selectDate": (date: Date) => void;
  }
}

/** Replaces a past day by today. The day may come from an old or incomplete link. */
function replacePastDay(KIV: Kiv, date: Date): Date {
  const today = getInstanceToday(KIV);
  // An invalid date compares as false here, so it also becomes today.
  return date >= today ? date : today;
}

class DateView extends View {
  override template = "date_widget";
  private calendar: DatepickerHandle | undefined;

  constructor(
    private readonly KIV: Kiv,
    private readonly widget: DateWidget,
  ) {
    super({ className: "qv-criterion" });
  }

  private get text(): string {
    const { selectedDate } = this.widget;
    return selectedDate ? dateObjToHumanDate(this.KIV, selectedDate) : "";
  }

  private get button(): HTMLElement | null {
    return this.find("[data-calendar-activator]");
  }

  override data() {
    return { date: this.text };
  }

  override events() {
    return { "click [data-calendar-activator]": () => this.calendar?.toggle() };
  }

  override onShow(): void {
    const { KIV, widget } = this;
    const setExpanded = (isOpen: boolean) => this.button?.setAttribute("aria-expanded", String(isOpen));
    // The calendar gets a selector below the widget's region instead of an element, so it is
    // created once the view is shown. Today is both the month to show and the earliest day.
    this.calendar = Datepicker({
      selector: `${widget.region.selector} [data-qv-calendar]`,
      months: getMonthsArray(KIV),
      weekDays: getWeekDaysAbbreviatedArray(KIV),
      selectedDate: widget.selectedDate ?? undefined,
      dateToShow: getInstanceToday(KIV),
      minDate: getInstanceToday(KIV),
      onOpen: () => setExpanded(true),
      onClose: () => setExpanded(false),
      // The command stores the day first; then the calendar closes and the focus goes back to the
      // button, so keyboard users keep their place.
      onDaySelect: (day) => {
        KIV.execute("KIV:widget:selectDate", day);
        this.calendar?.close();
        this.button?.focus();
      },
    });
  }

  showDate(): void {
    // selectDate also runs before the region shows the view. If there is no button yet, nothing is
    // written, and data() supplies the text later.
    if (this.button) this.button.textContent = this.text;
  }
}

/** Lets the patient choose the first day of the search. */
export class DateWidget extends Base {
  readonly targetFilters: readonly SearchField[] = ["start_date"];
  selectedDate: Date | null = null;
  private view!: DateView;

  protected initWidget(): void {
    this.view = new DateView(this.KIV, this);
  }

  protected async fillWidget(signal: AbortSignal): Promise<void> {
    const date = await this.getFirstDate();
    // Stops a load that was cancelled during the request before it changes the day or the view.
    signal.throwIfAborted();
    // On a repeated fill, the old day and region are cleared and a new view is built. This must
    // come before selectDate, which writes to the current view.
    if (this.status !== "INIT") {
      this.resetWidget();
      this.initWidget();
    }
    this.userSelection.restore();
    this.selectDate(replacePastDay(this.KIV, date));
    this.region.show(this.view);
  }

  private async getFirstDate(): Promise<Date> {
    const { KIV } = this;
    const selectedDay = this.getWantedFields().start_date;
    // A day in the search fields wins, and no request is sent for it.
    if (!realEmpty(selectedDay)) return humanDateToDateObj(KIV, String(selectedDay));
    if (!KIV.config.isSettingOn("enableDynamicStart_date")) return getInstanceToday(KIV);
    try {
      const response = await KIV.ajaxRest<{ start_date?: number | string }>({
        searchPath: "availabilities/_firstdate",
        ajax: { options: { method: "GET" } },
        preventThrowException: true,
      });
      // The server counts in seconds and Date in milliseconds: 1700000000 becomes 1700000000000. A
      // missing or unreadable value gives NaN, which fails the comparison and leads to today.
      const seconds = Number(response.return?.start_date);
      return seconds > 0 ? new Date(seconds * 1000) : getInstanceToday(KIV);
    } catch (failure) {
      KIV.log(failure);
      return getInstanceToday(KIV);
    }
  }

  selectDate(date: Date): void {
    this.selectedDate = date;
    this.setSearchFields({ start_date: dateObjToHumanDate(this.KIV, date) });
    this.view.showDate();
  }

  override resetWidget(): void {
    super.resetWidget();
    this.selectedDate = null;
    this.region.reset();
  }
}

export function registerDateCommand(KIV: Kiv): void {
  KIV.commands.setHandlers({
    "KIV:widget:selectDate": (date) => {
      const widget = findWidget<DateWidget>(KIV, KIV.constants.WIDGET_DATE);
      widget?.selectDate(date);
      widget?.updateQuerystringRoute();
    },
  });
}
