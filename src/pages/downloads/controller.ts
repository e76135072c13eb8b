import { isOn, itemsOf, type ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { forgetDraft, keepDraft, readDraft, UNWRITTEN } from "../../core/memory/drafts.ts";
import { dropFromAddress } from "../../core/navigation/page-address.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { awaitOutcome } from "../../core/page/outcome.ts";
import { loadDropboxDropins } from "../../health-record/file-saver.ts";
import { empty } from "../../utilities/emptiness.ts";
import { ExecuteDownloads } from "./execute-view.ts";
import { Downloads, RequestDownloads } from "./request-view.ts";
import { findResults, type SharedResult, type Slip, shareResult, unlockResults } from "./requests.ts";
import { resultOptions } from "./settings.ts";

/** Whoever looks at another page on the way need not type the slip again. */
const DRAFT = `${UNWRITTEN}result-slip`;

/** The password is asked for at an address of its own, so that the phone's way back leads to the slip. */
export const PASSWORD_STEP = "downloads/password";

type Typed = Pick<Slip, "description" | "user_idnumber">;

/** A link may bring what would be typed; it is taken out of the address, which others may see. */
function takeFromLink(KIV: Kiv, name: "result_code" | "user_idnumber"): string | undefined {
  const value = KIV.querystring[name];
  delete KIV.querystring[name];
  dropFromAddress(name);
  return empty(value) ? undefined : value;
}

/** Which clinic of a portal the slip is from; also an empty value counts. */
function memberOf({ querystring }: Kiv) {
  const named = (["member_name", "member_code"] as const).filter((name) => Object.hasOwn(querystring, name));
  return Object.fromEntries(named.map((name) => [name, querystring[name]]));
}

export function showDownloads(KIV: Kiv): void {
  // What was found is gone with a reload.
  if (KIV.getCurrentRoute() === PASSWORD_STEP) KIV.navigate("downloads", { replace: true });
  void loadDropboxDropins(KIV, isOn(resultOptions(KIV).saveOnCloud));
  const layout = new Downloads(KIV);
  KIV.mainRegion.show(layout, "never ages");

  /** The answer, when it is a yes and the person is still here to read it. */
  const ask = async <Value>(
    request: Promise<ResponseEnvelope<Value> | undefined>,
    type: AlertOptions["type"] = "danger",
  ) => {
    layout.startWaiting();
    const answer = await request;
    if (layout.isDestroyed) return undefined;
    layout.endWaiting();
    if (!answer || answer.result === "OK") return answer;
    KIV.execute("KIV:alert", { type, msg: answer.msg });
    return undefined;
  };
  const tellSuccess = ({ msg }: ResponseEnvelope) => KIV.execute("KIV:alert", { type: "success", msg });

  const find = async (typed: Typed) => {
    KIV.execute("KIV:clearAlert");
    keepDraft(KIV, DRAFT, typed);
    const slip: Slip = { ...typed, ...memberOf(KIV) };
    // Mostly the result is not ready yet, and nobody has made a mistake.
    const answer = await ask(findResults(KIV, slip), "info");
    if (!answer) return;
    const results = KIV.request("download:entities:new");
    results.reset(itemsOf(answer.return));
    const view = new ExecuteDownloads(KIV, layout, results, answer.msg);
    view.on("request:click", find);
    view.on("execute:click", async ({ password }: { password: string }) => {
      const unlocked = await ask(unlockResults(KIV, slip, password));
      if (!unlocked || view.isDestroyed) return;
      forgetDraft(KIV, DRAFT);
      view.showDownloadButtons({ viewOptions: resultOptions(KIV), tokens: unlocked.return ?? {} });
      tellSuccess(unlocked);
    });
    view.on("share:click", async (result: SharedResult) => {
      const outcome = awaitOutcome(KIV, { about: result.address, isShown: () => !layout.isDestroyed });
      layout.startWaiting();
      const answer = await shareResult(KIV, result, outcome);
      if (!layout.isDestroyed) layout.endWaiting();
      if (!answer) return;
      const isSent = answer.result === "OK";
      if (isSent) view.forgetMails();
      outcome.tell({ type: isSent ? "success" : "danger", msg: answer.msg });
    });
    if (KIV.getCurrentRoute() !== PASSWORD_STEP) KIV.navigate(PASSWORD_STEP);
    layout.showExecuteDownload();
    layout.execute.show(view);
  };

  const typed = readDraft(KIV, DRAFT) as Partial<Typed>;
  const form = new RequestDownloads(KIV, layout, {
    result_code: takeFromLink(KIV, "result_code") ?? typed.description,
    user_idnumber: takeFromLink(KIV, "user_idnumber") ?? typed.user_idnumber,
  });
  form.on("request:click", find);
  layout.request.show(form);
}
