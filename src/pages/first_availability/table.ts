/*
 * Loads the services with their waiting times and shows them as a sortable table.
 * `showWaitingTimes` fetches the list, checks that the page is still wanted, and then shows either
 * the view or the failed page. The view turns each record into a row through `waitingTimeRow`, and
 * `keepFresh` receives the functions that read the list again and pass it to `update`. The chosen
 * sort order is kept only in the table's `aria-sort` attribute.
 */
import type { Id } from "../../core/envelope.ts";
import { type Price, showPrice } from "../../core/formats/money.ts";
import type { Kiv } from "../../core/kiv.ts";
import { showFailedPage } from "../../core/navigation/page-problem.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import type { ActivityFields } from "../../records/catalogue.ts";
import { View } from "../../screen/index.ts";
import { loadRightTemplate } from "../../screen/templates.ts";
import { keepFresh } from "../../shell/keep-fresh.ts";
import { waitForPage } from "../../shell/waiting.ts";
import { empty } from "../../utilities/emptiness.ts";
import { serviceName } from "../../utilities/service-name.ts";
import { sortByColumn } from "./sorting.ts";
import "../../shell/common/way-back.hbs";
import "./first_availability-activities-waiting-times-row.hbs";
import "./first_availability-activities-waiting-times-table.hbs";
import "./table.css";

const PAGE = "first_availability";
const NOTHING = " - ";

/**
 * Null has to be handled before the comparison with 0, because `Number(null)` is 0 and would read
 * as today. Both 1 and "1" give the singular.
 */
function waitingTime(days: unknown): string {
  if (days === undefined || days === null) return t("No availabilities: waiting time");
  if (Number(days) === 0) return t("KIV Waiting Times Today");
  return `${days} ${Number(days) === 1 ? t("day") : t("days")}`;
}

const showsPrices = ({ config }: Kiv): boolean => config.isSettingOn("price");

/** The record with what a row says of its price, its waiting time and its place. */
export function waitingTimeRow(KIV: Kiv, activity: ActivityFields) {
  const { price, waiting_time_in_days: days, first_availability_areaTitle: area } = activity;
  // `empty` does not fit here: it takes the number 0 as empty, and 0 days means a free time today.
  const isUnknown = days === undefined || days === null;
  return {
    ...activity,
    service: serviceName(activity),
    price: empty(price) ? NOTHING : showPrice(KIV, price as Price),
    waiting_time_in_days: waitingTime(days),
    first_availability_areaTitle: empty(area) ? NOTHING : area,
    // Services without a price or a free time come last.
    showsPrices: showsPrices(KIV),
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

  /** Shows others in the order that the patient has chosen. */
  update(activities: ActivityFields[]): void {
    // The order must be read before `render()`, as it is stored nowhere but in the old heading.
    const sorted = this.find<HTMLTableCellElement>("th[aria-sort]");
    const [column = 0, way] = [sorted?.cellIndex, sorted?.getAttribute("aria-sort")];
    this.activities = activities;
    this.render();
    // The heading's cell index picks the button, which works as long as each heading holds exactly
    // one `data-sort` button.
    const button = this.findAll("[data-sort]")[column];
    if (!button || !way) return;
    sortByColumn(button);
    // The first call sorts upwards, so a descending order needs a second one to turn it round.
    if (way === "descending") sortByColumn(button);
  }

  override data() {
    return { isEmpty: this.activities.length === 0, showsPrices: showsPrices(this.KIV) };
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
    // `data()` gives the table no records, so the rows are filled in here, in the order of
    // `activities`.
    const row = loadRightTemplate("first_availability-activities-waiting-times-row");
    const body = this.find("tbody");
    if (body && row) body.innerHTML = this.activities.map((one) => row(waitingTimeRow(this.KIV, one))).join("");
  }
}

let latest = 0;

export async function showWaitingTimes(KIV: Kiv, typologyid?: Id | null): Promise<void> {
  // With two calls under way, the first holds 1 while `latest` is 2, so its late answer is dropped
  // whatever order the answers come in.
  const turn = ++latest;
  const list = KIV.request("activity:entities:new");
  const querystring = { include_waiting_times: 1, nocache: 1, ...(!empty(typologyid) && { typologyid }) };
  waitForPage(KIV);
  const request = { querystring, nocache: 1 };
  const answer = await list.fetch(KIV, request);
  // Whoever has gone on to another page, or to another specialty, stays there.
  if (turn !== latest || KIV.getCurrentPage() !== PAGE) return;
  if (answer.result === "OK") {
    const view = new ActivitiesWaitingTimes(KIV, list.toJSON());
    // A failed background read gives undefined, which keeps it apart from a successful read of an
    // empty list.
    const read = async () =>
      (await list.fetch(KIV, { ...request, background: true })).result === "OK" ? list.toJSON() : undefined;
    const show = (activities: ActivityFields[]) => view.update(activities);
    KIV.mainRegion.show(view, keepFresh(KIV, view, list.toJSON(), read, show));
    return;
  }
  showFailedPage(KIV, PAGE, KIV.getCurrentRoute() ?? PAGE);
  // The failed page takes the clinic's reason in.
  if (answer.exception !== NO_ANSWER) KIV.execute("KIV:alert", { type: "danger", msg: answer.msg });
}
