/*
 * Lets the user switch between the records of several people. `prepareParentsDropdown` puts the
 * person on show first, and `PeopleDropdown` relies on that order: its first row opens and closes
 * the list, while another row triggers "dossier:show" with that person's id. `initDropdown` places
 * the dropdown in the page and ties its life to the page's.
 */
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { phraseKeys } from "../../../phrases/translator.ts";
import type { DossierUserInfo } from "../../../records/health-record-person.ts";
import { healthRecordUser } from "../../../records/health-record-user.ts";
import { fullName } from "../../../records/user-fields.ts";
import { animate, View } from "../../../screen/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import "./dropdown_dossier.hbs";

const MOVE = 300;
const genders = phraseKeys({ F: "Gender F", M: "Gender M" });

/** The record on show first, then the user's own, then the other relatives'. */
export function prepareParentsDropdown(KIV: Kiv, userid: Id): DossierUserInfo[] {
  const people = healthRecordUser(KIV)._getDossierUsers();
  // One person alone leaves nothing to choose, and `initDropdown` takes the empty list as a sign
  // to leave the holder as it is.
  if (people.length < 2) return [];
  // Compares as text, so that the number 7 and the string "7" are the same id.
  const isShown = ({ id }: DossierUserInfo) => String(id) === String(userid);
  // Each filter keeps the given order: ids 4, 7 and 9 with 7 on show become 7, 4, 9. If `userid`
  // is not among them, the order does not change.
  return [...people.filter(isShown), ...people.filter((person) => !isShown(person))];
}

/** Chooses whose record is shown. Closed, only the first row is there. */
class PeopleDropdown extends View {
  override template = "dropdown_dossier";

  constructor(
    private readonly KIV: Kiv,
    private readonly people: DossierUserInfo[],
  ) {
    super();
  }

  override data() {
    // `isActive` needs both the privacy and the strong authentication field to be filled; one of
    // them is not enough.
    return {
      entries: this.people.map((person) => ({
        id: person.id,
        name: fullName(person),
        genderKey: genders[person.gender as keyof typeof genders],
        isOff: !healthRecordUser(this.KIV).isDossierActive(person.id),
        isActive: !empty(person.dossier_privacy) && !empty(person.dossier_strong_auth),
      })),
    };
  }

  override events() {
    return {
      "click [js-qv-dropdown-data]": (_: Event, option: HTMLElement) => this.choose(option),
      "click .qv-dropdown-dossier__outer-area": () => this.toggle(false),
      keydown: (event: Event) => {
        if ((event as KeyboardEvent).key !== "Escape" || !this.isOpen) return;
        this.toggle(false);
        // Returns the focus to the row that opens the list, as it may have been on a row that
        // closing puts out of view.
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
    // Must be read before the class changes. The second reading, after the change, gives the final
    // height, so the animation runs between the two real heights, whatever the number of people.
    const before = container.offsetHeight;
    container.classList.toggle("is-active", isOpen);
    this.first?.setAttribute("aria-expanded", String(isOpen));
    animate(container, [{ height: `${before}px` }, { height: `${container.offsetHeight}px` }], MOVE);
  }

  private choose(option: HTMLElement): void {
    if (option === this.first) {
      this.toggle(!this.isOpen);
      return;
    }
    const userid = option.getAttribute("js-qv-dropdown-data") ?? "";
    // The container is read now, but `open` may run only when the animation ends. The page can be
    // gone by then, hence the check in `open`.
    const { KIV, container } = this;
    // Nothing of the person before may stand below the new name.
    const open = () => !this.isDestroyed && KIV.trigger("dossier:show", userid);
    for (const other of this.findAll("[js-qv-dropdown-data]")) if (other !== option) other.hidden = true;
    // Without an animation there is no `onfinish` to wait for, so the record is opened at once;
    // otherwise the choice would have no effect.
    const closing = animate(container, [{ opacity: 0.4 }, { opacity: 1 }], MOVE / 2);
    if (closing) closing.onfinish = open;
    else open();
  }
}

/** Puts the choice of person into the page's holder, where there is one to make. */
export function initDropdown(KIV: Kiv, page: View, userid: Id): void {
  const holder = page.find("[js-qv-dropdown]");
  // The setting is asked first, so the people are not even collected where the dropdown is turned
  // off.
  const people = KIV.config.isDossierDropdownEnabled(KIV) ? prepareParentsDropdown(KIV, userid) : [];
  if (!holder || people.length === 0) return;
  const dropdown = new PeopleDropdown(KIV, people).render();
  holder.replaceChildren(dropdown.el);
  // The dropdown is a view of its own that is only placed in the page's element, so it is
  // destroyed explicitly along with the page.
  page.on("destroy", () => dropdown.destroy());
}
