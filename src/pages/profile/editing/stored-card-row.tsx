import { useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { UiDialog, UiText, useKiv } from "../../../kit/index.ts";
import { sanitizeMarkup } from "../../../kit/sanitize-markup.ts";
import { getStoredPaymentCard } from "../../../records/payment-cards.ts";
import type { StoredPaymentMethod, UserFields } from "../../../records/user.ts";
import { t } from "../../../translations/translator.ts";
import { toWholeNumber } from "../../../utilities/numbers.ts";
import { LinkRow } from "../link-row.tsx";
import { openProfilePart } from "../profile-navigation.ts";

/** Whether the user can save a payment card. Some clinics require a verified identity. */
export function canStoreCard(KIV: Kiv, { user_payment_info }: UserFields): boolean {
  const isCardRequested = Number(user_payment_info?.payment_required) > 0;
  return (
    isCardRequested &&
    (KIV.getLoggedUser().isUserCertified() || KIV.config.isExternalUserAllowed(KIV, "payments", "savingMethod"))
  );
}

const formatCard = ({ type, account, last_four }: StoredPaymentMethod) =>
  type === "paypal" ? account : `**** **** **** ${last_four}`;

/** Stands in the sentence about the card where its link belongs. */
const LINK_PLACE = "%{0}";

const Markup = ({ text }: { text: string }) => (
  // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned markup
  <span dangerouslySetInnerHTML={sanitizeMarkup(text)} />
);

/** The sentence about the card, which clinics word with markup of their own, and in it the link to their terms. */
function CardNote({ text, terms }: { text: string; terms: string }) {
  const [isOpen, setOpen] = useState(false);
  const [before = "", after = ""] = text.split(LINK_PLACE);
  const label = t("Terms And Conditions Generic");
  return (
    <p className="qv-link-row__note">
      <Markup text={before} />
      {terms && (
        <button type="button" className="qv-profile__policy" onClick={() => setOpen(true)}>
          {label}
        </button>
      )}
      <Markup text={after} />
      <UiDialog open={isOpen} title={label} onClose={() => setOpen(false)}>
        {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
        <UiText size="medium" dangerouslySetInnerHTML={terms} />
      </UiDialog>
    </p>
  );
}

export function StoredCardRow({ user }: { user: UserFields }) {
  const KIV = useKiv();
  const { user_payment_info } = user;
  const card = getStoredPaymentCard(user);
  const terms = String(user_payment_info?.textPaymentTerm ?? "");
  const text = card ? t("Profile Payment Method Desc1", [LINK_PLACE]) : t("Profile Payment Method Desc2", [LINK_PLACE]);
  const brand = card?.type === "paypal" ? "paypal" : card?.card_type?.toLowerCase();
  return (
    <div>
      <LinkRow
        icon="CreditCardRegular"
        className={brand && `card-number-${brand}`}
        disabled={toWholeNumber(user.cannot_edit) === 1}
        onClick={() => openProfilePart(KIV, () => KIV.trigger("profile:payment_method"))}
        about={card && formatCard(card)}
        e2eid="profile-stored-card"
      >
        {card ? t("Kiv Profile Payment Card") : t("Profile Add User Payment")}
      </LinkRow>
      <CardNote text={text} terms={terms} />
    </div>
  );
}
