import type { Kiv } from "../../core/kiv.ts";
import type { RequestContext } from "../../core/page/request-context.ts";
import type { Id } from "../../core/platform-data.ts";
import type { DownloadFields } from "../../records/downloads.ts";
import { awaitCheckedResponse, postForm, postFormThatSendsEmail } from "../../shell/form-request.ts";

/** The data on the slip that patients get on paper to fetch their results. */
export interface ResultSlip {
  /** Code of the result, as printed on the slip. */
  description: string;
  user_idnumber: string;
  /** Centre of a portal, if the URL names one. */
  member_name?: string;
  member_code?: string;
}

/** Tokens that give access to single results, by `downloadid`. */
export type DownloadTokens = Record<Id, string | undefined>;

export interface ResultMail {
  body: string;
  address: string;
  downloadFileUrl: string;
  downloadFileName: string;
}

/** Searches the results of a slip. The platform then also sends a password to the patient. */
export const fetchResultsAndSendPassword = (KIV: Kiv, slip: ResultSlip) =>
  awaitCheckedResponse(
    KIV,
    KIV.ajax<DownloadFields[]>({
      fetch_fn: "request_downloads",
      ajax: { options: { method: "GET" }, data: { ...slip } },
      background: true,
    }),
  );

export const unlockResults = (KIV: Kiv, slip: ResultSlip, password: string) =>
  postForm<DownloadTokens>(KIV, "execute_downloads", { ...slip, password });

export const sendResultByEmail = (KIV: Kiv, result: ResultMail, requestContext: RequestContext) =>
  postFormThatSendsEmail(KIV, "share_downloads", { ...result }, requestContext);
