/*
 * Renders a consent as a checkbox with its text, an optional policy link and an error. The link is
 * a button that either opens a web page or sets a local open state, which shows the dialog that
 * fits the link's target. The checkbox keeps no state of its own: its value comes in through
 * `value`, and a change leaves through `onChange`.
 */
import { useId, useState } from "react";
import { useKiv } from "../../../kit/index.ts";
import { sanitizeClinicHtml, sanitizeHtml } from "../../../kit/sanitize-html.ts";
import { ContentDialog } from "../../../shell/components/index.ts";
import { getPrivacyPolicyUrl, isPrivacyPolicyExternal, PrivacyPolicyDialog } from "../../../shell/privacy/index.ts";
import { t } from "../../../translations/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import type { ConsentLink, FormField, FormValue } from "./types.ts";

/** Link targets that open the clinic's privacy policy. One-time users have their own policy. */
const PRIVACY_POLICY_TARGETS: unknown[] = ["privacy", "one-time privacy"];

/** A link in the text of a consent that opens the policy. */
export function PolicyLink({ link: { label, target } }: { link: ConsentLink }) {
  const KIV = useKiv();
  const [isOpen, setOpen] = useState(false);
  // The target decides which dialog below is rendered: privacy policy, caregiver policy or the
  // clinic's own text. A target with a `page` renders none of them.
  const isPrivacy = PRIVACY_POLICY_TARGETS.includes(target);
  const isOneTime = target === "one-time privacy";
  const close = () => setOpen(false);
  const openPolicy = () => {
    // The `typeof` check has to come first, because `in` throws a TypeError on a string such as
    // "caregiver". For a web page, `isOpen` stays false.
    if (typeof target === "object" && "page" in target) KIV.DM.openURLNewTab(target.page, isMobileApp());
    else setOpen(true);
  };
  return (
    <>
      <button
        type="button"
        className="qv-profile__policy"
        onClick={openPolicy}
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
      {target === "caregiver" && (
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
      {typeof target === "object" && "text" in target && (
        <ContentDialog
          KIV={KIV}
          open={isOpen}
          onClose={close}
          label={label}
          showCloseButton
          fullScreen={KIV.config.isMobile()}
        >
          {/* biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized */}
          <div dangerouslySetInnerHTML={sanitizeClinicHtml(target.text)} />
        </ContentDialog>
      )}
    </>
  );
}

interface ConsentFieldProps {
  field: FormField;
  /**
   * Only `true` checks the box. Another value, such as an empty string, shows it unchecked.
   */
  value: FormValue;
  error?: string;
  /**
   * Receives the new state of the checkbox, so the parent must store it and pass it back as
   * `value` for the tick to appear.
   */
  onChange(value: boolean): void;
}

export function ConsentField({ field, value, error, onChange }: ConsentFieldProps) {
  // A `description` takes the place of `label` and is rendered as sanitized HTML, while `label` is
  // plain text.
  const { name, label, description, link, isRequired } = field;
  // Prefix for the ids of the text and the error, so that the aria attributes point to the right
  // elements when a form shows several consents.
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
          // Includes the text of the link in the checkbox's accessible name.
          aria-labelledby={`${id}text`}
          data-e2eid={field.e2eid}
        />
        <div id={`${id}text`}>
          <label htmlFor={id}>
            {/* biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized */}
            {description ? <span dangerouslySetInnerHTML={sanitizeHtml(description)} /> : label}
          </label>{" "}
          {link && <PolicyLink link={link} />}
          {link?.textAfterLink && ` ${link.textAfterLink}`}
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
