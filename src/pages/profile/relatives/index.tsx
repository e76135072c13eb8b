import { useEffect, useState } from "react";
import { NEW_RELATIVE } from "../../../core/memory/drafts.ts";
import { openEntries } from "../../../core/page/change-states.ts";
import { kitView, useKiv } from "../../../kit/index.ts";
import { useOwnDetails } from "../../../kit/use-changes.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserFields } from "../../../records/user.ts";
import { findUser } from "../../../records/user-requests.ts";
import { useHeaderBack, WayBack } from "../../../shell/components/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { ProfileForm } from "../form/index.tsx";
import { LinkRow } from "../link-row.tsx";
import type { Screen } from "../screen.ts";
import { newRelative, readFamily } from "./changes.ts";
import { hasWayOut, leaveRelatives } from "./return.ts";
import { removeRelative, saveRelative } from "./save.ts";
import { listRelatives, mayAddRelative, relativeSettings } from "./settings.ts";
import "../form/profile-form.css";

function Relatives() {
  const KIV = useKiv();
  useHeaderBack(hasWayOut(KIV) ? () => leaveRelatives(KIV) : undefined);
  const [, redraw] = useState(0);
  useOwnDetails();
  useEffect(() => {
    // Somebody who was sent without an answer may be in the family by now.
    if (openEntries(KIV).some(({ kind }) => kind === newRelative.name)) {
      void readFamily(KIV).then(() => redraw((count) => count + 1));
    }
  }, [KIV]);
  const relatives = listRelatives(KIV.getLoggedUserData()?.parents);
  return (
    <div className="qv-page-stack">
      {hasWayOut(KIV) && <WayBack onClick={() => leaveRelatives(KIV)}>{t("Go Back")}</WayBack>}
      <div className="qv-card qv-profile" id="parentsRow">
        <h1 className="qv-card__title">{t("Family List")}</h1>
        {relatives.length > 0 ? (
          <ul className="qv-profile__rows qv-profile__rows--list">
            {relatives.map(({ id, name }) => (
              <li key={id}>
                <LinkRow onClick={() => KIV.trigger("profile:family:edit", id)}>{name}</LinkRow>
              </li>
            ))}
          </ul>
        ) : (
          <p>{t("Kiv No Relatives")}</p>
        )}
        <div className="qv-profile__buttons">
          {mayAddRelative(KIV, relatives.length) && (
            <button
              type="button"
              id="profile_addNewFamilyToggle"
              className="qv-button qv-button--primary"
              onClick={() => KIV.trigger("profile:family:new")}
            >
              {t("Add Relatives")}
            </button>
          )}
        </div>
      </div>
    </div>
  );
}

/** What the clinic wants known before a relative is added. */
function useBanner(isNew: boolean): void {
  const KIV = useKiv();
  useEffect(() => {
    const banner = KIV.config.getInstanceConfig("preChildrenRegistrationBanner");
    if (isNew && !empty(banner)) KIV.execute("KIV:alert", { type: "info", msg: banner, reminder: "relative" });
  }, [KIV, isNew]);
}

/** Without a relative it is the form of a new one. */
function RelativeForm({ relative }: { relative?: UserFields }) {
  const KIV = useKiv();
  useHeaderBack(hasWayOut(KIV) ? () => leaveRelatives(KIV) : undefined);
  useBanner(!relative);
  const holder = KIV.getLoggedUserData() ?? {};
  const mayRemove = relative && wholeNumber(relative.cannot_edit) !== 1;
  return (
    <ProfileForm
      settings={relativeSettings(KIV, holder, relative)}
      user={relative ?? {}}
      draft={relative ? `relative-${relative.id}` : NEW_RELATIVE}
      onSubmit={(submission, form) => saveRelative(KIV, relative, submission, form)}
      onCancel={() => leaveRelatives(KIV)}
      slots={{
        top: (
          <h1 className="qv-card__title">
            {relative ? `${relative.fname ?? ""} ${relative.lname ?? ""}` : t("Kiv New Relative")}
          </h1>
        ),
        end: mayRemove && (
          <div className="qv-profile__apart">
            <button
              type="button"
              id="profile_deleteParent"
              className="qv-button qv-button--danger qv-button--quiet"
              onClick={() => void removeRelative(KIV, relative)}
            >
              {t("Delete")}
            </button>
          </div>
        ),
      }}
    />
  );
}

export const newFamily: Screen<{ showForm?: boolean }> = (KIV, { showForm }) => {
  const hasRelatives = KIV.getLoggedUser().getParentsNumber() > 0;
  // Somebody without relatives has come to add the first.
  const isList = showForm === false || (!showForm && hasRelatives);
  return [kitView(KIV, isList ? <Relatives /> : <RelativeForm />), "never ages"];
};

export const editFamily: Screen<{ id: string }> = async (KIV, { id }) => {
  // A typed address may name anybody, oneself too, whom "Remove" would take away like a relative.
  const isRelative = id in (KIV.getLoggedUserData()?.parents ?? {}) || id in ((await readFamily(KIV)) ?? {});
  const relative = isRelative ? await findUser(KIV, id) : undefined;
  if (relative) return [kitView(KIV, <RelativeForm relative={relative} />), "never ages"];
  if (isRelative) await readFamily(KIV);
  return () => {
    KIV.trigger("profile:family:list");
    KIV.execute("KIV:alert", { type: "danger", msg: t("Something Went Wrong") });
  };
};
