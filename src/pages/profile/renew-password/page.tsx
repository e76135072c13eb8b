import { type ReactNode, useEffect, useState } from "react";
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { awaitOutcome, type Outcome } from "../../../core/page/outcome.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { ScreenCard } from "../../../shell/components/index.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { PasswordField } from "../password/index.tsx";

const renewPassword = (KIV: Kiv, userid: Id, old_password: string, password: string, outcome: Outcome) =>
  KIV.ajaxRest({
    searchPath: `users/${pathSegment(userid)}/_renewpassword`,
    ajax: { options: { method: "PUT" }, data: { old_password, password } },
    loading: { enabled: true },
    handlesNoAnswer: true,
    outcome,
  });

export const renewPasswordPage = (userid: Id): ReactNode => <RenewPassword userid={userid} />;

function RenewPassword({ userid }: { userid: Id }) {
  const KIV = useKiv();
  const [old, setOld] = useState("");
  const [password, setPassword] = useState("");
  const [isOldShown, showOld] = useState(false);
  const [isUncertain, setUncertain] = useState(false);
  useEffect(() => {
    KIV.trigger("showBack", false);
  }, [KIV]);

  // The platform decides about the new password; the marks are only a help.
  const save = async () => {
    if (!old.trim() || !password.trim()) {
      KIV.execute("KIV:alert:danger", { msg: t("Expired Password Compulsory Fields Alert") });
      return;
    }
    KIV.execute("KIV:clearAlert");
    const outcome = awaitOutcome(KIV, { about: t("New Password Label") });
    const answer = await renewPassword(KIV, userid, old, password, outcome);
    if (answer.exception === NO_ANSWER) {
      // Nobody is signed in who could look it up, but a sign-in tells: it takes the new password, or leads back here.
      setUncertain(true);
      outcome.tell({ type: "warning", msg: t("Kiv Expired Password Update Unknown") });
      return;
    }
    if (answer.result !== "OK") {
      outcome.tell({ type: "danger", msg: answer.msg });
      return;
    }
    const alert = { type: "success" as const, msg: t("Kiv Expired Password Update Success") };
    if (outcome.isHere()) KIV.changePage("login", null, { alert });
    else outcome.tell(alert);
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
      {/* biome-ignore lint/a11y/useValidAriaRole: whose rules count, not how the field is read out */}
      <PasswordField
        value={password}
        onChange={setPassword}
        label={t("Kiv Patient Enter New Password Placeholder")}
        role="admin"
        onVerdict={() => {}}
      />
      <UiButton size="big" width="100%" onClick={save} e2eid="renewPasswordSubmit">
        {t("Save New Password")}
      </UiButton>
      {isUncertain && (
        <UiButton size="big" width="100%" type="light" onClick={() => KIV.changePage("login")}>
          {t("Start Session")}
        </UiButton>
      )}
    </ScreenCard>
  );
}
