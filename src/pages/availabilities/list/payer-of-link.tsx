/*
 * Offers a button that drops the insurance criteria from the current route and opens the search
 * page or the list with what is left.
 */
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { routeWith } from "../../../utilities/query.ts";
import { questions } from "../../../visit/answers.ts";

/** Leaves the insurance that only the address names, for the person's own or none. */
export function LeavePayerOfLink() {
  const KIV = useKiv();
  const leave = () => {
    // Each pass hands its shortened route to the next name. Without a current route, it starts
    // from an empty text.
    const route = questions.insurance.reduce((left, name) => routeWith(left, name, null), KIV.getCurrentRoute() ?? "");
    const page = KIV.config.isSearchWidgetCompulsory("insurances") ? "search" : "availabilities";
    KIV.changePage(page, route.replace("availabilities", page), { replace: true });
  };
  return (
    <>
      {" "}
      <button type="button" className="qv-link" onClick={leave}>
        {t("Kiv Pay Otherwise")}
      </button>
    </>
  );
}
