// Simulates the button with which the patient chooses a PayPal account.
window.paypal = {
  Button: {
    render: async ({ env, payment, onAuthorize, onCancel, onError }, selector) => {
      const button = document.createElement("button");
      button.type = "button";
      button.textContent = "PayPal";
      button.dataset.environment = env;
      button.style.cssText =
        "font:700 1rem system-ui;min-height:2.75rem;width:100%;border:0;border-radius:.25rem;background:#003087;color:#fff";
      button.addEventListener("click", async () => {
        try {
          // Creates the payment before asking for the account, so onCancel also receives its ID.
          // If payment fails, onError is called and no prompt appears.
          const paymentID = await payment();
          const email = window.prompt("PayPal account", "petra@paypal.example");
          // A cancelled prompt returns null and an empty one an empty string, and both count as
          // cancelling. onAuthorize is awaited so that its failure reaches onError.
          if (email) await onAuthorize({ paymentID, email }, {});
          else onCancel({ paymentID }, {});
        } catch (error) {
          onError(error);
        }
      });
      document.querySelector(selector).replaceChildren(button);
    },
  },
};
