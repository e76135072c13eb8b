/** Where the app finds the payment providers' scripts. They are played from here. */
export const paymentScripts = (host: string) => {
  const address = (name: string) => ({ src: `http://${host}/providers/scripts/${name}` });
  return {
    braintree: address("braintree.js"),
    "braintree-paypal": address("paypal.js"),
    paymill: address("paymill.js"),
    adyen: address("adyen.js"),
    "adyen-styles": address("adyen.css"),
    ppplus: address("ppplus.js"),
    conekta: address("conekta.js"),
  };
};
