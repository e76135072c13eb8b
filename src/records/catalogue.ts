import type { Flag, Id, NumericValue } from "../core/platform-data.ts";
import { BaseCollection, BaseModel, type RecordOptions } from "../core/requests/base-records.ts";
import { empty } from "../utilities/emptiness.ts";
import { encodePathSegment } from "../utilities/path-segment.ts";
import { escapeHtml } from "../utilities/text.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    insurancesGroupedByTags: NumericValue;
  }
}

/** An entry of the clinic's catalogue. The platform may send more fields. */
interface CatalogueEntry {
  id?: Id;
  [field: string]: unknown;
}

const createListClass = <Item extends BaseModel<CatalogueEntry>>(
  EntryClass: BaseCollection<Item>["model"],
  fetchFn: string,
  path: string,
) =>
  class extends BaseCollection<Item> {
    override readonly fetch_fn = fetchFn;
    override readonly searchPath = path;
    override get model() {
      return EntryClass;
    }
  };

export interface ActivityFields extends CatalogueEntry {
  activityid?: Id | null;
  activityTitle?: string;
  /** 1: this entry is an alternative name of the same service. */
  isActivityWebTitle?: Flag;
}

export class Activity extends BaseModel<ActivityFields> {
  override preinitialize(fields?: ActivityFields, ...others: [RecordOptions?]): void {
    super.preinitialize(fields, ...others);
    // An alternative name keeps its own id. With the service's `activityid` as its id, it would replace the service in
    // the list.
    this.on("change:activityid", () => {
      if (fields?.id && !empty(this.get("isActivityWebTitle"))) this.set({ id: fields.id });
    });
  }
  override defaults(): ActivityFields {
    return { activityid: null, activityTitle: "", isActivityWebTitle: 0 };
  }
  override getIdFieldName(): string {
    return "activityid";
  }
}

export class Activities extends createListClass(Activity, "search_activities", "activities") {}

export interface TypologyFields extends CatalogueEntry {
  typologyid?: Id | null;
  typologyTitle?: string;
}

export class Typology extends BaseModel<TypologyFields> {
  override defaults(): TypologyFields {
    return { typologyid: null, typologyTitle: "" };
  }
  override getIdFieldName(): string {
    return "typologyid";
  }
}

export class Typologies extends createListClass(Typology, "search_typologies", "typologies") {}

export interface ResourceFields extends CatalogueEntry {
  resourceid?: Id | null;
  /** The doctor's id outside the catalogue, for example among the favourites. */
  machid?: Id | null;
  resourceName?: string;
  isHiddenResourceByTypology?: Flag;
  isHiddenResourceByInsurance?: Flag;
  isAuxiliary?: Flag;
}

/** A doctor, or a machine that can be booked. */
export class Resource extends BaseModel<ResourceFields> {
  override preinitialize(...args: Parameters<BaseModel["preinitialize"]>): void {
    super.preinitialize(...args);
    // Uses `machid` as the record's id if there is one, whichever of the two ids arrives first.
    this.on("change:resourceid change:machid", () => {
      const machid = this.get("machid");
      if (!empty(machid)) this.set({ id: machid });
    });
  }
  override defaults(): ResourceFields {
    return { resourceid: null, resourceName: "" };
  }
  override getIdFieldName(): string {
    return "resourceid";
  }
}

const isSelectableResource = (resource: ResourceFields) =>
  [resource.isHiddenResourceByTypology, resource.isHiddenResourceByInsurance, resource.isAuxiliary].every(empty);

export class Resources extends createListClass(Resource, "search_resources", "resources") {
  /** Compares doctors only by `id`, because one doctor's `resourceid` can be another doctor's `machid`. */
  override modelId(fields: ResourceFields): unknown {
    return fields.id;
  }
  override specializeParse(list: ResourceFields[]): ResourceFields[] {
    const shouldShowAll = this.app.config.isPortalInstance() && this.app.isAdminLoggedIn();
    // An interrupted response may contain no list.
    return shouldShowAll || !Array.isArray(list) ? list : list.filter(isSelectableResource);
  }
}

export interface InsuranceFields extends CatalogueEntry {
  insuranceid?: Id | null;
  insuranceid_title?: string;
  insurance_title?: string;
  /** The insurance's groups. Always a list after parsing. */
  tags?: string | string[] | null;
}

export class Insurance extends BaseModel<InsuranceFields> {
  override defaults(): InsuranceFields {
    return { insuranceid: null, insuranceid_title: "" };
  }
  override getIdFieldName(): string {
    return "insuranceid";
  }
  override specializeParse(data: InsuranceFields): void {
    const { tags } = data;
    const isGrouped = !empty(this.app.config.getInstanceConfig("insurancesGroupedByTags"));
    if (!isGrouped || empty(tags)) data.tags = [];
    else if (typeof tags === "string") data.tags = tags.split(",");
  }
}

export class Insurances extends createListClass(Insurance, "search_insurances", "insurances") {}

export interface AreaFields extends CatalogueEntry {
  areaid?: Id | null;
  areaTitle?: string;
  webTitle?: string;
  address?: string;
  latitude?: NumericValue;
  longitude?: NumericValue;
  face_img_link?: string;
}

/** A point on a map, with its label as HTML. */
export interface AreaMapMarker {
  latitude?: NumericValue;
  longitude?: NumericValue;
  title: string;
}

/** A location of the clinic. */
export class Area extends BaseModel<AreaFields> {
  override defaults(): AreaFields {
    return { areaid: null, areaTitle: "" };
  }
  override getIdFieldName(): string {
    return "areaid";
  }

  getCoordinatesObj(): AreaMapMarker {
    const { areaid, areaTitle, address, latitude, longitude } = this.attributes;
    const route = escapeHtml(`#find_location/area/${encodePathSegment(areaid)}`);
    const title = `<a href="${route}"><b>${escapeHtml(areaTitle)}</b><br>${escapeHtml(address)}</a>`;
    return { latitude, longitude, title };
  }

  getFormattedAreaTitle(): string {
    const { webTitle, areaTitle } = this.attributes;
    return (empty(webTitle) ? areaTitle : webTitle) || "";
  }

  getRightAreaImg(): string {
    return this.get("face_img_link") || `${this.app.config.getKivImageBaseUrl()}/default-img-location.jpg`;
  }
}

export class Areas extends createListClass(Area, "search_areas", "areas") {
  getCoordinates(): AreaMapMarker[] {
    return this.map((area) => area.getCoordinatesObj());
  }
}

export interface ProvinceFields extends CatalogueEntry {
  province?: string;
}

export class Province extends BaseModel<ProvinceFields> {
  override defaults(): ProvinceFields {
    return { province: "" };
  }
  override getIdFieldName(): string {
    return "province";
  }
}

export class Provinces extends createListClass(Province, "search_provinces", "provinces") {}
