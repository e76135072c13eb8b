/*
 * Tests `TokenService` with a mocked `ajaxRest` and a fixed clock, which decides whether a token
 * looks expired. Real timers return after each test.
 */
import { afterEach, expect, it, vi } from "vitest";
import { fakeKiv } from "../testing.ts";
import { TokenService } from "./token-service.ts";

afterEach(() => void vi.useRealTimers());

it("returns the platform's token, and rejects if there is none", async () => {
  // This is 1,000 seconds before the token's expiration, so the service returns the token
  // unchanged.
  vi.useFakeTimers({ now: 1_699_999_000_000 });
  const token = { token: "abc", expiration: 1_700_000_000 };
  const ajaxRest = vi
    .fn()
    .mockResolvedValueOnce({ result: "OK", return: token })
    .mockResolvedValueOnce({ result: "ERROR", msg: "No" })
    .mockResolvedValueOnce({ result: "OK", return: {} });
  const KIV = fakeKiv({ ajaxRest });

  expect(await TokenService(KIV, "Download", 5, 11, true)).toEqual(token);
  expect(ajaxRest.mock.calls[0]?.[0]).toMatchObject({
    searchPath: "token",
    ajax: { options: { method: "POST" }, data: { entity: "Download", entity_id: 5, reason: 11, force: 1 } },
  });
  await expect(TokenService(KIV, "Download", 5, 11)).rejects.toThrow();
  await expect(TokenService(KIV, "Download", 5, 11)).rejects.toThrow();
});

it("treats a new token as valid, even if the device's clock is ahead", async () => {
  // The clock is 9,000 seconds past the expiration. The service therefore replaces it with the
  // current time plus 300 seconds, 1,700,009,300.
  vi.useFakeTimers({ now: 1_700_009_000_000 });
  const ajaxRest = async () => ({ result: "OK", return: { token: "abc", expiration: 1_700_000_000 } });
  const { expiration } = await TokenService(fakeKiv({ ajaxRest }), "Download", 5, 11);
  expect(expiration).toBeGreaterThan(Date.now() / 1000);
});
