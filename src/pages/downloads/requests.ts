import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { Outcome } from "../../core/page/outcome.ts";
import type { DownloadFields } from "../../records/downloads.ts";
import { heard, postForm, postMail } from "../../shell/form-request.ts";

/** What stands on the slip of paper. */
export interface Slip {
  /** The result code. */
  description: string;
  user_idnumber: string;
  /** Which clinic of a portal, where the page's address names one. */
  member_name?: string;
  member_code?: string;
}

/** Keys of single results, by `downloadid`. */
export type Tokens = Record<Id, string | undefined>;

export interface SharedResult {
  body: string;
  address: string;
  downloadFileUrl: string;
  downloadFileName: string;
}

/** Has the platform send a password too. */
export const findResults = (KIV: Kiv, slip: Slip) =>
  heard(
    KIV,
    KIV.ajax<DownloadFields[]>({
      fetch_fn: "request_downloads",
      ajax: { options: { method: "GET" }, data: { ...slip } },
      background: true,
    }),
  );

export const unlockResults = (KIV: Kiv, slip: Slip, password: string) =>
  postForm<Tokens>(KIV, "execute_downloads", { ...slip, password });

export const shareResult = (KIV: Kiv, result: SharedResult, outcome: Outcome) =>
  postMail(KIV, "share_downloads", { ...result }, outcome);
