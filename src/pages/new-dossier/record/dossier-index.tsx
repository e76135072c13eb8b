import { useState } from "react";
import { UiButton, UiNotice, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { useHeaderBack } from "../../../shell/components/index.ts";
import { Page } from "../frame.tsx";
import { goBack } from "../guard.ts";
import { currentUser, useDossier } from "../store.ts";
import { useEpisodes } from "../use-episodes.ts";
import { EpisodeYearList } from "./episode-year-list.tsx";
import { TagList } from "./tag-list.tsx";
import { DossierUserSelector } from "./user-selector.tsx";

/** Stays until the next attempt has ended. */
function OutdatedNotice({ isOutdated, onRetry }: { isOutdated: boolean; onRetry: () => Promise<void> }) {
  const [isTrying, setIsTrying] = useState(false);
  const retry = async () => {
    setIsTrying(true);
    await onRetry();
    setIsTrying(false);
  };
  return (
    <div role="status">
      {(isOutdated || isTrying) && (
        <UiNotice type="warning">
          {t("Dossier Outdated")}{" "}
          <UiButton type="text" loading={isTrying} onClick={retry}>
            {t("Retry")}
          </UiButton>
        </UiNotice>
      )}
    </div>
  );
}

interface DossierIndexProps {
  show: "TIMELINE" | "TAGS" | "TAG";
  tagId: string;
}

export function DossierIndex({ show, tagId }: DossierIndexProps) {
  const KIV = useKiv();
  const person = useDossier(currentUser);
  const inView = useEpisodes(KIV.config.isDossierIntegrated(KIV), true);
  const hasTags = inView.episodes.some(({ tags }) => tags.length > 0);
  const leaveTag = () => goBack(KIV, () => KIV.trigger("new-dossier:showTags", person?.id));
  useHeaderBack(show === "TAG" ? leaveTag : undefined);
  return (
    <Page>
      <header>
        <h1>{t("Dossier Title")}</h1>
        <p className="qv-health__text">{t("Dossier Subtitle")}</p>
      </header>
      <DossierUserSelector label={t("Kiv Dossier Index Select User")} />
      <OutdatedNotice isOutdated={inView.isOutdated} onRetry={inView.fetchAgain} />
      {show === "TAGS" && hasTags ? (
        <TagList episodes={inView.episodes} />
      ) : (
        <EpisodeYearList {...inView} tagId={show === "TAG" ? tagId : ""} onLeaveTag={leaveTag} />
      )}
    </Page>
  );
}
