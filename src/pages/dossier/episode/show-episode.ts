/*
 * Shows one episode, chosen by id from the person's episodes, and lets the user pay for or request
 * its documents. `showWithEpisodes` supplies the list from the cache or the network and passes it
 * to `show`, which builds a new `EpisodePage` each time it runs. After a successful request the
 * page triggers `reloadContent`, whose handler refetches the record and calls `show` again. The
 * page works directly on the episode objects in the list it was given, which can be the same
 * objects that `app.state.record` holds.
 */
import { formatPrice, isZeroOrMissingPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { createRequestContext } from "../../../core/page/request-context.ts";
import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import { formatSubjectWithFamilyMember, notifyDocumentSuccess } from "../../../health-record/alerts.ts";
import { type DossierDocumentFields, getDocumentName } from "../../../health-record/document.ts";
import type { EpisodeFields } from "../../../health-record/episode.ts";
import { pollDocumentPayments } from "../../../health-record/pending-document-payments.ts";
import { sendOnDemandDocumentRequest } from "../../../health-record/requests.ts";
import { startPaymentFlow } from "../../../services/payment-flow.ts";
import { createTemplatePageRefresh } from "../../../shell/template-page-refresh.ts";
import { declareTranslationKeys, t } from "../../../translations/translator.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { type DossierApp, redirectTo, routeBuilders } from "../dossier-app.ts";
import { refreshRecordInBackground, showWithEpisodes, tryRefetchRecord } from "../fetch-record.ts";
import { type EpisodeKind, getEpisodeKind, getEpisodeName, getServiceTitle } from "../lists/episode-kinds.ts";
import { RecordViewBase } from "../record-view.ts";
import { getDocumentRow, orderDocuments } from "./document-rows.ts";
import "../../../shell/dialogs/loader.hbs";
import "../../../shell/common/back-button.hbs";
import "./dossier-document-list.hbs";
import "./dossier-document-row.hbs";
import "./dossier-document-text.hbs";
import "./dossier-episode-header.hbs";
import "./dossier-episode-summary-information.hbs";
import "./dossier-episode-summary.hbs";
import "./dossier-no-episode-documents.hbs";

const labels = declareTranslationKeys({
  service: "Dossier Service",
  doctor: "Resource",
  place: "View area",
  duration: "Duration",
  price: "Activity price",
});

type EpisodeDetailName = keyof typeof labels;

/** Details that are shown for each kind of episode, in this order. */
const detailNamesByEpisodeKind: Record<EpisodeKind, EpisodeDetailName[]> = {
  appointment: ["service", "doctor", "place", "price"],
  result: ["price"],
  result2: ["service", "doctor", "place", "price"],
  clinic: ["price"],
  email: ["service", "doctor", "price"],
  video: ["service", "doctor", "duration", "price"],
};

function getEpisodeDetails(KIV: Kiv, episode: EpisodeFields) {
  const { description, name, areaTitle, duration, price } = episode;
  // The description's price comes first, and any falsy value there, such as an empty string, gives
  // way to the episode's own price.
  const amount = description?.price || price;
  const values: Record<EpisodeDetailName, string | undefined> = {
    service: getServiceTitle(episode),
    doctor: description?.resourceName || name,
    place: description?.areaTitle || areaTitle,
    duration: description?.duration || duration,
    price: isZeroOrMissingPrice(amount) ? "" : formatPrice(KIV, amount),
  };
  // The kind's list decides both which details appear and their order; `values` only supplies the
  // text. A video episode lasting "20" with a service but no doctor or price gives two lines,
  // service and then duration.
  const kind = getEpisodeKind(episode);
  return (kind ? detailNamesByEpisodeKind[kind.style] : []).flatMap((fact) =>
    values[fact] ? [{ label: t(labels[fact]), value: values[fact] }] : [],
  );
}

export const getEpisodeHeader = (episode: EpisodeFields) => ({
  kind: getEpisodeKind(episode),
  start_day_month_year: episode.start_day_month_year,
  title: episode.category_description ? t(episode.category_description) : getEpisodeName(episode),
});

class EpisodePage extends RecordViewBase {
  override template = "dossier-episode-summary";
  /**
   * Starts as an empty function, so destroying a page that was never shown needs no extra check.
   */
  private stopPolling = () => {};

  constructor(
    KIV: Kiv,
    userid: string,
    private readonly episode: EpisodeFields,
    private readonly tag?: string,
  ) {
    // The test is for undefined and not for falsiness, so a tag that is an empty string still
    // leads to the tag's route.
    super(KIV, userid, tag === undefined ? routeBuilders.record(userid) : routeBuilders.tag(userid, tag));
  }

  override data() {
    const { KIV, episode, userid, tag } = this;
    // An episode without downloads gives an empty list. A route is built for each document here,
    // before its row is made.
    const documents = orderDocuments(episode.downloads ?? []).map((document) =>
      getDocumentRow(KIV, document, routeBuilders.document(userid, document.downloadid, tag, episode.episodeid)),
    );
    return { header: getEpisodeHeader(episode), lines: getEpisodeDetails(KIV, episode), documents };
  }

  override onShow(): void {
    super.onShow();
    // Polling starts when the page is shown, not when it is built. The returned function must be
    // kept, because it is the page's only means of ending the polling.
    this.stopPolling = pollDocumentPayments(this.KIV, this.userid, this.episode.downloads ?? []);
  }

  override onDestroy(): void {
    super.onDestroy();
    this.stopPolling();
  }

  override events() {
    return {
      ...super.events(),
      "click [data-pay]": (_: Event, { dataset }: HTMLElement) => this.pay(dataset.pay ?? ""),
      "click [data-request]": (_: Event, { dataset }: HTMLElement) => this.request(dataset.request ?? ""),
    };
  }

  private pay(downloadid: string): void {
    const { KIV, userid, episode } = this;
    const route = `document/${encodePathSegment(downloadid)}/userid/${encodePathSegment(userid)}`;
    const { PAYMENT_DOCUMENT } = KIV.constants;
    startPaymentFlow(KIV, downloadid, userid, PAYMENT_DOCUMENT, route, null, false, { id_episode: episode.episodeid });
  }

  /**
   * Requests a document and reports the result in one of two ways: by reloading if the user is
   * still on the page, or by a notification if not. Errors are handled here, so the promise does
   * not reject because the request was refused.
   */
  private async request(downloadid: string): Promise<void> {
    const { KIV } = this;
    // Limits the search to the row of this document. The first match is used as the button and the
    // second as the loader, so their order in the row's template matters.
    const [button, loader] = this.findAll(
      `[data-document="${CSS.escape(downloadid)}"] :is([data-request], [class*="-loader"])`,
    );
    // Passing the state to `toggle` sets the class outright instead of flipping it, so the button
    // and loader cannot get out of step. Either may be absent.
    const setWaiting = (isWaiting: boolean) => {
      button?.classList.toggle("qv-hide", isWaiting);
      loader?.classList.toggle("qv-hide", !isWaiting);
    };
    // Removes the alert of an earlier attempt, so that it does not stand beside the loader of this
    // one.
    KIV.execute("KIV:clearAlert");
    setWaiting(true);
    const document = this.episode.downloads?.find((download) => String(download.downloadid) === downloadid);
    const subjectName = formatSubjectWithFamilyMember(KIV, this.userid, document ? getDocumentName(document) : "");
    // Created before the request is sent, because both the success and the error path below need
    // it.
    const requestContext = createRequestContext(KIV, { subjectName, isShown: () => !this.isDestroyed });
    try {
      await sendOnDemandDocumentRequest(KIV, this.episode.episodeid, downloadid, this.userid, requestContext);
      // The waiting state is not undone here: the reload handler shows a new page, with rows built
      // from the new data.
      if (requestContext.isStillOnPage()) this.trigger("reloadContent", downloadid);
      else notifyDocumentSuccess(KIV, requestContext);
    } catch (error) {
      // Tolerates a rejection without a value: `msg` is then undefined and no notification is
      // sent, but the button comes back so that the user can try again.
      const { msg } = (error ?? {}) as Partial<ResponseEnvelope>;
      if (error) requestContext.notify({ type: "danger", msg: msg && t(msg) });
      setWaiting(false);
    }
  }
}

/**
 * Shows the page of an episode. After a refresh, calls `showUpdated` with the new episodes. By default the episode is
 * shown again.
 */
export function showEpisode(
  KIV: Kiv,
  app: DossierApp,
  userid: string,
  id: string,
  tag?: string,
  showUpdated?: (episodes: EpisodeFields[]) => void,
): void {
  // Runs for the first display and again after a request. It looks the episode up anew each time,
  // because a fetched list holds new objects and may no longer contain the id.
  const show = (episodes: EpisodeFields[]) => {
    const episode = episodes.find(({ episodeid }) => String(episodeid) === id);
    if (!episode) {
      redirectTo(KIV, routeBuilders.record(userid));
      KIV.execute("KIV:alert:danger", { msg: t("Episode Not Found") });
      return;
    }
    const view = new EpisodePage(KIV, userid, episode, tag);
    view.on("reloadContent", async (downloadid: string) => {
      const isRequested = (document: DossierDocumentFields) => String(document.downloadid) === downloadid;
      // Undefined means more than a failed fetch: a later request may have started, the user may
      // have left, or a code may be required, in which case a redirect has already been made.
      const newEpisodes = await tryRefetchRecord(KIV, app, userid);
      // Must come before the marking and the drawing, since a destroyed page means that something
      // else is on screen.
      if (view.isDestroyed) return;
      // Marks the document as requested even if the new list cannot be fetched, because the request has succeeded.
      for (const document of newEpisodes ? [] : (episode.downloads ?? []).filter(isRequested)) document.demanded = "1";
      // If the fetch gave nothing, `episodes` is drawn again with the mark set above. When that
      // list is the cached one, the mark also lasts for later visits that read the cache.
      show(newEpisodes ?? episodes);
    });
    // Stores the new list in `app.state.record` before it resolves, so the cache is already up to
    // date when the page is drawn again.
    const refresh = () => refreshRecordInBackground(KIV, app, userid);
    KIV.mainRegion.show(view, createTemplatePageRefresh(KIV, view, episodes, refresh, showUpdated ?? show));
  };
  // With a cached record, `show` runs before this call returns. Otherwise the region is emptied
  // first, and a failed fetch gives an error page whose retry button starts over with the same
  // `show`.
  showWithEpisodes(KIV, app, userid, show);
}
