import { useKiv } from "../../../kit/index.ts";
import { WayBack } from "../../../shell/components/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { ListHeader } from "../../../visit/grouping/rows.ts";
import { COMPARED_VIEW, handleBackButton, useAvailabilities, useStoreAction } from "../../../visit/store/index.ts";

interface TitlesProps {
  header: ListHeader;
}

const Titles = ({ header: { typologyTitle, activityTitle, insurance_title, insuranceid } }: TitlesProps) => (
  <div className="qv-search-titles__texts">
    <div className="qv-search-titles__typology">{typologyTitle}</div>
    <h1 className="qv-search-titles__activity">{activityTitle}</h1>
    {!empty(insurance_title) && (
      <div className="qv-search-titles__insurance" data-e2eid={`current-insurance-ava-${insuranceid}`}>
        {insurance_title}
      </div>
    )}
  </div>
);

export function SearchTitles({ header }: TitlesProps) {
  const KIV = useKiv();
  const goBack = useStoreAction(handleBackButton);
  const hasWayBack = useAvailabilities(
    (state) => state.currentAvailabilitiesView !== COMPARED_VIEW || state.comparedAvailabilities.emptyAvailabilities,
  );
  if (KIV.isFromKEZ111()) return null;
  return (
    <div className="qv-search-titles">
      {hasWayBack && <WayBack onClick={() => goBack()} />}
      <Titles header={header} />
    </div>
  );
}

export function MobileSearchTitles({ header }: TitlesProps) {
  const KIV = useKiv();
  if (KIV.isFromKEZ111()) return null;
  return (
    <div className="qv-search-titles qv-search-titles--mobile">
      <Titles header={header} />
    </div>
  );
}
