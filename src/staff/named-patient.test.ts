/*
 * Checks how the clinic's own patient number in the query is exchanged for the platform's id, with
 * a stubbed request and a stubbed alert. Each case builds its own KIV through `clinic`, because
 * running and finished searches are remembered per KIV object.
 */
import { expect, test, vi } from "vitest";
import { NO_ANSWER } from "../core/requests/requests.ts";
import { fakeKiv } from "../core/testing.ts";
import { findNamedPatient } from "./named-patient.ts";

function clinic({ isStaff = true, usesOwnNumbers = 1 } = {}) {
  const ajaxRest = vi.fn(async (): Promise<object> => ({ result: "OK", return: { results: [{ memberid: 1001 }] } }));
  const alert = vi.fn();
  const KIV = fakeKiv({
    querystring: { userid: "1010" },
    ajaxRest,
    isAdminLoggedIn: () => isStaff,
    config: { getInstanceConfig: () => usesOwnNumbers },
  });
  KIV.commands.setHandler("KIV:alert", alert);
  return { KIV, ajaxRest, alert };
}

test("the clinic's own number is exchanged once, whoever has the same number on the platform", async () => {
  const { KIV, ajaxRest } = clinic();
  // Two calls at once share one pending search, and the later call gets the settled one. A second
  // search would send 1001 as if it were the clinic's number.
  await Promise.all([findNamedPatient(KIV), findNamedPatient(KIV)]);
  await findNamedPatient(KIV);
  expect(KIV.querystring.userid).toBe("1001");
  expect(ajaxRest.mock.calls).toMatchObject([[{ querystring: { legacyid: "1010" } }]]);
});

test.each([{ isStaff: false }, { usesOwnNumbers: 0 }])("other numbers are the platform's: %o", (setting) =>
  expect(findNamedPatient(clinic(setting).KIV)).toBeUndefined(),
);

test("without an answer no page takes the number for somebody else's, and another try asks again", async () => {
  const { KIV, ajaxRest, alert } = clinic();
  // Only the first request fails; the next gets the default answer with 1001. The rejected search
  // must be dropped from the map, or the second try would reject too.
  ajaxRest.mockResolvedValueOnce({ result: "ERROR", exception: NO_ANSWER });
  await expect(findNamedPatient(KIV)).rejects.toThrow();
  expect(alert).toHaveBeenCalledOnce();
  await findNamedPatient(KIV);
  expect(KIV.querystring.userid).toBe("1001");
});

test("a number that nobody has leaves the choice to staff", async () => {
  const { KIV, ajaxRest, alert } = clinic();
  // An empty result still resolves: the number becomes an empty string and one alert is shown.
  ajaxRest.mockResolvedValue({ result: "OK", return: { results: [] } });
  await findNamedPatient(KIV);
  expect([KIV.querystring.userid, alert.mock.calls.length]).toEqual(["", 1]);
});
