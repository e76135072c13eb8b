/*
 * Checks the rules that decide what a patient can do with a document, and the reading of payment
 * details. The first table runs the same fields through three functions, because state, opening
 * and reading can differ for one document. The second covers `parseTransaction`, including input
 * that is not JSON.
 */
import { expect, it } from "vitest";
import type { DossierDocumentFields } from "../../../health-record/document.ts";
import { canOpenDocumentPage, canReadDocument, getDocumentPageState } from "./document-state.ts";
import { parseTransaction } from "./payable-body.tsx";

/**
 * The base for the payment rows. Keys that follow the spread override it, so a row can set
 * `is_downloadable` back to 1.
 */
const unpaidFields = { payment_required: 1, price: "9.50", is_downloadable: 0 } as const;

// Flags appear both as numbers and as strings, since both forms must give the same state. Price
// "0" makes a document free even if `payment_required` is 1.
it.each<[string, Partial<DossierDocumentFields>, string, boolean, boolean]>([
  ["downloadable", { is_downloadable: 1 }, "DOCUMENT_DOWNLOADABLE", true, true],
  ["created on demand", { ondemand: "1", is_downloadable: "0" }, "DOCUMENT_ONDEMAND", true, false],
  ["created on demand and downloadable", { ondemand: 1, is_downloadable: 1 }, "DOCUMENT_DOWNLOADABLE", true, true],
  ["unpaid", unpaidFields, "DOCUMENT_TO_PAY", true, false],
  ["unpaid and created on demand", { ...unpaidFields, ondemand: 1 }, "DOCUMENT_TO_PAY", true, false],
  ["paid without a confirmation", { ...unpaidFields, payment_status: "1" }, "DOCUMENT_PAYMENT_SUBMITTED", true, false],
  ["refunded", { ...unpaidFields, payment_status: 3 }, "DOCUMENT_TO_PAY", true, false],
  [
    "refunded and still downloadable",
    { ...unpaidFields, is_downloadable: 1, payment_status: 3 },
    "DOCUMENT_DOWNLOADABLE",
    true,
    true,
  ],
  ["paid", { ...unpaidFields, is_downloadable: 1, payment_status: "2" }, "DOCUMENT_PAYED", true, true],
  ["authorised", { ...unpaidFields, is_downloadable: 1, payment_status: 5 }, "DOCUMENT_PAYED", true, true],
  ["free of charge", { payment_required: 1, price: "0", is_downloadable: 1 }, "DOCUMENT_DOWNLOADABLE", true, true],
  ["not released", { is_downloadable: 0, ondemand: 0 }, "DOCUMENT_DOWNLOADABLE", false, false],
  ["expired", { ...unpaidFields, expired: 1 }, "DOCUMENT_TO_PAY", false, false],
])(
  "a document that is %s has the state $2 (can be opened: $3, can be read: $4)",
  (_, fields, state, canOpen, canRead) => {
    // The rows hold partial fields, and `downloadid` completes them to a document.
    const document = { downloadid: "1", ...fields };
    // Comparing one array shows all three results in a single failure.
    expect([getDocumentPageState(document), canOpenDocumentPage(document), canReadDocument(document)]).toEqual([
      state,
      canOpen,
      canRead,
    ]);
  },
);

// The transaction id is the key of the outer object, here "PAY-1", and the timestamp comes from
// the object under it.
it.each([
  [
    "finds the transaction in the payment details",
    '{"PAY-1":{"timestamp":1780000000}}',
    { id: "PAY-1", timestamp: 1780000000 },
  ],
  ["finds no transaction in empty payment details", "{}", undefined],
  ["finds no transaction if there are no payment details", "", undefined],
  ["finds no transaction in payment details that cannot be read", "no record", undefined],
])("%s", (_, info, transaction) => {
  // Unreadable details must give undefined; an exception from the parser would fail the last row.
  expect(parseTransaction(info)).toEqual(transaction);
});
