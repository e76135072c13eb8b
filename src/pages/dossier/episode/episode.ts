/*
 * Draws the page of one episode and handles payments and requests for its documents. `showEpisode`
 * gets the person's episodes through `withEpisodes`, picks one by id and mounts an `EpisodePage`,
 * whose `data` joins the header, the fact lines and the document rows. A successful request
 * triggers `reloadContent`, which rereads the record and mounts a new view through the same `show`
 * function. The view and that handler share one episode object, so a mark set on a document by the
 * handler is there for the next view.
 */
import type { ResponseEnvelope } from "../../../core/envelope.ts";
import { isFree, showPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { awaitOutcome } from "../../../core/page/outcome.ts";
import { aboutDocument, type DossierDocumentFields } from "../../../health-record/document.ts";
import type { EpisodeFields } from "../../../health-record/episode.ts";
import { followPayments } from "../../../health-record/late-payment.ts";
import { aboutRecord, tellDone } from "../../../health-record/outcomes.ts";
import { sendOnDemandDocumentRequest } from "../../../health-record/requests.ts";
import { phraseKeys, t } from "../../../phrases/translator.ts";
import { startPaymentFlow } from "../../../services/payment-flow.ts";
import { keepFresh } from "../../../shell/keep-fresh.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { type DossierApp, leadTo, routes } from "../app.ts";
import { type EpisodeKind, episodeName, kindOf, serviceOf } from "../lists/kinds.ts";
import { refreshRecord, rereadRecord, withEpisodes } from "../record.ts";
import { RecordView } from "../record-view.ts";
import { documentRow, orderDocuments } from "./documents.ts";
import "../../../shell/dialogs/loader.hbs";
import "../../../shell/common/way-back.hbs";
import "./dossier-document-list.hbs";
import "./dossier-document-row.hbs";
import "./dossier-document-text.hbs";
import "./dossier-episode-header.hbs";
import "./dossier-episode-summary-information.hbs";
import "./dossier-episode-summary.hbs";
import "./dossier-no-episode-documents.hbs";

const labels = phraseKeys({
  service: "Dossier Service",
  doctor: "Resource",
  place: "View area",
  duration: "Duration",
  price: "Activity price",
});

type Fact = keyof typeof labels;

/** What is said of each kind of episode, in this order. */
const factsOf: Record<EpisodeKind, Fact[]> = {
  appointment: ["service", "doctor", "place", "price"],
  result: ["price"],
  result2: ["service", "doctor", "place", "price"],
  clinic: ["price"],
  email: ["service", "doctor", "price"],
  video: ["service", "doctor", "duration", "price"],
};

function factLines(KIV: Kiv, episode: EpisodeFields) {
  const { description, name, areaTitle, duration, price } = episode;
  // `||` rather than `??`, so an empty string or 0 in the description also falls back to the
  // episode's own value.
  const amount = description?.price || price;
  const values: Record<Fact, string | undefined> = {
    service: serviceOf(episode),
    doctor: description?.resourceName || name,
    place: description?.areaTitle || areaTitle,
    duration: description?.duration || duration,
    price: isFree(amount) ? "" : showPrice(KIV, amount),
  };
  // An episode without a known kind gives no lines, and a fact without a value drops out together
  // with its label. An email episode with a service, no doctor and a free price gives one line:
  // the service.
  const kind = kindOf(episode);
  return (kind ? factsOf[kind.style] : []).flatMap((fact) =>
    values[fact] ? [{ label: t(labels[fact]), value: values[fact] }] : [],
  );
}

export const episodeHeader = (episode: EpisodeFields) => ({
  kind: kindOf(episode),
  start_day_month_year: episode.start_day_month_year,
  title: episode.category_description ? t(episode.category_description) : episodeName(episode),
});

class EpisodePage extends RecordView {
  override template = "dossier-episode-summary";
  /**
   * Does nothing until `onShow` replaces it, so `onDestroy` can call it even if the view was never
   * shown.
   */
  private stopFollowing = () => {};

  constructor(
    KIV: Kiv,
    userid: string,
    private readonly episode: EpisodeFields,
    private readonly tag?: string,
  ) {
    // Only undefined selects the record's route. An empty string still counts as a tag.
    super(KIV, userid, tag === undefined ? routes.record(userid) : routes.tag(userid, tag));
  }

  override data() {
    const { KIV, episode, userid, tag } = this;
    const documents = orderDocuments(episode.downloads ?? []).map((document) =>
      documentRow(KIV, document, routes.document(userid, document.downloadid, tag, episode.episodeid)),
    );
    return { header: episodeHeader(episode), lines: factLines(KIV, episode), documents };
  }

  override onShow(): void {
    super.onShow();
    // Keeps the function that ends the following, so that it stops together with the view.
    this.stopFollowing = followPayments(this.KIV, this.userid, this.episode.downloads ?? []);
  }

  override onDestroy(): void {
    super.onDestroy();
    this.stopFollowing();
  }

  /**
   * Inherited handlers are spread first, so an entry here wins over one with the same key. The ids
   * come from data attributes and are therefore strings.
   */
  override events() {
    return {
      ...super.events(),
      "click [data-pay]": (_: Event, { dataset }: HTMLElement) => this.pay(dataset.pay ?? ""),
      "click [data-request]": (_: Event, { dataset }: HTMLElement) => this.request(dataset.request ?? ""),
    };
  }

  private pay(downloadid: string): void {
    const { KIV, userid, episode } = this;
    const route = `document/${pathSegment(downloadid)}/userid/${pathSegment(userid)}`;
    const { PAYMENT_DOCUMENT } = KIV.constants;
    startPaymentFlow(KIV, downloadid, userid, PAYMENT_DOCUMENT, route, null, false, { id_episode: episode.episodeid });
  }

  /**
   * Swaps the row's button for its loader while the request runs. Success leaves the loader on,
   * because the reload draws the row anew; a refusal brings the button back.
   */
  private async request(downloadid: string): Promise<void> {
    const { KIV } = this;
    // The matches are taken by position, so the row has to hold its button before its loader.
    // `CSS.escape` keeps a quote or backslash in an id from breaking the selector.
    const [button, loader] = this.findAll(
      `[data-document="${CSS.escape(downloadid)}"] :is([data-request], [class*="-loader"])`,
    );
    const wait = (isWaiting: boolean) => {
      button?.classList.toggle("qv-hide", isWaiting);
      loader?.classList.toggle("qv-hide", !isWaiting);
    };
    KIV.execute("KIV:clearAlert");
    wait(true);
    // Without a match the subject is an empty string, and the request is still sent.
    const document = this.episode.downloads?.find((one) => String(one.downloadid) === downloadid);
    const about = aboutRecord(KIV, this.userid, document ? aboutDocument(document) : "");
    // `isShown` is a function so that it reads `isDestroyed` when it is called, after the answer,
    // and not at this moment.
    const outcome = awaitOutcome(KIV, { about, isShown: () => !this.isDestroyed });
    try {
      await sendOnDemandDocumentRequest(KIV, this.episode.episodeid, downloadid, this.userid, outcome);
      if (outcome.isHere()) this.trigger("reloadContent", downloadid);
      else tellDone(KIV, outcome);
    } catch (refusal) {
      // The refusal may be null or undefined, hence the empty object. No message is told then, but
      // the button still returns.
      const { msg } = (refusal ?? {}) as Partial<ResponseEnvelope>;
      if (refusal) outcome.tell({ type: "danger", msg: msg && t(msg) });
      wait(false);
    }
  }
}

/** `showAgain` draws what the route names, once its documents have changed. */
export function showEpisode(
  KIV: Kiv,
  app: DossierApp,
  userid: string,
  id: string,
  tag?: string,
  showAgain?: (episodes: EpisodeFields[]) => void,
): void {
  const show = (episodes: EpisodeFields[]) => {
    // The id from the route is text, so the episode's id is converted before the strict
    // comparison.
    const episode = episodes.find(({ episodeid }) => String(episodeid) === id);
    if (!episode) {
      leadTo(KIV, routes.record(userid));
      KIV.execute("KIV:alert:danger", { msg: t("Episode Not Found") });
      return;
    }
    const view = new EpisodePage(KIV, userid, episode, tag);
    view.on("reloadContent", async (downloadid: string) => {
      const isAsked = (document: DossierDocumentFields) => String(document.downloadid) === downloadid;
      const fresh = await refreshRecord(KIV, app, userid);
      // The user may have left during the reread, and drawing now would replace the page they went
      // to.
      if (view.isDestroyed) return;
      // The clinic has the request, whether or not it can be heard about it.
      for (const document of fresh ? [] : (episode.downloads ?? []).filter(isAsked)) document.demanded = "1";
      // The old list still contains the episode marked above, so the new view reads the mark even
      // though nothing was fetched.
      show(fresh ?? episodes);
    });
    const reread = () => rereadRecord(KIV, app, userid);
    KIV.mainRegion.show(view, keepFresh(KIV, view, episodes, reread, showAgain ?? show));
  };
  withEpisodes(KIV, app, userid, show);
}
