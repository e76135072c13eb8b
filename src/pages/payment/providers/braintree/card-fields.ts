import type { Kiv } from "../../../../core/kiv.ts";
import { t } from "../../../../phrases/translator.ts";
import { cardService, type FieldsState, type HostedFields, type ThreeDSecure } from "./sdk.ts";

export interface EnteredCard {
  nonce: string;
  card_type: string;
  last_four: string;
}

interface Place {
  /** Holds the places of the fields. */
  root: HTMLElement;
  token: string;
  isVerified: boolean;
  /** Of the number's field, when a card is stored. */
  placeholder: string | undefined;
  onChange: () => void;
}

const EMPTY_NUMBER = "**** **** **** ****";

/** The frames do not know how large this browser's person wants to read. */
const styles = () => ({
  input: {
    "font-size": getComputedStyle(document.documentElement).fontSize || "16px",
    "font-family": "helvetica, tahoma, calibri, sans-serif",
    color: "#3a3a3a",
  },
  ":focus": { color: "black" },
});

/** The fields in which a card is typed. They stand in frames of the provider, so that the app never sees the card. */
export class CardFields {
  areValid = false;

  private constructor(
    private readonly KIV: Kiv,
    /** For the other parts of the service. */
    readonly client: object,
    private readonly hosted: HostedFields,
    private readonly verification: ThreeDSecure | undefined,
    { root, onChange }: Place,
  ) {
    hosted.on("validityChange", (event) => {
      this.mark(root, event);
      this.areValid = Object.values(hosted.getState().fields).every((field) => field.isValid);
      onChange();
    });
  }

  static async create(KIV: Kiv, place: Place): Promise<CardFields> {
    const service = await cardService(KIV);
    const client = await service.client.create({ authorization: place.token });
    const [hosted, verification] = await Promise.all([
      service.hostedFields.create({
        client,
        styles: styles(),
        fields: {
          number: { selector: "#card-number", placeholder: place.placeholder ?? EMPTY_NUMBER },
          cvv: { selector: "#card-cvc", placeholder: t("Pay Card Cvc Example") },
          expirationDate: { selector: "#card-expiry", placeholder: t("Pay Card Expire Example") },
        },
      }),
      place.isVerified ? service.threeDSecure.create({ client, version: 2 }) : undefined,
    ]);
    return new CardFields(KIV, client, hosted, verification, place);
  }

  /** The card as something that can be charged, or the text that says why there is none. */
  async read(amount: string): Promise<EnteredCard | string> {
    try {
      const { nonce, details } = await this.hosted.tokenize();
      const card = { card_type: details?.cardType?.toLowerCase() ?? "", last_four: details?.lastFour ?? "" };
      if (!this.verification) return nonce ? { nonce, ...card } : "There were errors";
      const verified = await this.verify(this.verification, { amount, nonce, bin: details?.bin ?? "" });
      return verified ? { nonce: verified, ...card } : "Use Another Method";
    } catch (error) {
      this.KIV.log(`card: ${error}`);
      return "Kiv Card Not Read";
    }
  }

  clear(): void {
    for (const field of ["number", "cvv", "expirationDate"] as const) this.hosted.clear(field);
    this.hosted.setAttribute({ field: "number", attribute: "placeholder", value: EMPTY_NUMBER });
  }

  teardown(): void {
    // A frame that is gone already has nothing left to clear away.
    for (const part of [this.hosted, this.verification]) part?.teardown().catch(() => {});
  }

  private async verify(verification: ThreeDSecure, card: { amount: string; nonce: string; bin: string }) {
    try {
      const result = await verification.verifyCard({ ...card, onLookupComplete: (_data, next) => next() });
      return result.liabilityShifted ? result.nonce : undefined;
    } catch (error) {
      this.KIV.log(`card verification: ${error}`);
      return undefined;
    }
  }

  private mark(root: HTMLElement, { emittedBy, fields }: FieldsState & { emittedBy: keyof FieldsState["fields"] }) {
    const { isValid, isPotentiallyValid, container } = fields[emittedBy];
    const frame = container.closest('[kivselector="validator_braintree"]');
    frame?.classList.toggle("has-success", isValid);
    frame?.classList.toggle("has-error", !isValid && !isPotentiallyValid);
    const hint = emittedBy === "number" ? root.querySelector("#card-number + .helper-text") : null;
    if (hint) hint.textContent = isPotentiallyValid ? "" : t("Looks like this card number has an error.");
  }
}
