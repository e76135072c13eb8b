import type { Kiv } from "../../../core/kiv.ts";
import {
  type EpisodeFields,
  type EpisodeYearGroup,
  groupEpisodesByYear,
  parseTag,
} from "../../../health-record/episode.ts";
import { isParentsDossierManualUpdate } from "../../../health-record/settings.ts";
import { getSavedListPosition } from "../../../shell/list-position.ts";
import { t } from "../../../translations/translator.ts";
import { sleep } from "../../../utilities/promises.ts";
import { routeBuilders } from "../dossier-app.ts";
import { RecordViewBase } from "../record-view.ts";
import { getEpisodeKind, getEpisodeName } from "./episode-kinds.ts";
import { showManualUpdateDialog } from "./manual-update.ts";
import { type EpisodeTagGroup, hasNewDocuments } from "./tag-groups.ts";
import "../../../shell/common/back-button.hbs";
import "./dossier-episode-row.hbs";
import "./dossier-tagsview.hbs";
import yearSectionTemplate from "./dossier-timeline-episodes_by_year-container.hbs";
import "./dossier-timeline.hbs";

/**
 * Enough episodes to fill any screen. The remaining years are rendered afterwards, so that the list appears quickly.
 */
const FIRST_EPISODE_COUNT = 40;

/** Shorter lists are rendered fully, because a refresh would otherwise move the page if the letters are large. */
const MAX_FULLY_RENDERED_EPISODES = 300;

const getDossierTitle = () => t("Dossier Page Dossier");

/** Shows episodes by year: all of them, or those of one tag. */
export class Timeline extends RecordViewBase {
  override template = "dossier-timeline";
  private readonly years: EpisodeYearGroup<EpisodeFields>[] = [];
  private readonly remainingYears: EpisodeYearGroup<EpisodeFields>[];
  private readonly isLong: boolean;

  constructor(
    KIV: Kiv,
    userid: string,
    episodes: EpisodeFields[],
    private readonly tag?: string,
  ) {
    super(KIV, userid, tag === undefined ? undefined : routeBuilders.tags(userid));
    this.remainingYears = groupEpisodesByYear(KIV, episodes);
    // In a very long list the browser skips the layout of rows outside the window, and only estimates their heights. A
    // frame that grows with its content cannot use this, because it needs the real height.
    this.isLong = episodes.length > MAX_FULLY_RENDERED_EPISODES && !KIV.config.isInIFrame();
    // Renders the whole list at once if the user returns to a saved scroll position.
    const initialCount = getSavedListPosition().y > 0 ? episodes.length : FIRST_EPISODE_COUNT;
    for (let count = 0; count < initialCount && this.remainingYears.length > 0; ) {
      const [group] = this.remainingYears.splice(0, 1);
      if (group) this.years.push(group);
      count += group?.episodes.length ?? 0;
    }
  }

  private getYearData({ year, episodes }: EpisodeYearGroup<EpisodeFields>) {
    return { year, episodes: episodes.map((episode) => this.row(episode)) };
  }

  override data() {
    const { KIV, userid, tag } = this;
    const isOwnRecord = userid === String(KIV.getLoggedUserId());
    return {
      title: getDossierTitle(),
      showTitle: tag === undefined,
      tag: tag === undefined ? undefined : parseTag(tag),
      showManualUpdateBtn: !isOwnRecord && isParentsDossierManualUpdate(KIV) && KIV.config.isDossierIntegrated(KIV),
      years: this.years.map((group) => this.getYearData(group)),
    };
  }

  override async onShow(): Promise<void> {
    this.el.classList.toggle("qv-dossier--long", this.isLong);
    super.onShow();
    for (const group of this.remainingYears) {
      await sleep(0);
      if (this.isDestroyed) return;
      this.el.insertAdjacentHTML("beforeend", yearSectionTemplate(this.getYearData(group)));
    }
  }

  private row(episode: EpisodeFields) {
    const { episodeid, start_day_month_abbr, category_description } = episode;
    return {
      episodeid,
      head: [start_day_month_abbr, category_description && t(category_description)].filter(Boolean).join(" · "),
      kind: getEpisodeKind(episode),
      name: getEpisodeName(episode),
      isNew: hasNewDocuments(this.KIV, episode),
      route: routeBuilders.episode(this.userid, episodeid, this.tag),
    };
  }

  override events() {
    return {
      ...super.events(),
      "click .js-manual-update": () =>
        showManualUpdateDialog(this.KIV, this.userid, () => this.trigger("dossier:manual_update")),
    };
  }
}

export class TagsView extends RecordViewBase {
  override template = "dossier-tagsview";

  constructor(
    KIV: Kiv,
    userid: string,
    private readonly groups: EpisodeTagGroup[],
  ) {
    super(KIV, userid);
  }

  override data() {
    const tags = this.groups.map(({ tag, episodes }) => ({
      label: parseTag(tag).label,
      new_document: episodes.some((episode) => hasNewDocuments(this.KIV, episode)),
      route: routeBuilders.tag(this.userid, tag),
    }));
    return { title: getDossierTitle(), tags };
  }
}
