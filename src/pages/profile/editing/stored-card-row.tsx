/*
 * Shows the profile's row for a payment card and, below it, the clinic's note with a button for
 * the payment terms. `StoredCardRow` chooses its phrases by whether a card is stored and hands the
 * translated note on with the placeholder still in it. `PaymentCardNote` splits the note there,
 * because a React button cannot be part of a translated string. `canSavePaymentCard` is a separate
 * check that the row itself does not make.
 */
import { useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { UiDialog, UiText, useKiv } from "../../../kit/index.ts";
import { sanitizeHtml } from "../../../kit/sanitize-html.ts";
import { getStoredPaymentCard } from "../../../records/payment-cards.ts";
import type { StoredPaymentMethod, UserFields } from "../../../records/user.ts";
import { t } from "../../../translations/translator.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { LinkRow } from "../link-row.tsx";
import { openProfilePart } from "../profile-navigation.ts";

/** Whether the user can save a payment card. Some clinics require a verified identity. */
export function canSavePaymentCard(KIV: Kiv, { user_payment_info }: UserFields): boolean {
  // Without payment info this compares NaN with 0, which is false, so no card can be saved.
  const isCardRequested = Number(user_payment_info?.payment_required) > 0;
  return (
    isCardRequested &&
    (KIV.getLoggedUser().isUserCertified() || KIV.config.isExternalUserAllowed(KIV, "payments", "savingMethod"))
  );
}

/**
 * A PayPal method is known by its account. Any other shows its last digits: "4417" becomes "****
 * **** **** 4417".
 */
const formatPaymentCard = ({ type, account, last_four }: StoredPaymentMethod) =>
  type === "paypal" ? account : `**** **** **** ${last_four}`;

/**
 * Given to `t` as the value for its own position, so the marker is still there after translation.
 */
const LINK_PLACEHOLDER = "%{0}";

const SanitizedHtml = ({ text }: { text: string }) => (
  // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized
  <span dangerouslySetInnerHTML={sanitizeHtml(text)} />
);

/** Shows the clinic's text about the card, which may contain HTML, with a link to the terms. */
function PaymentCardNote({ text, terms }: { text: string; terms: string }) {
  const [isOpen, setOpen] = useState(false);
  // "We may charge it: %{0}." becomes "We may charge it: " and ".". Without a marker the second
  // part is empty and the button follows the text. Each part is sanitized by itself, so an HTML
  // element should not start before the marker and end after it.
  const [textBeforeLink = "", textAfterLink = ""] = text.split(LINK_PLACEHOLDER);
  const label = t("Terms And Conditions Generic");
  return (
    <p className="qv-link-row__note">
      <SanitizedHtml text={textBeforeLink} />
      {terms && (
        <button type="button" className="qv-profile__policy" onClick={() => setOpen(true)}>
          {label}
        </button>
      )}
      <SanitizedHtml text={textAfterLink} />
      <UiDialog open={isOpen} title={label} onClose={() => setOpen(false)}>
        {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
        <UiText size="medium" dangerouslySetInnerHTML={terms} />
      </UiDialog>
    </p>
  );
}

export function StoredCardRow({ user }: { user: UserFields }) {
  const KIV = useKiv();
  const { user_payment_info } = user;
  const card = getStoredPaymentCard(user);
  // Missing terms become an empty string, which hides the button in the note.
  const terms = String(user_payment_info?.textPaymentTerm ?? "");
  const text = card
    ? t("Profile Payment Method Desc1", [LINK_PLACEHOLDER])
    : t("Profile Payment Method Desc2", [LINK_PLACEHOLDER]);
  // Ends up in a class name, hence the lower case. Without a card or a card type it stays
  // undefined and the row gets no brand class.
  const brand = card?.type === "paypal" ? "paypal" : card?.card_type?.toLowerCase();
  return (
    <div>
      <LinkRow
        icon="CreditCardRegular"
        className={brand && `card-number-${brand}`}
        disabled={toInteger(user.cannot_edit) === 1}
        onClick={() => openProfilePart(KIV, () => KIV.trigger("profile:payment_method"))}
        description={card && formatPaymentCard(card)}
        e2eid="profile-stored-card"
      >
        {card ? t("Kiv Profile Payment Card") : t("Profile Add User Payment")}
      </LinkRow>
      <PaymentCardNote text={text} terms={terms} />
    </div>
  );
}
