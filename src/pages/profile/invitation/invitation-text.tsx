import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";

/** Whose account it is, as far as it doesn't give away the datum that proves it. */
function holderName(KIV: Kiv, provesSurname: boolean): string {
  const { fname = "", lname = "" } = KIV.getLoggedUserData() ?? {};
  return `${fname} ${provesSurname ? lname.replace(/^(.).+/su, "$1.") : lname}`.trim();
}

export const invitationText = (KIV: Kiv, isDoctor: boolean, datum: string) => (
  <header>
    <h1 className="qv-card__title">{t("Kiv Invitation Title")}</h1>
    <p>{isDoctor ? t("Kiv Invitation Text Resource") : t("Kiv Invitation Text")}</p>
    <p>{t("Kiv Invitation Holder", [holderName(KIV, !isDoctor && datum === "lname")])}</p>
    <button type="button" className="qv-link" onClick={() => void KIV.LM.doLogout()}>
      {t("Kiv Invitation Somebody Else")}
    </button>
    {/* On a phone the menu is closed until they have an account. */}
    {KIV.config.isMobile() && KIV.TM.isMenuPageVisibileForUserRole("support") && (
      <p>
        <a className="qv-link" href="#contactus/support">
          {t("Support")}
        </a>
      </p>
    )}
  </header>
);
