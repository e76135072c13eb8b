/*
 * Builds the two lists of a dossier: episodes by year and the tags. `Timeline` splits its year
 * groups in the constructor: `years` goes into the first render through `data`, and `later` is
 * appended by `onShow`. Both ways use `draw` and `row`, so early and late rows have the same
 * fields. A click on the manual update button ends as a "dossier:manual_update" event on the view,
 * which `showList` answers by loading the record again.
 */
import type { Kiv } from "../../../core/kiv.ts";
import {
  type EpisodeFields,
  type EpisodeYearGroup,
  groupEpisodesByYear,
  readTag,
} from "../../../health-record/episode.ts";
import { isParentsDossierManualUpdate } from "../../../health-record/settings.ts";
import { t } from "../../../phrases/translator.ts";
import { keptListPlace } from "../../../shell/list-place.ts";
import { pause } from "../../../utilities/pending.ts";
import { routes } from "../app.ts";
import { RecordView } from "../record-view.ts";
import { type EpisodeTagGroup, hasNewDocument } from "./groups.ts";
import { episodeName, kindOf } from "./kinds.ts";
import { askForUpdate } from "./manual-update.ts";
import "../../../shell/common/way-back.hbs";
import "./dossier-episode-row.hbs";
import "./dossier-tagsview.hbs";
import yearSection from "./dossier-timeline-episodes_by_year-container.hbs";
import "./dossier-timeline.hbs";

/** More episodes than any screen holds: the years before them follow while the person reads these. */
const FIRST = 40;

const title = () => t("Dossier Page Dossier");

/** Episodes by year: all of them, or those of one tag. */
export class Timeline extends RecordView {
  override template = "dossier-timeline";
  private readonly years: EpisodeYearGroup<EpisodeFields>[] = [];
  private readonly later: EpisodeYearGroup<EpisodeFields>[];
  private readonly isLong: boolean;

  constructor(
    KIV: Kiv,
    userid: string,
    episodes: EpisodeFields[],
    private readonly tag?: string,
  ) {
    super(KIV, userid, tag === undefined ? undefined : routes.tags(userid));
    this.later = groupEpisodesByYear(KIV, episodes);
    // A frame as tall as the list needs its true height, or nobody finds their place in it again.
    this.isLong = episodes.length > FIRST && !KIV.config.isInIFrame();
    // Whoever comes back finds the list as long as it was.
    const first = keptListPlace().y > 0 ? episodes.length : FIRST;
    // Moves whole years and never splits one. With years of 25, 30 and 10 episodes and a limit of
    // 40, `count` goes from 25 to 55, so two years are rendered first and the third stays in
    // `later`.
    for (let count = 0; count < first && this.later.length > 0; ) {
      const [group] = this.later.splice(0, 1);
      if (group) this.years.push(group);
      count += group?.episodes.length ?? 0;
    }
  }

  private draw({ year, episodes }: EpisodeYearGroup<EpisodeFields>) {
    return { year, episodes: episodes.map((episode) => this.row(episode)) };
  }

  override data() {
    const { KIV, userid, tag } = this;
    // `userid` is a string, so the logged user's id is converted too; a number would never be
    // strictly equal to it.
    const isOwn = userid === String(KIV.getLoggedUserId());
    return {
      title: title(),
      showTitle: tag === undefined,
      tag: tag === undefined ? undefined : readTag(tag),
      showManualUpdateBtn: !isOwn && isParentsDossierManualUpdate(KIV) && KIV.config.isDossierIntegrated(KIV),
      years: this.years.map((group) => this.draw(group)),
    };
  }

  override async onShow(): Promise<void> {
    this.el.classList.toggle("qv-dossier--long", this.isLong);
    super.onShow();
    for (const group of this.later) {
      // Gives the browser a turn between two years. The view can be destroyed during each pause,
      // so the check has to follow every one of them.
      await pause(0);
      if (this.isDestroyed) return;
      // Appending at the end keeps the years in order, since `later` continues where `years`
      // stops.
      this.el.insertAdjacentHTML("beforeend", yearSection(this.draw(group)));
    }
  }

  /**
   * `head` joins only the parts that exist: "3 May" without a category stays "3 May", with no
   * separator behind it. The route carries the timeline's tag, if it has one.
   */
  private row(episode: EpisodeFields) {
    const { episodeid, start_day_month_abbr, category_description } = episode;
    return {
      episodeid,
      head: [start_day_month_abbr, category_description && t(category_description)].filter(Boolean).join(" · "),
      kind: kindOf(episode),
      name: episodeName(episode),
      isNew: hasNewDocument(this.KIV, episode),
      route: routes.episode(this.userid, episodeid, this.tag),
    };
  }

  override events() {
    return {
      ...super.events(),
      "click .js-manual-update": () => askForUpdate(this.KIV, this.userid, () => this.trigger("dossier:manual_update")),
    };
  }
}

export class TagsView extends RecordView {
  override template = "dossier-tagsview";

  constructor(
    KIV: Kiv,
    userid: string,
    private readonly groups: EpisodeTagGroup[],
  ) {
    super(KIV, userid);
  }

  override data() {
    // The label is the readable part, but the route needs the tag unchanged, because
    // `showTimelineWithTag` looks for an exactly equal one. Untagged episodes belong to each
    // group, so a new document in one of them marks every tag as new.
    const tags = this.groups.map(({ tag, episodes }) => ({
      label: readTag(tag).label,
      new_document: episodes.some((episode) => hasNewDocument(this.KIV, episode)),
      route: routes.tag(this.userid, tag),
    }));
    return { title: title(), tags };
  }
}
