import { type Price, showPrice } from "../../../core/formats/money.ts";
import { UiButton, UiIcon } from "../../../kit/index.ts";
import { safeMarkup } from "../../../kit/markup.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { serviceName } from "../../../utilities/service-name.ts";
import type { CartEntry, Criterion } from "../criteria/types.ts";
import { removeCart } from "../store/carts.ts";
import { useSearch, useSearchState } from "../store/context.ts";
import { CartList } from "./cart-list.tsx";

/** A price is certain once the insurance is known. */
const hasPrice = ({ price, isHiddenPriceByInsurance }: CartEntry, insuranceFirstPosition: boolean): boolean =>
  insuranceFirstPosition && wholeNumber(price) > 0 && empty(isHiddenPriceByInsurance);

/** What a set of services holds. */
export function BundlePanel({ criterion }: { criterion: Criterion }) {
  const search = useSearch();
  const cart = useSearchState((state) => state.multipleCart.cart);
  const bundle = useSearchState((state) => state.bundle);
  const insuranceFirstPosition = useSearchState(({ criteria }) => criteria[0]?.name === "insurances");

  const rows = cart.map((entry) => {
    const reason = empty(entry.bundle_error) ? "" : t(entry.bundle_msg ?? "");
    const price = hasPrice(entry, insuranceFirstPosition) ? showPrice(search.KIV, entry.price as Price) : "";
    return {
      id: entry.activityid,
      title: serviceName(entry),
      isNumbered: true,
      e2eid: `bundle-${entry.typologyid}-${entry.activityid}`,
      info: (reason || price) && (
        <>
          <UiIcon name="CircleInfoSolid" color={reason ? "danger" : "primary"} />
          {[reason, price].filter(Boolean).join("\u00a0")}
        </>
      ),
    };
  });
  const heading = bundle ? serviceName(bundle) : criterion.selectedTitle;
  return (
    <CartList criterion={criterion} heading={heading} title={t("KIV Bundle Cart Includes")} rows={rows}>
      {!empty(bundle?.description) && (
        // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned where it is inserted
        <div className="criterion-card__notice" dangerouslySetInnerHTML={safeMarkup(bundle?.description ?? "")} />
      )}
      <div className="cart-add">
        <UiButton type="text" icon="XmarkSolid" onClick={() => removeCart(search)} e2eid="bundle-delete">
          {t("KIV Bundle Remove")}
        </UiButton>
      </div>
    </CartList>
  );
}
