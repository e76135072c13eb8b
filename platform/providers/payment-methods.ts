/*
 * Describes the payment methods and creates the fields with which the app starts a payment. Each
 * entry of the methods table holds fixed provider data and, where needed, a function that derives
 * fields from the order, the payable and the payer. createPaymentFields selects the entry by the
 * payable's method and merges its result with the fields that all methods share. Prefixes such as
 * "mac-", "SHA-", "ws-" and "PAY-" are checked or removed again by the payment forms and
 * endpoints, so both sides have to change together.
 */
import { people } from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Fields, toText } from "../kernel/fields.ts";
import type { Payable } from "./payables.ts";
import type { PaymentOrder } from "./payment-orders.ts";

interface PaymentDetails {
  clinic: Clinic;
  order: PaymentOrder;
  payable: Payable;
  /**
   * The record of the person who pays, or an empty object if that person is not found.
   */
  payer: Fields;
  /**
   * Expects a path without a leading slash, because it adds the slash after the host itself.
   */
  getUrl: (path: string) => string;
}

interface PaymentMethod {
  /** The method's name in responses, if it differs from the name here. */
  apiName?: string;
  /**
   * Methods without this value get a data_1 of "demo" from createPaymentFields.
   */
  payment_data?: Fields;
  /** Creates the additional fields that the provider's script or page needs. */
  fields?: (details: PaymentDetails) => Fields;
}

/**
 * Packs the order id and the use of the card into Base64 text, which parseRedsysParameters unpacks
 * on the payment page. The signature depends on the order id alone, so it is the same for all
 * three uses of the card.
 */
const createRedsysFields = (order: PaymentOrder, card: string) => {
  const parameters = Buffer.from(JSON.stringify({ order: order.id, card })).toString("base64");
  return { Ds_SignatureVersion: "DEMO_V1", Ds_MerchantParameters: parameters, Ds_Signature: `signed-${order.id}` };
};

/**
 * Converts a price such as "28.50" to "2850". The rounding is necessary because 19.99 * 100 gives
 * 1998.9999999999998 in floating point. The payment forms use the same function to compare
 * amounts, so both sides get the same text.
 */
export const toCents = (amount: string) => String(Math.round(Number(amount) * 100));

/**
 * The redirect leads to the conekta payment page, which takes a GET with the order id as its only
 * field.
 */
const createConektaFields = ({ order, getUrl }: PaymentDetails) => ({
  conekta_data: {
    public_key: "key_demo",
    order_id: order.id,
    redirect_url: getUrl(`providers/conekta?order=${order.id}`),
  },
});

/**
 * The key is the method's internal name. It also serves as the name of the payment page in the
 * URL, so a renamed key has to change in formsByPaymentPage and methodsWithForm too.
 */
const methods: Record<string, PaymentMethod> = {
  braintree: {
    payment_data: { data_1: "demo", data_5: "paypal", data_6: "test" },
    fields: () => ({ braintree_client_token: "client-demo" }),
  },
  "braintree-3d": {
    payment_data: { data_1: "demo", data_5: "paypal", data_6: "test" },
    fields: () => ({ braintree_client_token: "client-demo" }),
  },
  paymill: { payment_data: { data_1: "paymill-public-demo" } },
  paypal: { payment_data: { data_1: "tretigli", data_3: "standard" } },
  "paypal-pro": { apiName: "paypal", payment_data: { data_1: "tretigli", data_3: "pro" } },
  cartasi: {
    payment_data: { data_1: "ALIAS_DEMO" },
    // The page finds the order by codTrans, then compares mac and importo with values that it
    // derives again. A price of "28.50" has to arrive as "2850".
    fields: ({ order, payable }) => ({
      cartasi_data: {
        divisa: "EUR",
        importo: toCents(payable.amount),
        codTrans: order.id,
        tcontab: "I",
        languageId: "ENG",
        mac: `mac-${order.id}`,
        Note1: "",
        Note2: "",
        Note3: "",
        xpayTimeout: "10",
      },
    }),
  },
  redsys: {
    payment_data: { data_1: "demo" },
    // The app picks one of the three forms. The words "new", "once" and "stored" are the values of
    // CardUse, by which the payment page decides whether to store the card, ask for a number or
    // show the stored card.
    fields: ({ order }) => ({
      redsys_data: {
        with_new_payment_method: createRedsysFields(order, "new"),
        without_saving_payment_method: createRedsysFields(order, "once"),
        with_saved_payment_method: createRedsysFields(order, "stored"),
      },
    }),
  },
  ingenico: {
    payment_data: { data_1: "demo" },
    // These names are exactly the fields that the ingenico page requires. A name that is added or
    // removed only here makes that page reject the form. A declined payment and an exception share
    // the order's error URL.
    fields: ({ order, payable, payer }) => ({
      AMOUNT: toCents(payable.amount),
      CN: `${toText(payer.fname)} ${toText(payer.lname)}`,
      COMPLUS: "",
      CURRENCY: "EUR",
      EMAIL: toText(payer.email),
      LANGUAGE: "en_US",
      OPERATION: "SAL",
      ORDERID: order.id,
      OWNERADDRESS: toText(payer.address),
      OWNERCTY: toText(payer.country),
      OWNERTELNO: toText(payer.phone),
      OWNERTOWN: toText(payer.city),
      OWNERZIP: toText(payer.cp),
      PARAMPLUS: "",
      PSPID: "tretigli",
      SHASIGN: `SHA-${order.id}`,
      ACCEPTURL: order.success,
      CANCELURL: order.cancel,
      DECLINEURL: order.error,
      EXCEPTIONURL: order.error,
    }),
  },
  transbank: {
    payment_data: { data_1: "demo" },
    // This token is the only field of the transbank form, so the page has to get the order id out
    // of it by removing "ws-".
    fields: ({ order }) => ({ token_ws: `ws-${order.id}` }),
  },
  adyen: {
    payment_data: { data_1: "demo" },
    // The amount is a number in cents, so "28.50" becomes 2850. Of the two payment methods,
    // "scheme" is charged with a card token, while "demo_wallet" makes payWithAdyen answer with a
    // redirect.
    fields: ({ order, payable }) => ({
      adyen: {
        locale: "en",
        environment: "test",
        originKey: `demo-${order.id}`,
        amount: { value: Number(toCents(payable.amount)), currency: "EUR" },
        paymentMethodsResponse: { paymentMethods: [{ type: "scheme" }, { type: "demo_wallet" }] },
      },
    }),
  },
  ppplus: {
    payment_data: { data_1: "demo" },
    // payWithPaypalPlus receives this paymentid again and removes the prefix to find the order.
    fields: ({ order, payer, getUrl }) => ({
      ppplus_data: {
        paymentid: `PAY-${order.id}`,
        approval_url: getUrl(`providers/ppplus?order=${order.id}`),
        payer_email: toText(payer.email),
        payer_first_name: toText(payer.fname),
        payer_last_name: toText(payer.lname),
        payer_phone: toText(payer.phone),
        payer_tax_id_type: "",
        payer_tax_id: "",
        country: "IT",
        collect_billing_address: false,
        disallow_remembered_cards: true,
        hide_mx_debit_cards: true,
        language: "en_US",
        merchant_installment_selection: 1,
        merchant_installment_selection_optional: true,
        mode: "sandbox",
      },
    }),
  },
  getnet: {
    payment_data: { data_1: "demo" },
    // The provider pages serve the getnet script under the name loader.js. The amount stays a
    // decimal text here, unlike the cents of other methods, and the items are JSON text with the
    // whole price as a single item.
    fields: ({ order, payable, payer, getUrl }) => ({
      getnet_data: {
        src: getUrl("loader.js"),
        sellerid: "demo",
        token: `Bearer demo-${order.id}`,
        amount: payable.amount,
        customerid: toText(payer.id),
        orderid: order.id,
        payment_methods_disabled: "",
        customer_first_name: toText(payer.fname),
        customer_last_name: toText(payer.lname),
        customer_document_type: "CPF",
        customer_document_number: toText(payer.idnumber),
        customer_email: toText(payer.email),
        customer_phone_number: toText(payer.phone),
        customer_address_street: toText(payer.address),
        customer_address_street_number: toText(payer.street_number),
        customer_address_neighborhood: "",
        customer_address_city: toText(payer.city),
        customer_address_state: toText(payer.province),
        customer_address_zipcode: toText(payer.cp),
        customer_country: toText(payer.country),
        disable_shipping_address: "true",
        items: JSON.stringify([{ name: payable.title, value: payable.amount, quantity: 1 }]),
        url_callback: getUrl("providers/notify"),
        shipping_address: "",
        installments: "1",
        pre_authorization_credit: "",
        delayed: "",
      },
    }),
  },
  conekta: { fields: createConektaFields },
  conektaHosted: { fields: createConektaFields },
  conektaEmbedded: { fields: createConektaFields },
};

/**
 * Returns a name without an apiName, or one that is not in the table, unchanged. Only "paypal-pro"
 * differs and becomes "paypal".
 */
export const getPaymentMethodApiName = (name: string): string => methods[name]?.apiName ?? name;

/** Methods whose payment page receives a form. The other methods use a link or a script. */
const methodsWithForm = new Set(["paypal", "paypal-pro", "cartasi", "redsys", "ingenico", "transbank"]);

/**
 * Creates the payment fields of an appointment, document or payment request. The app needs them to start the payment.
 */
export const createPaymentFields = (clinic: Clinic, payable: Payable, order: PaymentOrder): Fields => {
  // A method that is missing from the table still gets the shared fields with default data.
  const method = methods[payable.method] ?? {};
  const payer: Fields = people(clinic).get(order.payerId) ?? {};
  const getUrl = (path: string) => `http://${clinic.host}/${path}`;
  // The endpoint uses the internal name while payment_method uses the response name. "paypal" and
  // "paypal-pro" therefore look the same to the app but lead to different pages. The method's own
  // fields come last and would replace a shared field of the same name.
  return {
    payment_method: getPaymentMethodApiName(payable.method),
    payment_data: method.payment_data ?? { data_1: "demo" },
    payment_endpoint: methodsWithForm.has(payable.method) ? getUrl(`providers/${payable.method}`) : "",
    payment_currency_code: "EUR",
    payment_notify_url: getUrl("providers/notify"),
    payment_success_return_url: order.success,
    payment_cancel_return_url: order.cancel,
    payment_error_return_url: order.error,
    payment_status: payable.status,
    payment_legacy_message: "",
    enablePaymentTerm: Number(clinic.settings.enablePaymentTerm ?? 0),
    textPaymentTerm: "",
    user_payment: payer.user_payment ?? "",
    ...method.fields?.({ clinic, order, payable, payer, getUrl }),
  };
};

/** Fields in every patient's record that the app needs to store a card. */
export const cardStorageFields = {
  payment_method: "braintree-3d",
  payment_data: methods["braintree-3d"]?.payment_data,
  payment_currency_code: "EUR",
  braintree_client_token: "client-demo",
  payment_required: 1,
  textPaymentTerm: "",
};
