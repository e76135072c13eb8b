import { faLock } from "@fortawesome/free-solid-svg-icons";
import { useId } from "react";
import { getParentsDossierMode, isParentsDossierEnabled } from "../../../health-record/settings.ts";
import { type ClickOutsideProps, UiIcon, useKiv, withClickOutside } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { DossierUserInfo } from "../../../records/health-record-person.ts";
import { healthRecordUser } from "../../../records/health-record-user.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { useDossier } from "../store.ts";

const nameOf = ({ fname, lname }: DossierUserInfo) => [fname, lname].filter(Boolean).join(" ");
const isActive = ({ dossier_privacy, dossier_strong_auth }: DossierUserInfo) =>
  Number.parseInt(String(dossier_privacy), 10) === 1 && !empty(dossier_strong_auth);

function PersonName({ user }: { user: DossierUserInfo }) {
  const isOff = !healthRecordUser(useKiv()).isDossierActive(user.id);
  const pending = isOff ? "Dossier Person Switched Off" : "Patient Dossier To Activate";
  return (
    <span className="qv-health-person">
      <span>{nameOf(user)}</span>
      <span className={isActive(user) && !isOff ? "qv-health-person__active" : "qv-health-person__pending"}>
        {t(isActive(user) && !isOff ? "Patient Active Dossier" : pending)}
      </span>
    </span>
  );
}

/** Whose record is open; where the clinic shows relatives' records, the way to them. */
export const DossierUserSelector = withClickOutside(function DossierUserSelector({
  open,
  onClick,
  hocRef,
  label,
}: ClickOutsideProps & { label?: string }) {
  const KIV = useKiv();
  const id = useId();
  const users = useDossier((state) => state.users);
  const currentUserId = useDossier((state) => state.currentUserId);
  const isCurrent = (user: DossierUserInfo) => String(user.id) === String(currentUserId);
  const chosen = users.find(isCurrent);
  const others = users.filter((user) => !isCurrent(user));
  const isFirstRelative = users.length === 1 && isParentsDossierEnabled(KIV) && healthRecordUser(KIV).isDossierActive();

  const openDossierOf = (user: DossierUserInfo) => {
    onClick?.();
    KIV.execute("KIV:clearAlert");
    KIV.trigger("new-dossier:show", user.id);
  };
  const registerNewParent = () =>
    KIV.changePage("profile", "profile/family/new", {
      anchor: { page: "dossier", route: `/user/${currentUserId ?? KIV.getLoggedUserId()}` },
      alert: { type: "info", msg: t("Dossier Register New Relative") },
    });

  const mayAdd = KIV.config.allowFamilies();
  if (empty(getParentsDossierMode(KIV)) || (others.length === 0 && !mayAdd)) {
    const user = chosen ?? users[0];
    return (
      <p className="qv-health-selector__locked">
        <UiIcon name={faLock} color="text_light" /> {user && nameOf(user)}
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
        {chosen ? <PersonName user={chosen} /> : t("Select")}
      </button>
      {open && (
        <ul className="qv-health-selector__list">
          {others.map((user) => (
            <li key={user.id}>
              <button type="button" onClick={() => openDossierOf(user)}>
                <PersonName user={user} />
              </button>
            </li>
          ))}
          {mayAdd && (
            <li>
              <button type="button" className="qv-health-selector__add" onClick={registerNewParent}>
                <UiIcon name="PlusSolid" />
                {t(isFirstRelative ? "Dossier Member Activation" : "Dossier Add Member")}
              </button>
            </li>
          )}
        </ul>
      )}
    </div>
  );
});
