/*
 * Shows a form with an old and a new password and sends both in a PUT request for the given user.
 * `save` first stops on a blank field, then hands the request to `makeChange` and acts on the
 * resulting state. "made" leads to the login page with a success message, while another state only
 * shows its alert. If the state is "unknown", a second button also offers the way to the login
 * page.
 */
import { type ReactNode, useEffect, useState } from "react";
import type { Id } from "../../../core/envelope.ts";
import { makeChange } from "../../../core/page/ledger.ts";
import { certain } from "../../../core/requests/requests.ts";
import { ownSignIn } from "../../../core/session/insurer-portal.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { ScreenCard } from "../../../shell/components/index.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { newPassword } from "../changes.ts";
import { PasswordField, useNewPassword } from "../password/index.tsx";

/**
 * Only builds the element and calls no hook itself, so it can run outside a React render. The
 * hooks run when `RenewPassword` is rendered.
 */
export const renewPasswordPage = (userid: Id): ReactNode => <RenewPassword userid={userid} />;

function RenewPassword({ userid }: { userid: Id }) {
  const KIV = useKiv();
  const [old, setOld] = useState("");
  // Shared with `PasswordField` below, which gets this object as a prop; `save` reads the typed
  // text from the same object.
  const password = useNewPassword({ role: "admin" });
  const [isOldShown, showOld] = useState(false);
  // Set again after each request that `makeChange` has finished, so a later attempt with a clear
  // result removes the extra button. Stopping at a blank field leaves it as it was.
  const [isUncertain, setUncertain] = useState(false);
  useEffect(() => {
    KIV.trigger("showBack", false);
  }, [KIV]);

  // The platform decides about the new password; the marks are only a help.
  const save = async () => {
    // Trimming is only for this check. Three spaces count as blank, but " abc " passes and is sent
    // with both spaces, since they may belong to the password.
    if (!old.trim() || !password.text.trim()) {
      KIV.execute("KIV:alert:danger", { msg: t("Expired Password Compulsory Fields Alert") });
      return;
    }
    // The passwords reach the request through the closure of `send`; `data` stays empty, so the
    // change itself carries neither of them.
    const { state } = await makeChange(KIV, newPassword, {
      matter: "password",
      about: t("New Password Label"),
      data: {},
      send: (outcome) =>
        KIV.ajaxRest({
          searchPath: `users/${pathSegment(userid)}/_renewpassword`,
          ajax: { options: { method: "PUT" }, data: { old_password: old, password: password.text } },
          loading: { enabled: true },
          ...certain,
          outcome,
        }),
      // The early return keeps the user on this page for any state but "made". On success `msg`
      // comes after the spread, so it replaces the alert's own text and keeps its other options.
      show({ state }, alert, outcome) {
        if (state !== "made") return outcome.tell(alert);
        KIV.changePage("login", ownSignIn(KIV), { alert: { ...alert, msg: t("Kiv Expired Password Update Success") } });
      },
    });
    // A sign-in tells: it takes the new password, or leads back here.
    setUncertain(state === "unknown");
  };

  return (
    <ScreenCard title={t("New Password Label")}>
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
            value={old}
            onChange={(event) => setOld(event.target.value)}
          />
          <button type="button" className="qv-link qv-input-group__action" onClick={() => showOld(!isOldShown)}>
            {t(isOldShown ? "Hide" : "Show")}
          </button>
        </div>
      </div>
      <PasswordField password={password} label={t("Kiv Patient Enter New Password Placeholder")} />
      <UiButton size="big" width="100%" onClick={save} e2eid="renewPasswordSubmit">
        {t("Save New Password")}
      </UiButton>
      {isUncertain && (
        <UiButton size="big" width="100%" type="light" onClick={() => KIV.changePage("login", ownSignIn(KIV))}>
          {t("Start Session")}
        </UiButton>
      )}
    </ScreenCard>
  );
}
