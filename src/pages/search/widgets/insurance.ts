import { phraseKeys } from "../../../phrases/translator.ts";
import type { Insurance as InsuranceRecord, Insurances } from "../../../records/catalogue.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { insuranceForPrescription, isPayerNamed, isPrescribed, lastInsurance } from "../../../visit/payer.ts";
import { isForAccountOwner } from "../../../visit/visit.ts";
import type { Entry } from "../dropdown/dropdown.ts";
import type { Item, SearchField } from "../engine/base.ts";
import { EntityBase } from "../engine/entity-base.ts";
import { ViewBase } from "../engine/view-base.ts";
import { type QuestionName, questionNames } from "../questions.ts";

interface Notices {
  insurance?: { description?: string }[];
}

const noticeOf = (insurance: Item) => (insurance.get("notices") as Notices | undefined)?.insurance?.[0]?.description;
const takesRequestsOnly = (insurance: Item) => !empty(insurance.get("app_request_enable"));

/** The clinic arranges its appointments: there are no free times to find, for staff neither. */
export const isArrangedByClinic = (insurance: Item): boolean =>
  takesRequestsOnly(insurance) && !empty(noticeOf(insurance));

/** Not bookable online: the patient only gets to read why. */
const isWithdrawn = (insurance: Item) =>
  !empty(insurance.get("IsHidden")) && !empty(insurance.get("showNotices")) && !takesRequestsOnly(insurance);

class InsuranceView extends ViewBase<Insurances> {
  readonly listId = "insurance_select";
  readonly translation_key = phraseKeys({
    label: "Which insurances?",
    default_compulsory: "Select Insurance",
    default_not_compulsory: "Select an insurance",
    no_model_found: "No Results",
  });

  protected textOf = (insurance: Item) => String(insurance.get("insurance_title") ?? "");

  /** That of the link holds for every search, whatever is chosen here. */
  protected override get only(): Item | undefined {
    const { KIV, options } = this;
    const isLinked = options.collection.length === 1 && isPayerNamed(KIV.querystring);
    return isLinked ? options.collection.at(0) : super.only;
  }

  protected override noticeOf(insurance: Item) {
    return takesRequestsOnly(insurance) ? undefined : noticeOf(insurance);
  }

  protected override entries(): Entry[] {
    const { KIV } = this;
    const isGrouped =
      !empty(KIV.config.getInstanceConfig("insurancesGroupedByTags")) && !KIV.querystring.insurance_tags;
    return isGrouped ? this.groupedEntries() : super.entries();
  }

  private groupedEntries(): Entry[] {
    const [placeholder] = super.entries();
    const groups: Record<string, InsuranceRecord[]> = {};
    for (const insurance of this.options.collection) {
      const tags = insurance.get("tags");
      for (const tag of Array.isArray(tags) && tags.length ? tags : [""]) {
        groups[tag] = [...(groups[tag] ?? []), insurance];
      }
    }
    const entries = Object.entries(groups).flatMap(([text, insurances]) => [
      { text, isTitle: true },
      ...insurances.map((insurance) => this.entryOf(insurance)),
    ]);
    return placeholder ? [placeholder, ...entries] : entries;
  }
}

export class Insurance extends EntityBase<Insurances> {
  readonly targetFilters: readonly SearchField[] = ["insuranceid", "insurance_title"];

  private isDeclined = false;
  /** Chosen for a prescription, by the page. */
  private prescribed: Item | undefined;

  protected newCollection = () => this.KIV.request("insurance:entities:new");

  protected newView = () => new InsuranceView(this.KIV, this.viewOptions);

  protected override initWidget(): void {
    // Nobody has to have the one insurance that the clinic works with.
    this.oneItemAutomaticSelectionEnabled = this.is_compulsory;
    super.initWidget();
  }

  protected override getCustomParamsToSearch(): Record<string, unknown> {
    return this.KIV.SearchApp.entity === "resource" ? { insurance_showResources: 1 } : {};
  }

  protected override chooseAfterFill(): void {
    super.chooseAfterFill();
    if (!this.collection.selected) this.selectForPrescription();
    if (!this.collection.selected) this.KIV.insuranceDeferredSelected = null;
  }

  /** The patient's last insurance, for a search that is for nobody else. */
  private get last() {
    return isForAccountOwner(this.KIV, this.search.get("userid")) ? lastInsurance(this.KIV) : undefined;
  }

  private selectForPrescription(): void {
    const { KIV, search, collection, last } = this;
    // An empty one in the address says that the patient wants none.
    if (this.isDeclined || search.originalQuery.insuranceid === "" || !isPrescribed(KIV, search.attributes)) return;
    const suggested = insuranceForPrescription(
      collection.models,
      (insurance) => !empty(insurance.get("prescription_code_enabled")),
      (insurance) => String(insurance.id) === String(last),
    );
    if (suggested) this.select(suggested);
    this.prescribed = suggested;
  }

  override leavePrescription(): void {
    if (!this.prescribed || this.prescribed !== this.collection.selected) return;
    this.emptyWidget();
    this.writeFields({ insuranceid: this.last });
  }

  override select(insurance: Item, byUser = false): boolean {
    const { KIV } = this;
    const isChanged = super.select(insurance, byUser);
    if (!isChanged) return false;
    KIV.insuranceDeferredSelected = null;
    if (isWithdrawn(insurance)) {
      if (KIV.searchObjects?.length) KIV.execute("KIV:alert", { type: "danger", msg: "" });
      return true;
    }
    if (isArrangedByClinic(insurance) && !KIV.isAdminLoggedIn()) {
      KIV.insuranceDeferredSelected = {
        app_request_enable: insurance.get("app_request_enable"),
        app_request_email: insurance.get("app_request_email"),
        app_request_url: insurance.get("app_request_url"),
        show_summary_page: insurance.get("show_summary_page"),
        description: noticeOf(insurance) ?? "",
      };
    }
    return true;
  }

  override deselect(byUser = false): boolean {
    this.isDeclined ||= byUser;
    const isChanged = super.deselect(byUser);
    if (isChanged) this.KIV.insuranceDeferredSelected = null;
    return isChanged;
  }

  private get isWithdrawn(): boolean {
    const { selected } = this.collection;
    return selected !== undefined && isWithdrawn(selected) && !this.KIV.searchObjects?.length;
  }

  override settles(): readonly QuestionName[] {
    return this.isWithdrawn ? questionNames : [];
  }

  override isBlocking(): boolean {
    return super.isBlocking() || this.isWithdrawn;
  }
}
