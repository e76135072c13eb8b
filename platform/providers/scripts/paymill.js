// Simulates the card service, which checks a card in the page and returns a token.
(() => {
  const home = new URL(document.currentScript.src).origin;
  window.paymill = {
    validateCardNumber: (number) => /^\d{12,19}$/.test(String(number).replace(/[ -]/g, "")),
    validateHolder: (name) => /\S/.test(name),
    validateExpiry: (month, year) => {
      const [m, y] = [Number(month), Number(year)];
      // Months of a Date count from 0, so the numbers 1 to 12 give the first day of the following
      // month. A card for 12/2030 is compared with 1 January 2031 and stays valid through
      // December.
      return m >= 1 && m <= 12 && y >= 2000 && new Date(y, m, 1) > new Date();
    },
    validateCvc: (cvc) => /^\d{3,4}$/.test(cvc),
    createToken: async ({ number, cardholder, exp_month, exp_year, amount_int }, callback) => {
      if (!window.PAYMILL_PUBLIC_KEY) return callback({ apierror: "invalid_public_key" });
      // Written as a negation so that a missing amount or NaN is refused too.
      if (!(amount_int > 0)) return callback({ apierror: "field_invalid_amount_int" });
      try {
        const response = await fetch(`${home}/providers/cards`, {
          method: "POST",
          body: JSON.stringify({ number, holder: cardholder, expiry: `${exp_month}/${exp_year}` }),
        });
        const answer = await response.json();
        // Whatever error the service names, the page gets the code for a wrong card number.
        if (answer.error) callback({ apierror: "field_invalid_card_number" });
        else callback(null, { token: answer.token, brand: answer.card_type, last4Digits: answer.last_four });
      } catch {
        // Reached if the request fails or the answer is not JSON.
        callback({ apierror: "internal_server_error" });
      }
    },
  };
})();
