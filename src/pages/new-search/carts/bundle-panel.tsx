/*
 * Draws a bundle in the same frame as the other carts, with its cleaned description and one button
 * that gives up the bundle as a whole. The rows carry no delete handler, so services cannot be
 * removed one by one. Beside each service stands its booking error, its price, or both.
 */
import { formatPrice, type PriceOrDescription } from "../../../core/formats/money.ts";
import { UiButton, UiIcon } from "../../../kit/index.ts";
import { sanitizeClinicHtml } from "../../../kit/sanitize-html.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { getServiceName } from "../../../utilities/service-name.ts";
import type { CartEntry, Criterion } from "../criteria/criterion-types.ts";
import { useSearch, useSearchState } from "../store/search-context.ts";
import { clearServiceCriterion } from "../store/service-cart.ts";
import { CartList } from "./cart-list.tsx";

/**
 * True if the service has a price that is not hidden, and the insurance is the first criterion. The price is final only
 * after the insurance was chosen.
 */
const canShowBundlePrice = ({ price, isHiddenPriceByInsurance }: CartEntry, insuranceFirstPosition: boolean): boolean =>
  insuranceFirstPosition && toInteger(price) > 0 && empty(isHiddenPriceByInsurance);

/** Shows the services of a bundle, with their prices or the reason why a service cannot be booked. */
export function BundlePanel({ criterion }: { criterion: Criterion }) {
  const search = useSearch();
  const cart = useSearchState((state) => state.multipleCart.cart);
  const bundle = useSearchState((state) => state.bundle);
  // Looks at the position of the insurance criterion, not at its answer. An empty criteria list
  // gives false, which hides the prices.
  const insuranceFirstPosition = useSearchState(({ criteria }) => criteria[0]?.name === "insurances");

  const rows = cart.map((entry) => {
    // The bundle_error field decides whether there is an error. A bundle_msg without it is not
    // shown.
    const bookingError = empty(entry.bundle_error) ? "" : t(entry.bundle_msg ?? "");
    // A price of 0 gives an empty string instead of a zero amount. If the error is empty as well,
    // info is falsy and CartList leaves out the icon and the text. If both are present, the error
    // comes first and sets the colour of the icon.
    const price = canShowBundlePrice(entry, insuranceFirstPosition)
      ? formatPrice(search.KIV, entry.price as PriceOrDescription)
      : "";
    return {
      id: entry.activityid,
      title: getServiceName(entry),
      isNumbered: true,
      e2eid: `bundle-${entry.typologyid}-${entry.activityid}`,
      info: (bookingError || price) && (
        <>
          <UiIcon name="CircleInfoSolid" color={bookingError ? "danger" : "primary"} />
          <span>{[bookingError, price].filter(Boolean).join("\u00a0")}</span>
        </>
      ),
    };
  });
  // Falls back to the title of the selected answer while the store holds no bundle.
  const heading = bundle ? getServiceName(bundle) : criterion.selectedTitle;
  return (
    <CartList criterion={criterion} heading={heading} title={t("KIV Bundle Cart Includes")} rows={rows}>
      {!empty(bundle?.description) && (
        <div
          className="criterion-card__notice"
          // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized
          dangerouslySetInnerHTML={sanitizeClinicHtml(bundle?.description ?? "")}
        />
      )}
      <div className="cart-add">
        <UiButton type="text" icon="XmarkSolid" onClick={() => clearServiceCriterion(search)} e2eid="bundle-delete">
          {t("KIV Bundle Remove")}
        </UiButton>
      </div>
    </CartList>
  );
}
