/*
 * Shows whose record is open and offers a menu of the other people whose records can be opened.
 * The people and the current id come from the dossier store, while the open state, the toggle
 * handler and the ref come from the withClickOutside wrapper. Choosing a person only triggers a
 * route, so this component never changes the current user itself. Without family records, or with
 * nothing to choose, it shrinks to a locked name.
 */
import { faLock } from "@fortawesome/free-solid-svg-icons";
import { useId } from "react";
import { getParentsDossierMode, isParentsDossierEnabled } from "../../../health-record/settings.ts";
import { type DropdownStateProps, UiIcon, useKiv, withClickOutside } from "../../../kit/index.ts";
import type { DossierUserInfo } from "../../../records/base-health-record-user.ts";
import { getLoggedHealthRecordUser } from "../../../records/health-record-user.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { useDossier } from "../store.ts";

/**
 * Leaves out a missing first or last name, so no stray space remains.
 */
const getUserName = ({ fname, lname }: DossierUserInfo) => [fname, lname].filter(Boolean).join(" ");
/**
 * The privacy value may be a number or a string: 1 and "1" both pass, while null parses to NaN and
 * fails. The strong authentication field must be filled as well.
 */
const isRecordActivated = ({ dossier_privacy, dossier_strong_auth }: DossierUserInfo) =>
  Number.parseInt(String(dossier_privacy), 10) === 1 && !empty(dossier_strong_auth);

function UserRecordStatusLine({ user }: { user: DossierUserInfo }) {
  // Being switched off outweighs activation: an activated record that is switched off gets the
  // pending style and the switched-off text. A record that is neither switched off nor activated
  // is shown as still to be activated.
  const isSwitchedOff = !getLoggedHealthRecordUser(useKiv()).isDossierActive(user.id);
  const inactiveTextKey = isSwitchedOff ? "Dossier Person Switched Off" : "Patient Dossier To Activate";
  return (
    <span className="qv-health-person">
      <span>{getUserName(user)}</span>
      <span
        className={isRecordActivated(user) && !isSwitchedOff ? "qv-health-person__active" : "qv-health-person__pending"}
      >
        {t(isRecordActivated(user) && !isSwitchedOff ? "Patient Active Dossier" : inactiveTextKey)}
      </span>
    </span>
  );
}

/** Shows whose record is open. If the clinic allows family records, it also lets the user switch to them. */
export const DossierUserSelector = withClickOutside(function DossierUserSelector({
  open,
  onClick,
  hocRef,
  label,
}: DropdownStateProps & { label?: string }) {
  const KIV = useKiv();
  // The unique prefix links the button to its label. Naming both ids in aria-labelledby makes
  // screen readers read the label together with the chosen person.
  const id = useId();
  const users = useDossier((state) => state.users);
  const currentUserId = useDossier((state) => state.currentUserId);
  const isCurrent = (user: DossierUserInfo) => String(user.id) === String(currentUserId);
  const currentUser = users.find(isCurrent);
  // If no user matches the current id, this holds all users and the head of the menu asks to
  // select one.
  const otherUsers = users.filter((user) => !isCurrent(user));
  // Affects only the wording of the last menu entry, which speaks of activation instead of adding
  // a member.
  const isFirstFamilyMember =
    users.length === 1 && isParentsDossierEnabled(KIV) && getLoggedHealthRecordUser(KIV).isDossierActive();

  const openDossier = (user: DossierUserInfo) => {
    // This is the same handler as on the head button, so it closes the open menu before the route
    // changes.
    onClick?.();
    KIV.execute("KIV:clearAlert");
    KIV.trigger("new-dossier:show", user.id);
  };
  // The anchor carries the route of the record that was open: with current user 42 it is
  // "/user/42". The logged-in user's id is used only if the current id is null or undefined.
  const openFamilyRegistration = () =>
    KIV.changePage("profile", "profile/family/new", {
      anchor: { page: "dossier", route: `/user/${currentUserId ?? KIV.getLoggedUserId()}` },
      alert: { type: "info", msg: t("Dossier Register New Relative") },
    });

  const canAddFamilyMember = KIV.config.allowFamilies();
  // One user without permission to add families gives the locked line. The same user with that
  // permission gets a menu whose only entry is the add button.
  if (empty(getParentsDossierMode(KIV)) || (otherUsers.length === 0 && !canAddFamilyMember)) {
    // The users can still be an empty list, which leaves this undefined, so the name is rendered
    // only if there is a user.
    const user = currentUser ?? users[0];
    return (
      <p className="qv-health-selector__locked">
        <UiIcon name={faLock} color="text_light" /> {user && getUserName(user)}
      </p>
    );
  }
  return (
    <div className="qv-health-selector" ref={hocRef}>
      {label && (
        <span id={`${id}label`} className="qv-health-selector__label">
          {label}
        </span>
      )}
      <button
        type="button"
        className="qv-health-selector__head qv-choice"
        id={`${id}head`}
        aria-expanded={open}
        aria-labelledby={label ? `${id}label ${id}head` : undefined}
        onClick={onClick}
      >
        {currentUser ? <UserRecordStatusLine user={currentUser} /> : t("Select")}
      </button>
      {open && (
        <ul className="qv-health-selector__list">
          {otherUsers.map((user) => (
            <li key={user.id}>
              <button type="button" onClick={() => openDossier(user)}>
                <UserRecordStatusLine user={user} />
              </button>
            </li>
          ))}
          {canAddFamilyMember && (
            <li>
              <button type="button" className="qv-health-selector__add" onClick={openFamilyRegistration}>
                <UiIcon name="PlusSolid" />
                {t(isFirstFamilyMember ? "Dossier Member Activation" : "Dossier Add Member")}
              </button>
            </li>
          )}
        </ul>
      )}
    </div>
  );
});
