import { UiChip } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { useAvailabilities } from "../../../visit/store/index.ts";

interface OperatorResourceHeaderProps {
  name?: string;
  show?: boolean;
  resource_score?: number | string;
}

export function OperatorResourceHeader({ name, show, resource_score }: OperatorResourceHeaderProps) {
  const offersSponsored = useAvailabilities((state) => state.sponsoredResources.visible);
  if (empty(show)) return null;
  return (
    <div className="qv-slot-resource">
      <span className="qv-slot-name qv-slot-name--cut" title={name}>
        {name}
      </span>
      {offersSponsored && !empty(resource_score) && (
        <UiChip color="success_light" data={{ label: t("KIV Sponsored Tag"), color: "success" }} />
      )}
    </div>
  );
}
