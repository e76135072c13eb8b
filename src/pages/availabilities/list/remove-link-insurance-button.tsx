import { useKiv } from "../../../kit/index.ts";
import { CRITERIA_GROUPS } from "../../../scheduling/criteria.ts";
import { t } from "../../../translations/translator.ts";
import { getRouteWithCriterion } from "../../../utilities/query.ts";

/**
 * Removes the insurance of the link from the search. The patient's own insurance, or none, is used instead. If the
 * clinic requires an insurance, the search page opens, where the patient can choose one.
 */
export function RemoveLinkInsuranceButton() {
  const KIV = useKiv();
  const removeInsurance = () => {
    const route = CRITERIA_GROUPS.insurance.reduce(
      (remainingRoute, name) => getRouteWithCriterion(remainingRoute, name, null),
      KIV.getCurrentRoute() ?? "",
    );
    const page = KIV.config.isSearchWidgetCompulsory("insurances") ? "search" : "availabilities";
    KIV.changePage(page, route.replace("availabilities", page), { replace: true });
  };
  return (
    <>
      {" "}
      <button type="button" className="qv-link" onClick={removeInsurance}>
        {t("Kiv Pay Otherwise")}
      </button>
    </>
  );
}
