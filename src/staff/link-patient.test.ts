/*
 * Checks that the clinic's own patient number in the address gives way to the platform's id before
 * it is used. A fake search turns 1010 into 1001, and the tests vary who is logged in, the setting
 * and the answer.
 */
import { expect, test, vi } from "vitest";
import { NO_RESPONSE_EXCEPTION } from "../core/requests/requests.ts";
import { fakeKiv } from "../core/testing.ts";
import { replacePatientNumberInLink } from "./patient-id-of-link.ts";

function createStaffKiv({ isStaff = true, usesLegacyIds = 1 } = {}) {
  const ajaxRest = vi.fn(async (): Promise<object> => ({ result: "OK", return: { results: [{ memberid: 1001 }] } }));
  const alert = vi.fn();
  const KIV = fakeKiv({
    querystring: { userid: "1010" },
    ajaxRest,
    isAdminLoggedIn: () => isStaff,
    config: { getInstanceConfig: () => usesLegacyIds },
  });
  KIV.commands.setHandler("KIV:alert", alert);
  return { KIV, ajaxRest, alert };
}

test("replaces the clinic's own patient number only once", async () => {
  const { KIV, ajaxRest } = createStaffKiv();
  // Two overlapping calls have to share one search, and a later one must not start another: it
  // would look up 1001, already a platform id, as a clinic number.
  await Promise.all([replacePatientNumberInLink(KIV), replacePatientNumberInLink(KIV)]);
  await replacePatientNumberInLink(KIV);
  expect(KIV.querystring.userid).toBe("1001");
  expect(ajaxRest.mock.calls).toMatchObject([[{ querystring: { legacyid: "1010" } }]]);
});

// Undefined instead of a promise tells the caller that there is nothing to wait for.
test.each([{ isStaff: false }, { usesLegacyIds: 0 }])("does not replace the patient number if %o", (setting) =>
  expect(replacePatientNumberInLink(createStaffKiv(setting).KIV)).toBeUndefined(),
);

test("rejects without a response, and searches again on the next call", async () => {
  const { KIV, ajaxRest, alert } = createStaffKiv();
  // Only the first answer is lost; the next call gets the usual one, provided that the failed
  // search was forgotten.
  ajaxRest.mockResolvedValueOnce({ result: "ERROR", exception: NO_RESPONSE_EXCEPTION });
  await expect(replacePatientNumberInLink(KIV)).rejects.toThrow();
  expect(alert).toHaveBeenCalledOnce();
  await replacePatientNumberInLink(KIV);
  expect(KIV.querystring.userid).toBe("1001");
});

test("removes an unknown patient number from the URL, so that staff must choose the patient", async () => {
  const { KIV, ajaxRest, alert } = createStaffKiv();
  // An answer without results is no failure: the call resolves, but the number is emptied and
  // staff are alerted.
  ajaxRest.mockResolvedValue({ result: "OK", return: { results: [] } });
  await replacePatientNumberInLink(KIV);
  expect([KIV.querystring.userid, alert.mock.calls.length]).toEqual(["", 1]);
});
