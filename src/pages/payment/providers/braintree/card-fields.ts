import type { Kiv } from "../../../../core/kiv.ts";
import { t } from "../../../../translations/translator.ts";
import { type FieldsState, type HostedFields, loadBraintreePart, type ThreeDSecure } from "./sdk.ts";

export interface TokenizedCard {
  nonce: string;
  card_type: string;
  last_four: string;
}

interface CardFieldsOptions {
  /** The element that contains the card fields. */
  root: HTMLElement;
  token: string;
  requiresBankCheck: boolean;
  /** Placeholder of the card number, if a card is stored. */
  placeholder: string | undefined;
  /** Called when the fields have become valid or invalid. */
  onChange: () => void;
}

const EMPTY_NUMBER_PLACEHOLDER = "**** **** **** ****";

/**
 * Returns the styles for the card fields. Their frames cannot read the font size that the user has set in the browser.
 */
const getFieldStyles = () => ({
  input: {
    "font-size": getComputedStyle(document.documentElement).fontSize || "16px",
    "font-family": "helvetica, tahoma, calibri, sans-serif",
    color: "#3a3a3a",
  },
  ":focus": { color: "black" },
});

/** The fields for the card data. They are frames of the provider, so the app never sees the card data. */
export class CardFields {
  areValid = false;
  private isTornDown = false;

  private constructor(
    private readonly KIV: Kiv,
    /** Used by the provider's other components, such as PayPal. */
    readonly client: object,
    private readonly hostedFields: HostedFields,
    private readonly threeDSecure: ThreeDSecure | undefined,
    { root, onChange }: CardFieldsOptions,
  ) {
    for (const eventName of ["validityChange", "focus", "blur"] as const)
      hostedFields.on(eventName, (event) => {
        this.updateFieldState(root, event);
        const areValid = Object.values(hostedFields.getState().fields).every((field) => field.isValid);
        // Ignores a change of the focus, because a late event would enable the button again after the patient has
        // pressed it.
        if (areValid === this.areValid) return;
        this.areValid = areValid;
        onChange();
      });
  }

  static async create(KIV: Kiv, options: CardFieldsOptions): Promise<CardFields> {
    const [clientFactory, fields, threeDSecureFactory] = await Promise.all([
      loadBraintreePart(KIV, "client"),
      loadBraintreePart(KIV, "hostedFields"),
      options.requiresBankCheck ? loadBraintreePart(KIV, "threeDSecure") : undefined,
    ]);
    const client = await clientFactory.create({ authorization: options.token });
    // Removes the frames of a failed attempt, because the provider's script refuses elements that contain such frames.
    for (const container of options.root.querySelectorAll(".qv-payment__hosted")) container.replaceChildren();
    const [hostedFields, threeDSecure] = await Promise.all([
      fields.create({
        client,
        styles: getFieldStyles(),
        fields: {
          number: { selector: "#card-number", placeholder: options.placeholder ?? EMPTY_NUMBER_PLACEHOLDER },
          cvv: { selector: "#card-cvc", placeholder: t("Pay Card Cvc Example") },
          expirationDate: { selector: "#card-expiry", placeholder: t("Pay Card Expire Example") },
        },
      }),
      threeDSecureFactory?.create({ client, version: 2 }),
    ]);
    return new CardFields(KIV, client, hostedFields, threeDSecure, options);
  }

  /** Returns a token of the entered card, or the translation key of an error message. */
  async tokenizeCard(amount: string): Promise<TokenizedCard | string> {
    try {
      const { nonce, details } = await this.hostedFields.tokenize();
      const card = { card_type: details?.cardType?.toLowerCase() ?? "", last_four: details?.lastFour ?? "" };
      if (!this.threeDSecure) return nonce ? { nonce, ...card } : "There were errors";
      const verifiedNonce = await this.verify(this.threeDSecure, { amount, nonce, bin: details?.bin ?? "" });
      return verifiedNonce ? { nonce: verifiedNonce, ...card } : "Use Another Method";
    } catch (error) {
      this.KIV.log(`card: ${error}`);
      return "Kiv Card Not Read";
    }
  }

  clear(): void {
    for (const field of ["number", "cvv", "expirationDate"] as const) this.hostedFields.clear(field);
    this.hostedFields.setAttribute({ field: "number", attribute: "placeholder", value: EMPTY_NUMBER_PLACEHOLDER });
  }

  teardown(): void {
    this.isTornDown = true;
    // Ignores errors, because the frame may already have been removed.
    for (const part of [this.hostedFields, this.threeDSecure]) part?.teardown().catch(() => {});
    // Removes the bank's question, because the provider's script would leave it on the next page.
    document.querySelector("#Cardinal-ElementContainer")?.remove();
  }

  private async verify(threeDSecure: ThreeDSecure, card: { amount: string; nonce: string; bin: string }) {
    try {
      const result = await threeDSecure.verifyCard({
        ...card,
        onLookupComplete: ({ requiresUserAuthentication }, next) => {
          // Does not open the bank's question if the patient has left the page meanwhile.
          if (this.isTornDown) return;
          // Refuses the card if the script for the bank's question is blocked. Otherwise the patient would wait forever.
          if (requiresUserAuthentication && !window.Cardinal) threeDSecure.cancelVerifyCard().catch(() => {});
          else next();
        },
      });
      return result.liabilityShifted ? result.nonce : undefined;
    } catch (error) {
      this.KIV.log(`card verification: ${error}`);
      return undefined;
    }
  }

  private updateFieldState(
    root: HTMLElement,
    { emittedBy, fields }: FieldsState & { emittedBy: keyof FieldsState["fields"] },
  ) {
    const { isValid, isEmpty, isFocused, isPotentiallyValid, container } = fields[emittedBy];
    // Reports an incomplete value only after the patient has left the field.
    const isWrong = !isValid && !isEmpty && !(isFocused && isPotentiallyValid);
    const fieldElement = container.closest('[kivselector="validator_braintree"]');
    fieldElement?.classList.toggle("has-success", isValid);
    fieldElement?.classList.toggle("has-error", isWrong);
    const hintElement = emittedBy === "number" ? root.querySelector("#card-number + .helper-text") : null;
    if (hintElement) hintElement.textContent = isWrong ? t("Looks like this card number has an error.") : "";
  }
}
