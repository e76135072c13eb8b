import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../translations/translator.ts";

/**
 * Returns the name of the signed-in user who was invited. Shortens the surname if the user has to type it as proof of
 * identity.
 */
function getInvitedUserName(KIV: Kiv, isSurnameHidden: boolean): string {
  const { fname = "", lname = "" } = KIV.getLoggedUserData() ?? {};
  return `${fname} ${isSurnameHidden ? lname.replace(/^(.).+/su, "$1.") : lname}`.trim();
}

export const renderInvitationText = (KIV: Kiv, isDoctor: boolean, verificationFieldName: string) => (
  <header>
    <h1 className="qv-card__title">{t("Kiv Invitation Title")}</h1>
    <p>{isDoctor ? t("Kiv Invitation Text Resource") : t("Kiv Invitation Text")}</p>
    <p>{t("Kiv Invitation Holder", [getInvitedUserName(KIV, !isDoctor && verificationFieldName === "lname")])}</p>
    <button type="button" className="qv-link" onClick={() => void KIV.LM.doLogout()}>
      {t("Kiv Invitation Somebody Else")}
    </button>
    {/* Links to the support, because a phone's menu is hidden until the user has an account. */}
    {KIV.config.isMobile() && KIV.TM.isMenuPageVisibileForUserRole("support") && (
      <p>
        <a className="qv-link" href="#contactus/support">
          {t("Support")}
        </a>
      </p>
    )}
  </header>
);
