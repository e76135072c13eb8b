/*
 * Renders the title, the booking text and the links above a registration form, and adapts them to
 * the form variant. A warning about disabled messages comes first if the settings call for it.
 * Both buttons change the page directly through the KIV object, so the component keeps no state
 * and reports nothing to its parent.
 */
import { getClinicSignInRoute } from "../../../core/session/insurer-portal.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import type { FormVariant } from "../form/index.tsx";
import { canVisitorsRegisterFamily } from "../validation/birthday.ts";

interface RegistrationHeaderProps {
  /**
   * Selects the texts: "oneTime" has its own title and description, while "signOn" shows neither
   * the sign-in link nor the warning.
   */
  variant: FormVariant;
  bookingText?: string;
}

/** Explains the purpose of the registration, and links to the sign-in for users who have an account. */
export function RegistrationHeader({ variant, bookingText }: RegistrationHeaderProps) {
  const KIV = useKiv();
  // The warning needs `registrationBeforeLogin` on and `notify` off. With "signOn", the result is
  // false before a setting is read.
  const areMessagesDisabled =
    variant !== "signOn" &&
    KIV.config.isSettingOn("registrationBeforeLogin") &&
    !KIV.config.isSettingOn("notify", true);
  const openSignIn = () => {
    KIV.changePage("login", getClinicSignInRoute(KIV));
    // Runs after the change of page, the same order as in `confirmContinueWithoutSignIn`, which
    // stores the return route instead.
    KIV.setLastPage("reservations", "");
  };
  return (
    <header className="qv-registration__header">
      {areMessagesDisabled && (
        <div className="qv-alert qv-alert--warning" role="alert">
          {t("Memo Off Register And Forgot Disabled")}
        </div>
      )}
      <h1 className="qv-card__title">
        {variant === "oneTime" ? t("One Time Registration Title") : t("Kiv New Registration Fill Form")}
      </h1>
      {bookingText && <p className="qv-registration__booking">{bookingText}</p>}
      {variant === "oneTime" && (
        <p>
          {t("One Time Registration Description")}{" "}
          {canVisitorsRegisterFamily(KIV) && (
            <button
              type="button"
              className="qv-profile__policy"
              onClick={() => KIV.changePage("profile", "profile/register")}
            >
              {t("Register")}
            </button>
          )}
        </p>
      )}
      {variant !== "signOn" && (
        <p>
          {variant === "registration" &&
            KIV.config.allowFamilies() &&
            `${t("Kiv Registration Panel Booking Message")} `}
          {t(variant === "oneTime" ? "Kiv Booked Before" : "KIV Already Registered")}{" "}
          <button type="button" className="qv-profile__policy" onClick={openSignIn} data-e2eid="goto-login">
            {t("Start Session")}
          </button>
        </p>
      )}
    </header>
  );
}
