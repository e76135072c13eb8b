/*
 * Renders the card on which a user replaces a password by typing the old one and a new one. The
 * inputs live in component state, and `savePassword` reads them, rejects blank ones and passes a
 * PUT request to `submitChange`. That call runs `send` and `show` and returns the final state.
 * Success leaves for the login page, any other state is reported through the request context, and
 * an unknown result also reveals a sign-in button below the save button.
 */
import { type ReactNode, useEffect, useState } from "react";
import { submitChange } from "../../../core/page/change-tracker.ts";
import type { Id } from "../../../core/platform-data.ts";
import { ALWAYS_SETTLE_OPTIONS } from "../../../core/requests/requests.ts";
import { getClinicSignInRoute } from "../../../core/session/insurer-portal.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { SignInStepCard } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { PasswordField, useNewPassword } from "../password/index.tsx";
import { newPasswordChange } from "../profile-changes.ts";

/**
 * Takes the user id as an argument because the page works without a signed-in user to read it
 * from. It returns an element, not a component, so callers must not use it as a JSX tag.
 */
export const createRenewPasswordPage = (userid: Id): ReactNode => <RenewPassword userid={userid} />;

function RenewPassword({ userid }: { userid: Id }) {
  const KIV = useKiv();
  const [oldPassword, setOldPassword] = useState("");
  // The hook owns the new password's state. `PasswordField` receives the whole object, while this
  // component only reads `text`, so both see the same input.
  const newPassword = useNewPassword({ role: "admin" });
  const [isOldShown, setIsOldShown] = useState(false);
  const [isResultUnknown, setIsResultUnknown] = useState(false);
  // Triggering an event is a side effect, so it waits until the page has rendered. It runs again
  // if `useKiv` returns a different object.
  useEffect(() => {
    KIV.trigger("showBack", false);
  }, [KIV]);

  // Also sends a password that breaks a shown rule, because the platform decides.
  const savePassword = async () => {
    // This check is needed although the input is `required`, because the click handler runs
    // without the browser's form validation. It tests trimmed copies, but the request below sends
    // the text exactly as typed.
    if (!oldPassword.trim() || !newPassword.text.trim()) {
      KIV.execute("KIV:alert:danger", { msg: t("Expired Password Compulsory Fields Alert") });
      return;
    }
    const { state } = await submitChange(KIV, newPasswordChange, {
      subject: "password",
      subjectName: t("New Password Label"),
      data: {},
      // Uses the passwords from the render in which the button was clicked, so typing during the
      // request does not change what is sent. `requestContext` comes after the spread options, so
      // they cannot replace it.
      send: (requestContext) =>
        KIV.ajaxRest({
          searchPath: `users/${encodePathSegment(userid)}/_renewpassword`,
          ajax: { options: { method: "PUT" }, data: { old_password: oldPassword, password: newPassword.text } },
          loading: { enabled: true },
          ...ALWAYS_SETTLE_OPTIONS,
          requestContext,
        }),
      // Only "made" gets past the first line. A refusal or an unknown result is reported and
      // leaves the page open, with the old password still in its field for another attempt.
      show({ state }, alert, requestContext) {
        if (state !== "made") return requestContext.notify(alert);
        KIV.changePage("login", getClinicSignInRoute(KIV), {
          alert: { ...alert, msg: t("Kiv Expired Password Update Success") },
        });
      },
    });
    // Offers the sign-in if the result is unknown. The sign-in accepts the new password, or leads back to this page if
    // the password has not changed.
    setIsResultUnknown(state === "unknown");
  };

  return (
    <SignInStepCard title={t("New Password Label")}>
      <div>{t("Expired Password Desc")}</div>
      <div className="qv-field">
        <label className="qv-label" htmlFor="old_password">
          {t("Old Password Placeholder")}
        </label>
        <div className="qv-input-group">
          <input
            className="qv-input"
            id="old_password"
            name="old_password"
            type={isOldShown ? "text" : "password"}
            autoComplete="current-password"
            autoCapitalize="none"
            required
            value={oldPassword}
            onChange={(event) => setOldPassword(event.target.value)}
          />
          <button type="button" className="qv-link qv-input-group__action" onClick={() => setIsOldShown(!isOldShown)}>
            {t(isOldShown ? "Hide" : "Show")}
          </button>
        </div>
      </div>
      <PasswordField password={newPassword} label={t("Kiv Patient Enter New Password Placeholder")} />
      <UiButton size="big" width="100%" onClick={savePassword} e2eid="renewPasswordSubmit">
        {t("Save New Password")}
      </UiButton>
      {isResultUnknown && (
        <UiButton
          size="big"
          width="100%"
          type="light"
          onClick={() => KIV.changePage("login", getClinicSignInRoute(KIV))}
        >
          {t("Start Session")}
        </UiButton>
      )}
    </SignInStepCard>
  );
}
