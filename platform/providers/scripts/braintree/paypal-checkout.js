// Simulates the exchange of a chosen PayPal account for a token.
window.braintree = {
  ...window.braintree,
  paypalCheckout: {
    create: async ({ client }) => ({
      createPayment: async ({ flow }) => `${flow}-demo`,
      tokenizePayment: async ({ email }) => ({
        nonce: (await client.request("accounts", { email })).token,
        details: { email },
      }),
    }),
  },
};
