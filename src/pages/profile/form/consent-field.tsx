import { useId, useState } from "react";
import { useKiv } from "../../../kit/index.ts";
import { safeMarkup } from "../../../kit/markup.ts";
import { t } from "../../../phrases/translator.ts";
import { ContentDialog } from "../../../shell/components/index.ts";
import { getPrivacyPolicyUrl, isPrivacyPolicyExternal, PrivacyPolicyDialog } from "../../../shell/privacy/index.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import type { ConsentLink, FormField, FormValue } from "./types.ts";

/** The clinic's privacy policy; people who come once have one of their own. */
const PRIVACY_POLICIES: unknown[] = ["privacy", "one-time privacy"];

/** The words in a consent that open what it is about. */
export function PolicyLink({ link: { label, opens } }: { link: ConsentLink }) {
  const KIV = useKiv();
  const [isOpen, setOpen] = useState(false);
  const isPrivacy = PRIVACY_POLICIES.includes(opens);
  const isOneTime = opens === "one-time privacy";
  const close = () => setOpen(false);
  const open = () => {
    if (typeof opens === "object" && "page" in opens) KIV.DM.openURLNewTab(opens.page, isMobileApp());
    else setOpen(true);
  };
  return (
    <>
      <button
        type="button"
        className="qv-profile__policy"
        onClick={open}
        data-e2eid={isPrivacy ? "register-privacy-link" : undefined}
      >
        {label}
      </button>
      {isPrivacy && (
        <PrivacyPolicyDialog
          open={isOpen}
          onClose={close}
          url={getPrivacyPolicyUrl(KIV, isOneTime)}
          isExternal={isPrivacyPolicyExternal(KIV, isOneTime)}
        />
      )}
      {opens === "caregiver" && (
        <ContentDialog
          KIV={KIV}
          open={isOpen}
          onClose={close}
          title={t("Kiv Caregiver Privacy Policy Title")}
          showCloseButton
          fullScreen={KIV.config.isMobile()}
        >
          <p>{t("Caregiver Privacy Policy")}</p>
          <button type="button" className="qv-button qv-button--secondary" onClick={close}>
            {t("Close")}
          </button>
        </ContentDialog>
      )}
      {typeof opens === "object" && "text" in opens && (
        <ContentDialog
          KIV={KIV}
          open={isOpen}
          onClose={close}
          label={label}
          showCloseButton
          fullScreen={KIV.config.isMobile()}
        >
          {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned markup */}
          <div dangerouslySetInnerHTML={safeMarkup(opens.text)} />
        </ContentDialog>
      )}
    </>
  );
}

interface ConsentFieldProps {
  field: FormField;
  value: FormValue;
  error?: string;
  onChange(value: boolean): void;
}

export function ConsentField({ field, value, error, onChange }: ConsentFieldProps) {
  const { name, label, description, link, isRequired } = field;
  const id = useId();
  return (
    <div className="qv-profile__field qv-profile__field--wide" data-config-validator={name}>
      <div className="qv-checkbox">
        <input
          type="checkbox"
          id={id}
          name={name}
          checked={value === true}
          disabled={field.isLocked}
          onChange={(event) => onChange(event.target.checked)}
          aria-invalid={error ? true : undefined}
          aria-required={isRequired || undefined}
          aria-describedby={error && `${id}error`}
          // The words of the link belong to what is agreed to.
          aria-labelledby={`${id}text`}
          data-e2eid={field.e2eid}
        />
        <div id={`${id}text`}>
          <label htmlFor={id}>
            {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned markup */}
            {description ? <span dangerouslySetInnerHTML={safeMarkup(description)} /> : label}
          </label>{" "}
          {link && <PolicyLink link={link} />}
          {link?.after && ` ${link.after}`}
          {isRequired && (
            <span className="qv-star" aria-hidden="true">
              {"\u00a0*"}
            </span>
          )}
        </div>
      </div>
      {error && (
        <span id={`${id}error`} className="qv-input-error">
          {error}
        </span>
      )}
    </div>
  );
}
