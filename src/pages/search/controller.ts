import type { Kiv } from "../../core/kiv.ts";
import { prescriptionSearch } from "../../records/prescription-search.ts";
import type { Criterion } from "../../records/search-object.ts";
import { empty, realEmpty } from "../../utilities/emptiness.ts";
import { parseQueryString } from "../../utilities/query.ts";
import { omitKeys } from "../../utilities/record-keys.ts";
import { forgetLastSearch } from "../../visit/last-search.ts";
import { withOfferedInsurance } from "../../visit/payer.ts";
import { takeProposal } from "../../visit/proposed-days.ts";
import { followAddress, readVisit } from "../../visit/visit.ts";

type Values = Partial<Record<Criterion | "localization", unknown>>;

const answered = [
  "insuranceid",
  "province",
  "typologyid",
  "activityid",
  "areaid",
  "localization",
  "resourceid",
] as const;

/** A search near an address opens with that address, and one for a place of the clinic with the clinic's places. */
function showSearchedPlace({ searchObject, widgets, constants }: Kiv): void {
  const [areas, nearBy] = [widgets[constants.WIDGET_AREA], widgets[constants.WIDGET_AREA_LOCALIZATION]];
  const isNearBy = !realEmpty(searchObject?.get("localization"));
  if (!areas || !nearBy || (!isNearBy && realEmpty(searchObject?.get("areaid")))) return;
  const [wanted, other] = isNearBy ? [nearBy, areas] : [areas, nearBy];
  wanted.switchOnWidget();
  other.switchOffWidget();
}

/** Answers that an earlier visit, a link or the way back brings along; the day is there without anybody's choice. */
const hasAnswers = (criteria: Values, prefilters: Values): boolean =>
  answered.some((name) => !realEmpty(criteria[name]) && empty(prefilters[name]));

/**
 * The province of an earlier visit comes along with its place, and would narrow every list although no question shows it.
 * That of a link is a wish, which stays when a place is chosen, too.
 */
function withoutProvinceOfPlace(KIV: Kiv, criteria: Values): Values {
  const wished = readVisit(KIV, "answers")?.place?.fields;
  const isUnseen = (name: "province" | "region") =>
    !realEmpty(criteria.areaid) &&
    wished?.[name] !== criteria[name] &&
    !Object.values(KIV.widgets).some(({ targetFilters }) => targetFilters.includes(name));
  return omitKeys(criteria, (["province", "region"] as const).filter(isUnseen));
}

/** A further appointment was being chosen when the page was left or loaded anew. */
const hasBegunNext = (criteria: Values, prefilters: Values): boolean =>
  (["typologyid", "activityid", "resourceid"] as const).some(
    (name) => !realEmpty(criteria[name]) && empty(prefilters[name]),
  );

/** Nothing is found although the patient has chosen nothing yet: it is the link that asks for what is not there. */
export function isLinkOutdated({ searchObject, widgets }: Kiv): boolean {
  const findsNothing = Object.values(widgets).some((widget) => widget.findsNothing());
  return findsNothing && !hasAnswers(searchObject?.attributes ?? {}, searchObject?.preFilters ?? {});
}

/** Loads the search from the route and the page's address, and lets the widgets follow it. */
export function search(KIV: Kiv, query: string): void {
  forgetLastSearch(KIV);
  const asked: Values = takeProposal(KIV, followAddress(KIV, withoutProvinceOfPlace(KIV, parseQueryString(query))));
  // A position without its address would narrow the search without a word.
  const criteria = realEmpty(asked.localization) ? omitKeys(asked, ["latitude", "longitude"]) : asked;
  const prefilters: Values = { ...KIV.querystring };
  const prescription = prescriptionSearch(KIV);
  if (KIV.SearchApp.entity === "activity" && !empty(prescription?.activityid)) {
    prefilters.activityid = prescription?.activityid;
  }
  const { searchObject } = KIV;
  searchObject?.load(withOfferedInsurance(KIV, criteria), prefilters);
  // Not a criterion of the platform's, so that loading leaves it out.
  const { localization } = criteria;
  if (typeof localization === "string" && !realEmpty(localization)) searchObject?.set({ localization });
  showSearchedPlace(KIV);
  if (hasAnswers(criteria, prefilters)) KIV.searchAppLayout?.showChangeSearch();
  if (hasBegunNext(criteria, prefilters)) KIV.searchAppLayout?.askForNext();
  KIV.searchRun.run();
  prepareResults(KIV);
}

/** The code of the free times is there before the patient has answered the questions. */
function prepareResults(KIV: Kiv): void {
  const load = () => KIV.pageLoader(KIV, "availabilities")?.catch((failure) => KIV.log(failure));
  setTimeout(load, 500);
}
