/*
 * Covers a contact that was confirmed in another window while this one still waits for a code. The
 * first test runs a rejected code through `verifyContactByCode` with a faked platform; the second
 * opens the page for a user who is already validated.
 */
import { expect, test, vi } from "vitest";
import { createRequestContext } from "../../../core/page/request-context.ts";
import type { RequestOptions } from "../../../core/requests/request-types.ts";
import { fakeKivWithPageHelpers } from "../../../shell/testing.ts";
import { verifyContactByCode } from "../requests.ts";
import { showVerificationPage } from "./verification-page.ts";

const errorResponse = { result: "ERROR", msg: "This code is not right." } as const;

test.each([
  [
    "counts as accepted if another window has confirmed the contact",
    1_770_000_000,
    { result: "OK", return: { validated: 1_770_000_000 } },
  ],
  ["leads to an error if the contact is not confirmed", "", errorResponse],
])("a code that the platform rejects %s", async (_, validated, expectedResponse) => {
  // The PUT always fails, and other requests return `validated`. With 1_770_000_000 the rejected
  // code therefore ends as OK with that value; with "" the error of the PUT comes back.
  const ajaxRest = async ({ ajax }: RequestOptions) =>
    ajax?.options?.method === "PUT" ? errorResponse : { result: "OK", return: { validated } };
  const { KIV } = fakeKivWithPageHelpers({
    members: { ajaxRest, getLoggedUserDataField: () => "", getLoggedUserId: () => 7 },
  });
  expect(await verifyContactByCode(KIV, "7", "123456", createRequestContext(KIV, { subjectName: "" }))).toEqual(
    expectedResponse,
  );
});

test("skips the verification if another window has already confirmed the contact", () => {
  const goToAnchorPage = vi.fn();
  const { KIV } = fakeKivWithPageHelpers({
    members: {
      goToAnchorPage,
      // The page is skipped only if no admin is logged in and the user is validated, so both
      // members are needed.
      isAdminLoggedIn: () => false,
      isLoggedUserValidated: () => true,
      getFirstActivePage: () => ({ page: "search" }),
      getLastPage: () => "search",
    },
  });
  showVerificationPage(KIV);
  expect(goToAnchorPage).toHaveBeenCalledExactlyOnceWith(null, "search");
});
