import type { Digits, Flag, Id } from "../core/envelope.ts";
import { BaseCollection, BaseModel, type RecordOptions } from "../core/requests/base-records.ts";
import { empty } from "../utilities/emptiness.ts";
import { pathSegment } from "../utilities/path-segment.ts";
import { escapeMarkup } from "../utilities/text.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    insurancesGroupedByTags: Digits;
  }
}

/** An entry of the clinic's catalogue, with whatever else the platform sends about it. */
interface Entry {
  id?: Id;
  [field: string]: unknown;
}

const listOf = <Item extends BaseModel<Entry>>(Kind: BaseCollection<Item>["model"], fetchFn: string, path: string) =>
  class extends BaseCollection<Item> {
    override readonly fetch_fn = fetchFn;
    override readonly searchPath = path;
    override get model() {
      return Kind;
    }
  };

export interface ActivityFields extends Entry {
  activityid?: Id | null;
  activityTitle?: string;
  /** 1: another name of the same activity. */
  isActivityWebTitle?: Flag;
}

export class Activity extends BaseModel<ActivityFields> {
  override preinitialize(fields?: ActivityFields, ...others: [RecordOptions?]): void {
    super.preinitialize(fields, ...others);
    // Another name has the service's `activityid` too, and would take its place in the list.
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

export class Activities extends listOf(Activity, "search_activities", "activities") {}

export interface TypologyFields extends Entry {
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

export class Typologies extends listOf(Typology, "search_typologies", "typologies") {}

export interface ResourceFields extends Entry {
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
    // Both ids may arrive at once, in any order; `machid` decides.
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

const mayBeChosen = (resource: ResourceFields) =>
  [resource.isHiddenResourceByTypology, resource.isHiddenResourceByInsurance, resource.isAuxiliary].every(empty);

export class Resources extends listOf(Resource, "search_resources", "resources") {
  /** One doctor's `resourceid` can be another's `machid`: only the final id tells whether two entries are the same. */
  override modelId(fields: ResourceFields): unknown {
    return fields.id;
  }
  override specializeParse(list: ResourceFields[]): ResourceFields[] {
    const showsAll = this.app.config.isPortalInstance() && this.app.isAdminLoggedIn();
    // An answer that broke off is no list.
    return showsAll || !Array.isArray(list) ? list : list.filter(mayBeChosen);
  }
}

export interface InsuranceFields extends Entry {
  insuranceid?: Id | null;
  insuranceid_title?: string;
  insurance_title?: string;
  /** Groups of the insurance; a list once parsed. */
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

export class Insurances extends listOf(Insurance, "search_insurances", "insurances") {}

export interface AreaFields extends Entry {
  areaid?: Id | null;
  areaTitle?: string;
  webTitle?: string;
  address?: string;
  latitude?: Digits;
  longitude?: Digits;
  face_img_link?: string;
}

/** A point on a map with the markup of its label. */
export interface AreaCoordinates {
  latitude?: Digits;
  longitude?: Digits;
  title: string;
}

/** A place of the clinic. */
export class Area extends BaseModel<AreaFields> {
  override defaults(): AreaFields {
    return { areaid: null, areaTitle: "" };
  }
  override getIdFieldName(): string {
    return "areaid";
  }

  getCoordinatesObj(): AreaCoordinates {
    const { areaid, areaTitle, address, latitude, longitude } = this.attributes;
    const route = escapeMarkup(`#find_location/area/${pathSegment(areaid)}`);
    const title = `<a href="${route}"><b>${escapeMarkup(areaTitle)}</b><br>${escapeMarkup(address)}</a>`;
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

export class Areas extends listOf(Area, "search_areas", "areas") {
  getCoordinates(): AreaCoordinates[] {
    return this.map((area) => area.getCoordinatesObj());
  }
}

export interface ProvinceFields extends Entry {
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

export class Provinces extends listOf(Province, "search_provinces", "provinces") {}
