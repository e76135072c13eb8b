// Simulates a frame in which the patient chooses a payment method. A button of the surrounding page confirms it.
(() => {
  const home = new URL(document.currentScript.src).origin;
  class PaymentWall {
    constructor(options) {
      const continueButton = document.getElementById(options.enableContinue);
      const form = document.createElement("form");
      form.style.cssText = "display:grid;gap:1rem";
      form.innerHTML = `<h3>PayPal</h3><label>Card number<br><input name="number" inputmode="numeric"
      style="font:inherit;min-height:2.75rem;width:100%;box-sizing:border-box"></label>`;
      const input = form.querySelector("input");
      const update = () => {
        continueButton.disabled = input.value.replace(/\D/g, "").length < 12;
      };
      input.addEventListener("input", update);
      form.addEventListener("submit", (event) => event.preventDefault());
      document.getElementById(options.placeholder).replaceChildren(form);
      update();
      const { payerFirstName, payerLastName, payerEmail, payerPhone } = options;
      const payer = JSON.stringify({ payerFirstName, payerLastName, payerEmail, payerPhone });
      // biome-ignore lint/suspicious/noDocumentCookie: the script never deletes this cookie, so the page has to.
      document.cookie = `paypalplus_session=${encodeURIComponent(payer)}`;
      this.doContinue = async () => {
        try {
          const response = await fetch(`${home}/providers/cards`, {
            method: "POST",
            body: JSON.stringify({ number: input.value }),
          });
          const answer = await response.json();
          if (answer.error) options.onError?.(answer.error);
          else {
            // Reports the payment twice, and only the second time with the payer.
            options.onContinue?.("", undefined);
            options.onContinue?.("", answer.token);
          }
        } catch (error) {
          options.onError?.(error);
        }
      };
      setTimeout(() => options.onLoad?.());
    }
  }
  window.PAYPAL = { apps: { PPP: PaymentWall } };
})();
