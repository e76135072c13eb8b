/*
 * Builds the page that shows one person's record. It loads the episodes once through useEpisodes
 * and hands that state to either the tag list or the year list, with the person selector and a
 * notice about stale data above them. The view is picked from the show prop together with the tags
 * found in the loaded episodes.
 */
import { useState } from "react";
import { UiButton, UiNotice, useKiv } from "../../../kit/index.ts";
import { useHeaderBackButton } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { goBack } from "../guard.ts";
import { Page } from "../page-components.tsx";
import { getRecordOwner, useDossier } from "../store.ts";
import { useEpisodes } from "../use-episodes.ts";
import { EpisodeYearList } from "./episode-year-list.tsx";
import { TagList } from "./tag-list.tsx";
import { DossierUserSelector } from "./user-selector.tsx";

/** Shows that the list is outdated, until a retry succeeds. */
function OutdatedNotice({ isOutdated, onRetry }: { isOutdated: boolean; onRetry: () => Promise<void> }) {
  const [isRetrying, setIsRetrying] = useState(false);
  const retry = async () => {
    setIsRetrying(true);
    await onRetry();
    setIsRetrying(false);
  };
  // The status element stays mounted while its content comes and goes, because screen readers
  // announce changes inside a live region that already exists. The notice also stays during a
  // retry, so its button can show the loading state even if isOutdated is already false.
  return (
    <div role="status">
      {(isOutdated || isRetrying) && (
        <UiNotice type="warning">
          {t("Dossier Outdated")}{" "}
          <UiButton type="text" loading={isRetrying} onClick={retry}>
            {t("Retry")}
          </UiButton>
        </UiNotice>
      )}
    </div>
  );
}

/**
 * The tagId counts only when show is "TAG"; in the other modes the year list receives an empty
 * string and shows all episodes.
 */
interface DossierIndexProps {
  show: "TIMELINE" | "TAGS" | "TAG";
  tagId: string;
}

export function DossierIndex({ show, tagId }: DossierIndexProps) {
  const KIV = useKiv();
  const person = useDossier(getRecordOwner);
  const episodesState = useEpisodes(KIV.config.isDossierIntegrated(KIV), true);
  // Without tags, "TAGS" falls back to the year list, which also brings the spinner, the error
  // card and the empty state that the tag list lacks.
  const hasTags = episodesState.episodes.some(({ tags }) => tags.length > 0);
  const leaveTag = () => goBack(KIV, () => KIV.trigger("new-dossier:showTags", person?.id));
  // The hook is called in every mode, as React requires, and gets undefined where there is no tag
  // to leave.
  useHeaderBackButton(show === "TAG" ? leaveTag : undefined);
  return (
    <Page>
      <header>
        <h1>{t("Dossier Title")}</h1>
        <p className="qv-health__text">{t("Dossier Subtitle")}</p>
      </header>
      <DossierUserSelector label={t("Kiv Dossier Index Select User")} />
      <OutdatedNotice isOutdated={episodesState.isOutdated} onRetry={episodesState.fetchAgain} />
      {show === "TAGS" && hasTags ? (
        <TagList episodes={episodesState.episodes} />
      ) : (
        <EpisodeYearList {...episodesState} tagId={show === "TAG" ? tagId : ""} onLeaveTag={leaveTag} />
      )}
    </Page>
  );
}
