import { realEmpty } from "../../../utilities/emptiness.ts";
import { wholeOrZero } from "../../../utilities/numbers.ts";
import { upperCaseFirstLetterEveryWord } from "../../../utilities/text.ts";
import { DOUBLE_CRITERION, SINGLE_CRITERION } from "./constants.ts";
import { addressItem, localizationItem, noSelectionItem, subdataNoSelectionItem } from "./items.ts";
import { idKeyLogic, isGroupedLocation } from "./keys.ts";
import type { SearchSettings } from "./settings.ts";
import type { AddressOfArea, Criterion, Entity, Item, PreviousSelection, WantedAreas } from "./types.ts";

/** The answers that a search starts from, by the search's own fields. */
export type Wishes = Record<string, unknown>;

const isGiven = (value: unknown) => !realEmpty(value) && value !== 0 && value !== "0";

/** A link may carry the name beside the id, so that the page can speak of an answer before its list has come. */
function named(id: string, { keys }: Criterion, wishes: Wishes, entity?: Entity): Partial<Item> & { id: string } {
  const title = wishes[keys.find((key) => key.key_ui === "title" && key.key_entity === entity)?.key_logic ?? ""];
  return { id, ...(typeof title === "string" && title && { title }) };
}

/** A day, a time of day, an insurance, a doctor or places. */
export function readSinglePreselection(
  criterion: Criterion,
  wishes: Wishes,
  settings: SearchSettings,
): PreviousSelection | null {
  const { name, keys } = criterion;
  const value = wishes[idKeyLogic(name, keys)];
  if (name === "times") return realEmpty(value) ? null : { minTime: value as string };
  // The address names the question without an answer: the person wants none.
  if (value === "" && name !== "areas" && name !== "dates")
    return noSelectionItem(criterion.labels.notCompulsoryPlaceholder);
  const { resourceid } = wishes;
  if (name === "resources" && !isGiven(value) && isGiven(resourceid)) {
    return { ...named(String(resourceid), criterion, wishes), resourceid: String(resourceid) };
  }
  if (!isGiven(value)) return null;
  // Whoever comes back from the free times finds the day on which they began.
  if (name === "dates") return { start_date: String(isGiven(wishes.init_start_date) ? wishes.init_start_date : value) };
  if (name === "areas") {
    const ids = [value].flat().map(String);
    const values = ids.map((id) => (ids.length > 1 ? { id } : named(id, criterion, wishes)));
    return { type: values.length > 1 ? "CART" : "SIMPLE", values } satisfies WantedAreas;
  }
  const isByTag = name === "insurances" && settings.insurancesGroupedByTags > 0 && isGiven(wishes.insurance_tags);
  return {
    ...named(String(value), criterion, wishes),
    ...(isByTag && { insurance_tags: String(wishes.insurance_tags) }),
  };
}

/** A service, or a place with its province or region. */
export function readDoublePreselection(criterion: Criterion, wishes: Wishes): PreviousSelection | null {
  const { name, keys, entities, labels } = criterion;
  const [groups, members] = entities as [Entity, Entity];
  const group = wishes[idKeyLogic(name, keys, groups)];
  const member = [wishes[idKeyLogic(name, keys, members)]].flat()[0];
  // A link may name the service or the place alone, which says its group too.
  const isAlone = !isGiven(group) && isGiven(member);
  if (!isGiven(group) && !isAlone) return null;
  // Provinces and regions go by their names.
  const isNamed = isGroupedLocation(name) && !isAlone;
  const item = {
    id: isAlone ? "" : String(group).toLowerCase(),
    ...(isNamed && { title: upperCaseFirstLetterEveryWord(group) }),
  };
  if (isGiven(member)) return { item, subItem: named(String(member).toLowerCase(), criterion, wishes, members) };
  return isGroupedLocation(name)
    ? { item, subItem: subdataNoSelectionItem(labels.notCompulsorySubdataPlaceholder) }
    : null;
}

/** The device's position or an operator's address, as the search was made around it. */
function wantedPlace(wishes: Wishes, settings: SearchSettings, lastAddress: AddressOfArea): Item | undefined {
  const { latitude, longitude, searchByAddress } = wishes as Record<string, string | undefined>;
  if (!isGiven(latitude) || !isGiven(longitude)) return undefined;
  if (wholeOrZero(searchByAddress) === 0) {
    return localizationItem(settings.isOperator ? "KIV Select Address" : "KIV Near Me", latitude, longitude);
  }
  const isSame = String(lastAddress.latitude) === latitude && String(lastAddress.longitude) === longitude;
  if (!isSame) return undefined;
  return addressItem("KIV Select Address", { latitude, longitude, localization: lastAddress.localization ?? "" });
}

function previousServices(wishes: Wishes): Partial<Criterion> {
  const { all_typologyids: typologies, all_activityids: activities, bundle_activityid: bundle } = wishes;
  if (isGiven(bundle)) return { prevSelectionBundleId: String(bundle).toLowerCase() };
  if (!Array.isArray(typologies) || !Array.isArray(activities)) return {};
  if (typologies.length === 0 || typologies.length !== activities.length) return {};
  const lower = (id: unknown) => String(id).toLowerCase();
  return {
    prevSelectionCart: typologies.map((id, position) => {
      const activityid = lower(activities[position]);
      const isNamed = activityid === lower(wishes.activityid) && isGiven(wishes.activityTitle);
      return { typologyid: lower(id), activityid, ...(isNamed && { activityTitle: String(wishes.activityTitle) }) };
    }),
  };
}

/** The criteria with the answers that they take up as soon as their lists have come. */
export function applyPreselection(
  criteria: Criterion[],
  wishes: Wishes,
  settings: SearchSettings,
  lastAddress: AddressOfArea,
): Criterion[] {
  const place = wantedPlace(wishes, settings, lastAddress);
  return criteria.map((criterion) => {
    if (criterion.type === DOUBLE_CRITERION) {
      const wanted = readDoublePreselection(criterion, wishes);
      if (criterion.name === "activities") return { ...criterion, prevSelection: wanted, ...previousServices(wishes) };
      return { ...criterion, prevSelection: place ?? wanted };
    }
    if (criterion.type !== SINGLE_CRITERION) return { ...criterion };
    const wanted = readSinglePreselection(criterion, wishes, settings);
    if (criterion.name !== "areas") return { ...criterion, prevSelection: wanted };
    const nearby: WantedAreas = { type: "SIMPLE", values: place ? [place] : [] };
    return { ...criterion, prevSelection: wanted ?? nearby };
  });
}
