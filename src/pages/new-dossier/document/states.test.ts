/*
 * Checks how the fields of a document lead to its state, and whether it can be opened and read. A
 * second table checks how payment details are parsed, including empty and malformed text.
 */
import { expect, it } from "vitest";
import type { DossierDocumentFields } from "../../../health-record/document.ts";
import { readTransaction } from "./payable-body.tsx";
import { canBeOpened, canBeRead, getDocumentState } from "./states.ts";

const toPay = { payment_required: 1, price: "9.50", is_downloadable: 0 } as const;

// Each row holds a name, the fields, the expected state, and whether the document opens and reads.
// Flags come as numbers and as strings, because both must give the same result. The state alone
// does not decide access: "not released" has the state "DOCUMENT_DOWNLOADABLE" but cannot be
// opened, and "expired" stays closed although its payment is due.
it.each<[string, Partial<DossierDocumentFields>, string, boolean, boolean]>([
  ["ready", { is_downloadable: 1 }, "DOCUMENT_DOWNLOADABLE", true, true],
  ["made on request", { ondemand: "1", is_downloadable: "0" }, "DOCUMENT_ONDEMAND", true, false],
  ["made, and there", { ondemand: 1, is_downloadable: 1 }, "DOCUMENT_DOWNLOADABLE", true, true],
  ["to be paid", toPay, "DOCUMENT_TO_PAY", true, false],
  ["to be paid before it is made", { ...toPay, ondemand: 1 }, "DOCUMENT_TO_PAY", true, false],
  ["paid, not confirmed", { ...toPay, payment_status: "1" }, "DOCUMENT_PAYMENT_SUBMITTED", true, false],
  ["paid, and given back", { ...toPay, payment_status: 3 }, "DOCUMENT_TO_PAY", true, false],
  [
    "given back, and left to the patient",
    { ...toPay, is_downloadable: 1, payment_status: 3 },
    "DOCUMENT_DOWNLOADABLE",
    true,
    true,
  ],
  ["paid", { ...toPay, is_downloadable: 1, payment_status: "2" }, "DOCUMENT_PAYED", true, true],
  ["authorised", { ...toPay, is_downloadable: 1, payment_status: 5 }, "DOCUMENT_PAYED", true, true],
  ["free of charge", { payment_required: 1, price: "0", is_downloadable: 1 }, "DOCUMENT_DOWNLOADABLE", true, true],
  ["not released", { is_downloadable: 0, ondemand: 0 }, "DOCUMENT_DOWNLOADABLE", false, false],
  ["expired", { ...toPay, expired: 1 }, "DOCUMENT_TO_PAY", false, false],
])("tells what can be done with a document: %s", (_, fields, state, opens, reads) => {
  // The fields are spread over a fixed id, so a row lists just what matters for its case.
  const document = { downloadid: "1", ...fields };
  expect([getDocumentState(document), canBeOpened(document), canBeRead(document)]).toEqual([state, opens, reads]);
});

it.each([
  ['{"PAY-1":{"timestamp":1780000000}}', { id: "PAY-1", timestamp: 1780000000 }],
  ["{}", undefined],
  ["", undefined],
  ["no record", undefined],
])("reads the transaction in %s", (info, transaction) => {
  expect(readTransaction(info)).toEqual(transaction);
});
