/*
 * Fetches the services with their waiting times and shows them in a table that the patient can
 * sort. `showWaitingTimes` controls the flow: it starts the request, ignores outdated responses,
 * and opens either the table or the error page. The view builds its rows with
 * `createWaitingTimeRowData`, and later refreshes reach it through `update`. The sort order exists
 * only as `aria-sort` in the DOM, so `update` has to carry it over from the old table to the new
 * one.
 */
import { formatPrice, type PriceOrDescription } from "../../core/formats/money.ts";
import type { Kiv } from "../../core/kiv.ts";
import { showErrorPage } from "../../core/navigation/error-page.ts";
import type { Id } from "../../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../../core/requests/requests.ts";
import { View } from "../../framework/index.ts";
import { loadRightTemplate } from "../../framework/templates.ts";
import type { ActivityFields } from "../../records/catalogue.ts";
import { showPageLoading } from "../../shell/page-loading.ts";
import { createTemplatePageRefresh } from "../../shell/template-page-refresh.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { getServiceName } from "../../utilities/service-name.ts";
import { sortByColumn } from "./sort-table.ts";
import "../../shell/common/back-button.hbs";
import "./first_availability-activities-waiting-times-row.hbs";
import "./first_availability-activities-waiting-times-table.hbs";
import "./table.css";

const PAGE_NAME = "first_availability";
const EMPTY_CELL = " - ";

/**
 * Missing values are checked first, because `Number(null)` is 0 and would be shown as today. For
 * example, 0 gives the text for today, 1 gives "1 day" and 3 uses the plural.
 */
function formatWaitingTime(days: unknown): string {
  if (days === undefined || days === null) return t("No availabilities: waiting time");
  if (Number(days) === 0) return t("KIV Waiting Times Today");
  return `${days} ${Number(days) === 1 ? t("day") : t("days")}`;
}

/**
 * Used for the table and for each row, so that both agree on whether there is a price column.
 */
const shouldShowPrices = ({ config }: Kiv): boolean => config.isSettingOn("price");

/** Returns the service with the texts of its row: price, waiting time and location. */
export function createWaitingTimeRowData(KIV: Kiv, activity: ActivityFields) {
  const { price, waiting_time_in_days: days, first_availability_areaTitle: area } = activity;
  // A separate check from `empty`, which treats the number 0 as empty: a service with a slot today
  // must keep 0 as its sort value.
  const isUnknown = days === undefined || days === null;
  return {
    ...activity,
    service: getServiceName(activity),
    price: empty(price) ? EMPTY_CELL : formatPrice(KIV, price as PriceOrDescription),
    waiting_time_in_days: formatWaitingTime(days),
    first_availability_areaTitle: empty(area) ? EMPTY_CELL : area,
    // `sortPrice` and `sortDays` are empty for services without a price or a free slot, so that these services are
    // always last.
    showsPrices: shouldShowPrices(KIV),
    sortPrice: empty(price) ? "" : price,
    sortDays: isUnknown ? "" : days,
  };
}

class ActivitiesWaitingTimes extends View {
  override template = "first_availability-activities-waiting-times-table";

  constructor(
    private readonly KIV: Kiv,
    private activities: ActivityFields[],
  ) {
    super({ className: "qv-waiting-times" });
  }

  /** Shows new data and keeps the patient's sort order. */
  update(activities: ActivityFields[]): void {
    // Reads the sort order before `render()` replaces the headings that hold it.
    const sortedHeading = this.find<HTMLTableCellElement>("th[aria-sort]");
    const [column = 0, sortDirection] = [sortedHeading?.cellIndex, sortedHeading?.getAttribute("aria-sort")];
    this.activities = activities;
    this.render();
    // Uses the cell index of the heading as an index into the sort buttons. This requires one
    // button in every heading, in the same order.
    const button = this.findAll("[data-sort]")[column];
    if (!button || !sortDirection) return;
    sortByColumn(button);
    // `sortByColumn` starts with ascending, so descending is restored by calling it twice.
    if (sortDirection === "descending") sortByColumn(button);
  }

  override data() {
    return { isEmpty: this.activities.length === 0, showsPrices: shouldShowPrices(this.KIV) };
  }

  override events() {
    return {
      'click [data-navigate="back"]': () => this.KIV.navigateBack(),
      "click [data-sort]": (_: Event, button: HTMLElement) => sortByColumn(button),
    };
  }

  override onShow(): void {
    this.KIV.trigger("showBack", true);
  }

  override onRender(): void {
    const row = loadRightTemplate("first_availability-activities-waiting-times-row");
    const body = this.find("tbody");
    if (body && row)
      body.innerHTML = this.activities.map((activity) => row(createWaitingTimeRowData(this.KIV, activity))).join("");
  }
}

/**
 * Shared by all calls of `showWaitingTimes`, so that only the most recent one may change the page.
 */
let latestRequestId = 0;

export async function showWaitingTimes(KIV: Kiv, typologyid?: Id | null): Promise<void> {
  const requestId = ++latestRequestId;
  const list = KIV.request("activity:entities:new");
  // Spreading `false` adds nothing, so without a typology the query has no `typologyid` at all.
  const querystring = { include_waiting_times: 1, nocache: 1, ...(!empty(typologyid) && { typologyid }) };
  showPageLoading(KIV);
  const request = { querystring, nocache: 1 };
  const response = await list.fetch(KIV, request);
  // Ignores the response if the user has opened another page or another specialty.
  if (requestId !== latestRequestId || KIV.getCurrentPage() !== PAGE_NAME) return;
  if (response.result === "OK") {
    const view = new ActivitiesWaitingTimes(KIV, list.toJSON());
    // Returns undefined if the refresh fails, so that a failure is not mistaken for an empty list.
    const fetchActivities = async () =>
      (await list.fetch(KIV, { ...request, background: true })).result === "OK" ? list.toJSON() : undefined;
    const updateView = (activities: ActivityFields[]) => view.update(activities);
    KIV.mainRegion.show(view, createTemplatePageRefresh(KIV, view, list.toJSON(), fetchActivities, updateView));
    return;
  }
  // Reached only if the response is not OK; the route falls back to the page name if there is no
  // current one.
  showErrorPage(KIV, PAGE_NAME, KIV.getCurrentRoute() ?? PAGE_NAME);
  // Shows the clinic's reason on the error page.
  if (response.exception !== NO_RESPONSE_EXCEPTION) KIV.execute("KIV:alert", { type: "danger", msg: response.msg });
}
