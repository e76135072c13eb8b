// Simulates a payment form that the provider's script renders: cards, a wallet on another page, and the bank's confirmation.
(() => {
  // The browser sets document.currentScript only while the script first runs. Read later, in a
  // callback, it would be null, so the origin is kept here.
  const home = new URL(document.currentScript.src).origin;
  const send = async (path, data) =>
    (await fetch(`${home}/providers/${path}`, { method: "POST", body: JSON.stringify(data) })).json();

  const field = (label, name, mode = "numeric") =>
    `<label>${label}<input name="${name}" inputmode="${mode}" required></label>`;

  // Holds one place in the page and swaps forms in it: card form, then the bank's form if the page
  // hands over such an action. Results go to the page through the callbacks in options, with this
  // object as second argument, so that the page can steer the next step.
  class DropIn {
    constructor(configuration, options) {
      this.configuration = configuration;
      this.options = options;
    }

    draw(markup, submit) {
      const form = document.createElement("form");
      form.className = "demo-drop-in";
      form.innerHTML = markup;
      form.addEventListener("submit", (event) => {
        event.preventDefault();
        // Passing the submitter adds the name and value of the pressed button to the form data.
        // That is how submit learns whether way is "card" or "wallet".
        submit(Object.fromEntries(new FormData(form, event.submitter)));
      });
      this.place.replaceChildren(form);
    }

    /**
     * Must run before any other method that draws, since it sets the place they use.
     */
    mount(selector) {
      this.place = document.querySelector(selector);
      this.drawCardForm();
      return this;
    }

    // After the bank's question, the place stays empty until the page asks for the card form.
    setStatus(status) {
      // The form is drawn only into an empty place, so a form that is still shown keeps its typed
      // values and its error message.
      if (status === "ready" && !this.place.hasChildNodes()) this.drawCardForm();
      return this;
    }

    drawCardForm() {
      const { card } = this.options.paymentMethodsConfiguration;
      // The amount comes in hundredths: a value of 1250 in EUR is shown as €12.50.
      const { value, currency } = this.configuration.amount;
      const amount = (value / 100).toLocaleString("en", { style: "currency", currency });
      this.draw(
        `<h3>${card.name}</h3><p role="alert" hidden></p>${field("Card number", "number")}${field("Expiry date", "expiry")}
         ${field("Security code", "cvc")}${card.hasHolderName ? field("Name on the card", "holder", "text") : ""}
         <button name="way" value="card">Pay ${amount}</button>
         <button name="way" value="wallet" formnovalidate>Pay with the demo wallet</button>`,
        (entries) => this.submit(entries),
      );
    }

    async submit({ way, number, expiry, holder }) {
      // The origin key carries the reference after its prefix: "demo-abc" gives "abc".
      const reference = this.configuration.originKey.replace("demo-", "");
      if (way === "wallet") {
        return this.options.onSubmit(
          { data: { paymentMethod: { type: "demo_wallet" }, reference }, isValid: true },
          this,
        );
      }
      const card = await send("cards", { number, expiry, holder });
      const told = this.place.querySelector("[role=alert]");
      // The alert is updated after each answer, so a message from an earlier attempt disappears
      // once a card is accepted. With an error, onSubmit is not called and the form stays for
      // another try.
      told.hidden = !card.error;
      told.textContent = card.error ? "This card number is not complete." : "";
      if (!card.error) {
        const paymentMethod = { type: "scheme", token: card.token };
        this.options.onSubmit({ data: { paymentMethod, reference }, isValid: true }, this);
      }
    }

    /**
     * A redirect leaves the page altogether. Any other action is treated as the bank's question,
     * and its token is sent back along with the code.
     */
    handleAction(action) {
      if (action.type === "redirect") {
        window.location.assign(action.url);
        return;
      }
      this.draw(
        `<h3>Your bank</h3>${field("Code that we have sent you", "code")}<button>Confirm</button>`,
        async ({ code }) => {
          const { token = "" } = await send("confirmations", { token: action.token, code });
          // The place is emptied before the callback runs, so that the page can call
          // setStatus("ready") from there and get a new card form.
          this.place.replaceChildren();
          this.options.onAdditionalDetails({ data: { details: { token } } }, this);
        },
      );
    }
  }

  window.AdyenCheckout = class {
    constructor(configuration) {
      this.configuration = configuration;
    }

    create(name, options) {
      if (name !== "dropin") throw new Error(`There is no component "${name}".`);
      return new DropIn(this.configuration, options);
    }
  };
})();
