/*
 * Checks that a contact confirmed in another window counts in this one: `validateContact` accepts
 * it even after a refused code, and `showContactCode` moves on without asking.
 */
import { expect, test, vi } from "vitest";
import { awaitOutcome } from "../../../core/page/outcome.ts";
import type { RequestOptions } from "../../../core/requests/request-types.ts";
import { shellKiv } from "../../../shell/testing.ts";
import { validateContact } from "../requests.ts";
import { showContactCode } from "./view.ts";

const refusal = { result: "ERROR", msg: "This code is not right." } as const;

test.each([
  ["has confirmed the contact with it", 1_770_000_000, { result: "OK", return: { validated: 1_770_000_000 } }],
  ["knows nothing of it either", "", refusal],
])("a code is refused, and another window %s", async (_, validated, outcome) => {
  // Only the PUT is refused; other requests report `validated`. With 1770000000 the final outcome
  // is OK despite the refusal, and with an empty value the refusal itself comes back.
  const ajaxRest = async ({ ajax }: RequestOptions) =>
    ajax?.options?.method === "PUT" ? refusal : { result: "OK", return: { validated } };
  const { KIV } = shellKiv({ members: { ajaxRest, getLoggedUserDataField: () => "", getLoggedUserId: () => 7 } });
  expect(await validateContact(KIV, "7", "123456", awaitOutcome(KIV, { about: "" }))).toEqual(outcome);
});

test("nobody is asked for a code whose contact another window has confirmed", () => {
  const goToAnchorPage = vi.fn();
  const { KIV } = shellKiv({
    members: {
      goToAnchorPage,
      isAdminLoggedIn: () => false,
      isLoggedUserValidated: () => true,
      getFirstActivePage: () => ({ page: "search" }),
      getLastPage: () => "search",
    },
  });
  showContactCode(KIV);
  // The exact count also rules out a second navigation.
  expect(goToAnchorPage).toHaveBeenCalledExactlyOnceWith(null, "search");
});
