import type { Kiv } from "../../core/kiv.ts";
import { removeSecretFromUrl } from "../../core/navigation/page-url.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { createRequestContext } from "../../core/page/request-context.ts";
import { getResponseItems, isFlagOn, type ResponseEnvelope } from "../../core/platform-data.ts";
import { deleteDraft, loadDraft, MEMORY_ONLY_DRAFT_PREFIX, saveDraft } from "../../core/storage/drafts.ts";
import { loadDropboxDropins } from "../../health-record/dropbox.ts";
import { empty } from "../../utilities/emptiness.ts";
import { Downloads, RequestDownloads } from "./downloads-view.ts";
import { ExecuteDownloads } from "./execute-view.ts";
import {
  fetchResultsAndSendPassword,
  type ResultMail,
  type ResultSlip,
  sendResultByEmail,
  unlockResults,
} from "./requests.ts";
import { getResultOptions } from "./settings.ts";

/**
 * Storage key for the draft of the search form. Users need not type the codes of their result slip again after they
 * have opened another page.
 */
const RESULT_SLIP_DRAFT_STORAGE_KEY = `${MEMORY_ONLY_DRAFT_PREFIX}result-slip`;

/** The password form has its own route, so that the phone's back button leads to the search form. */
export const PASSWORD_ROUTE = "downloads/password";

type SlipFields = Pick<ResultSlip, "description" | "user_idnumber">;

/** Returns a value that the link contains, and removes it from the URL, because other people may see the URL. */
function takeUrlParameter(KIV: Kiv, name: "result_code" | "user_idnumber"): string | undefined {
  const value = KIV.querystring[name];
  delete KIV.querystring[name];
  removeSecretFromUrl(name);
  return empty(value) ? undefined : value;
}

/** Returns the URL parameters that name a centre of a portal, even if their values are empty. */
function getPortalCentreParameters({ querystring }: Kiv) {
  const presentNames = (["member_name", "member_code"] as const).filter((name) => Object.hasOwn(querystring, name));
  return Object.fromEntries(presentNames.map((name) => [name, querystring[name]]));
}

export function showDownloads(KIV: Kiv): void {
  // After a reload the results are gone, so the page starts with the search form.
  if (KIV.getCurrentRoute() === PASSWORD_ROUTE) KIV.navigate("downloads", { replace: true });
  void loadDropboxDropins(KIV, isFlagOn(getResultOptions(KIV).saveOnCloud));
  const layout = new Downloads(KIV);
  KIV.mainRegion.show(layout, "never ages");

  /**
   * Shows the loading mask until the response arrives. Returns the response if it is OK, otherwise shows its message.
   * Returns undefined after such an error, without a response, or if the user has left the page.
   */
  const awaitOkResponse = async <Value>(
    request: Promise<ResponseEnvelope<Value> | undefined>,
    type: AlertOptions["type"] = "danger",
  ) => {
    layout.showLoadingMask();
    const response = await request;
    if (layout.isDestroyed) return undefined;
    layout.hideLoadingMask();
    if (!response || response.result === "OK") return response;
    KIV.execute("KIV:alert", { type, msg: response.msg });
    return undefined;
  };
  const notifySuccess = ({ msg }: ResponseEnvelope) => KIV.execute("KIV:alert", { type: "success", msg });

  const searchResults = async (slipFields: SlipFields) => {
    KIV.execute("KIV:clearAlert");
    saveDraft(KIV, RESULT_SLIP_DRAFT_STORAGE_KEY, slipFields);
    const slip: ResultSlip = { ...slipFields, ...getPortalCentreParameters(KIV) };
    // Shows an error as information, because usually the result is just not ready yet.
    const response = await awaitOkResponse(fetchResultsAndSendPassword(KIV, slip), "info");
    if (!response) return;
    const results = KIV.request("download:entities:new");
    results.reset(getResponseItems(response.return));
    const view = new ExecuteDownloads(KIV, layout, results, response.msg);
    view.on("request:click", searchResults);
    view.on("execute:click", async ({ password }: { password: string }) => {
      const unlockResponse = await awaitOkResponse(unlockResults(KIV, slip, password));
      if (!unlockResponse || view.isDestroyed) return;
      // Keeps the identity number for the next result of a signed-in patient. For visitors the form becomes empty,
      // because the next person may use the same computer.
      const isPatient = KIV.isLoggedIn() && !KIV.isAdminLoggedIn();
      if (isPatient) saveDraft(KIV, RESULT_SLIP_DRAFT_STORAGE_KEY, { user_idnumber: slip.user_idnumber });
      else deleteDraft(KIV, RESULT_SLIP_DRAFT_STORAGE_KEY);
      view.showDownloadButtons({ viewOptions: getResultOptions(KIV), tokens: unlockResponse.return ?? {} });
      notifySuccess(unlockResponse);
    });
    view.on("share:click", async (result: ResultMail, resultId: string) => {
      const requestContext = createRequestContext(KIV, {
        subjectName: result.address,
        isShown: () => !layout.isDestroyed,
      });
      layout.showLoadingMask();
      const response = await sendResultByEmail(KIV, result, requestContext);
      if (!layout.isDestroyed) layout.hideLoadingMask();
      if (!response) return;
      const isSent = response.result === "OK";
      if (isSent) view.deleteMailDraft(resultId);
      requestContext.notify({ type: isSent ? "success" : "danger", msg: response.msg });
    });
    if (KIV.getCurrentRoute() !== PASSWORD_ROUTE) KIV.navigate(PASSWORD_ROUTE);
    layout.showExecuteDownload();
    layout.execute.show(view);
  };

  const draft = loadDraft(KIV, RESULT_SLIP_DRAFT_STORAGE_KEY) as Partial<SlipFields>;
  const form = new RequestDownloads(KIV, layout, {
    result_code: takeUrlParameter(KIV, "result_code") ?? draft.description,
    user_idnumber: takeUrlParameter(KIV, "user_idnumber") ?? draft.user_idnumber,
  });
  form.on("request:click", searchResults);
  layout.request.show(form);
}
