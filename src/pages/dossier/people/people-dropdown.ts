import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { animate, View } from "../../../framework/index.ts";
import type { DossierUserInfo } from "../../../records/base-health-record-user.ts";
import { getLoggedHealthRecordUser } from "../../../records/health-record-user.ts";
import { getFullName } from "../../../records/user-fields.ts";
import { declareTranslationKeys } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import "./dropdown_dossier.hbs";

const ANIMATION_MS = 300;
const genderKeys = declareTranslationKeys({ F: "Gender F", M: "Gender M" });

/**
 * Returns the person whose record is open first, then the others. Returns an empty list if the user can open only one
 * record.
 */
export function prepareParentsDropdown(KIV: Kiv, userid: Id): DossierUserInfo[] {
  const people = getLoggedHealthRecordUser(KIV)._getDossierUsers();
  if (people.length < 2) return [];
  const isShown = ({ id }: DossierUserInfo) => String(id) === String(userid);
  return [...people.filter(isShown), ...people.filter((person) => !isShown(person))];
}

/** Dropdown that switches between family members. When closed, it only shows the first row. */
class PeopleDropdown extends View {
  override template = "dropdown_dossier";

  constructor(
    private readonly KIV: Kiv,
    private readonly people: DossierUserInfo[],
  ) {
    super();
  }

  override data() {
    return {
      entries: this.people.map((person) => ({
        id: person.id,
        name: getFullName(person),
        genderKey: genderKeys[person.gender as keyof typeof genderKeys],
        isOff: !getLoggedHealthRecordUser(this.KIV).isDossierActive(person.id),
        isActive: !empty(person.dossier_privacy) && !empty(person.dossier_strong_auth),
      })),
    };
  }

  override events() {
    return {
      "click [js-qv-dropdown-data]": (_: Event, option: HTMLElement) => this.selectPerson(option),
      "click .qv-dropdown-dossier__outer-area": () => this.toggle(false),
      keydown: (event: Event) => {
        if ((event as KeyboardEvent).key !== "Escape" || !this.isOpen) return;
        this.toggle(false);
        this.first?.focus();
      },
    };
  }

  private get container(): HTMLElement {
    return this.find(".js-dropdown-dossier-container") ?? this.el;
  }
  private get first() {
    return this.find("[js-qv-dropdown-data]");
  }
  private get isOpen(): boolean {
    return this.container.classList.contains("is-active");
  }

  private toggle(isOpen: boolean): void {
    const { container } = this;
    const previousHeight = container.offsetHeight;
    container.classList.toggle("is-active", isOpen);
    this.first?.setAttribute("aria-expanded", String(isOpen));
    animate(container, [{ height: `${previousHeight}px` }, { height: `${container.offsetHeight}px` }], ANIMATION_MS);
  }

  private selectPerson(option: HTMLElement): void {
    if (option === this.first) {
      this.toggle(!this.isOpen);
      return;
    }
    const userid = option.getAttribute("js-qv-dropdown-data") ?? "";
    const { KIV, container } = this;
    // Opens the record after a short animation. The other people are hidden before, so that no old name remains below
    // the selected one.
    const openRecord = () => !this.isDestroyed && KIV.trigger("dossier:show", userid);
    for (const otherOption of this.findAll("[js-qv-dropdown-data]"))
      if (otherOption !== option) otherOption.hidden = true;
    const animation = animate(container, [{ opacity: 0.4 }, { opacity: 1 }], ANIMATION_MS / 2);
    if (animation) animation.onfinish = openRecord;
    else openRecord();
  }
}

/**
 * Adds the dropdown to the page. Does nothing if the page has no container for it, if the clinic does not allow family
 * records, or if there is only one person.
 */
export function initDropdown(KIV: Kiv, page: View, userid: Id): void {
  const containerElement = page.find("[js-qv-dropdown]");
  const people = KIV.config.isDossierDropdownEnabled(KIV) ? prepareParentsDropdown(KIV, userid) : [];
  if (!containerElement || people.length === 0) return;
  const dropdown = new PeopleDropdown(KIV, people).render();
  containerElement.replaceChildren(dropdown.el);
  page.on("destroy", () => dropdown.destroy());
}
