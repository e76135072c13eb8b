/*
 * Picks the view for one search criterion: the services criterion gets its own card, location
 * criteria get the place card, and the rest get the plain criterion card. Both special cards start
 * from the plain one and give way to a cart view once the answers held in the search store call
 * for it. The flag for an open add list lives here, above the cart views, so it survives the
 * change from card to cart. The place card can also give way to an address chooser, which has
 * priority over its cart.
 */
import { useEffect, useState } from "react";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { OperatorAddressChooser } from "../address/operator-address-chooser.tsx";
import { MultipleActivityCart } from "../carts/activity-cart.tsx";
import { areasToAdd, canAddService } from "../carts/addable.ts";
import { MultipleAreaCart } from "../carts/area-cart.tsx";
import { BundlePanel } from "../carts/bundle-panel.tsx";
import { AddButton } from "../carts/cart-list.tsx";
import { CRITERION_ADDRESS_AREA, MANUAL_CART } from "../criteria/constants.ts";
import { noSelectionItem } from "../criteria/items.ts";
import { isAnswered, isLocation } from "../criteria/keys.ts";
import { type Criterion, isPair, isWantedAreas } from "../criteria/types.ts";
import { addToCart } from "../store/carts.ts";
import { useSearch, useSearchState } from "../store/context.ts";
import { selectCriterion } from "../store/selection.ts";
import { CriterionCard } from "./criterion-card.tsx";

/** A question as it is answered: by one answer, by several, by a set of services or by an address. */
export function QuestionCard({ criterion }: { criterion: Criterion }) {
  if (criterion.name === "activities") return <ServiceCard criterion={criterion} />;
  return isLocation(criterion.name) ? <PlaceCard criterion={criterion} /> : <CriterionCard criterion={criterion} />;
}

function ServiceCard({ criterion }: { criterion: Criterion }) {
  const search = useSearch();
  const { cart, mode } = useSearchState((state) => state.multipleCart);
  const [isAdding, setAdding] = useState(false);
  const { selected } = criterion;
  // A filled cart replaces the plain card, and its mode tells a cart filled by hand from a bundle.
  // The hooks stay above this return because React needs them in the same order on each render.
  if (cart.length > 0) {
    return mode === MANUAL_CART ? (
      <MultipleActivityCart criterion={criterion} isAdding={isAdding} setAdding={setAdding} />
    ) : (
      <BundlePanel criterion={criterion} />
    );
  }
  // The answer must be a group and service pair, and canAddService must find at least one other
  // service to join it. If the chosen service is the only combinable one in the list, no button
  // appears.
  const canAdd =
    search.settings.allowsSeveralActivities &&
    empty(search.searchObject.get("prescription_code")) &&
    isPair(selected) &&
    canAddService(criterion, selected.subItem);
  const begin = () => {
    // The button is shown only for a pair, but TypeScript does not carry that check into this
    // closure.
    if (!isPair(selected)) return;
    addToCart(search, selected);
    setAdding(true);
  };
  return (
    <CriterionCard criterion={criterion}>
      {canAdd && (
        <AddButton name={criterion.name} onClick={begin}>
          {t("KIV Multiple Add Button")}
        </AddButton>
      )}
    </CriterionCard>
  );
}

function PlaceCard({ criterion }: { criterion: Criterion }) {
  const search = useSearch();
  const { settings } = search;
  const { name, labels, cart, selected, prevSelection, hasFetched } = criterion;
  const [isAdding, setAdding] = useState(false);
  // The initializer runs on the first render only, so later changes to the settings or the earlier
  // answer do not open the address field. An earlier wish with an empty values list counts as no
  // wish, just like null.
  const [isTyping, setTyping] = useState(
    () =>
      search.opensAddress ||
      (settings.startsWithAddress &&
        !isAnswered(criterion) &&
        (isWantedAreas(prevSelection) ? prevSelection.values.length === 0 : prevSelection === null)),
  );
  // The request to open the address counts once: the initializer above reads it, and this effect
  // clears it after the render, so a place card mounted later does not open the address again.
  useEffect(() => {
    search.opensAddress = false;
  }, [search]);

  // The areas criterion keeps its answers in its cart, other locations in selected.
  const answer = name === "areas" ? cart[0] : selected;
  const address = answer && !isPair(answer) && answer.id === CRITERION_ADDRESS_AREA ? answer.address : undefined;
  if (hasFetched && (address || (isTyping && !answer))) {
    // Closing the field is not enough, because an address answer alone would keep the chooser
    // open. The answer is therefore reset too.
    const backToAreaCriterion = () => {
      setTyping(false);
      selectCriterion(search, name, noSelectionItem(labels.notCompulsoryPlaceholder), "");
    };
    return (
      <OperatorAddressChooser
        criterion={criterion}
        value={address && (address.localization ?? "")}
        backToAreaCriterion={backToAreaCriterion}
      />
    );
  }

  const canAdd = name === "areas" && settings.allowsSeveralAreas && cart.length > 0 && areasToAdd(criterion).length > 0;
  // Two places show the cart in any case. A single place shows it only while another is being
  // added, so closing the list with one place brings the plain card back.
  if (cart.length > 1 || (canAdd && isAdding)) {
    return <MultipleAreaCart criterion={criterion} isAdding={isAdding} setAdding={setAdding} />;
  }
  // Typing an address takes the place of the answer that there was.
  const typeAddress = () => {
    setTyping(true);
    if (answer) selectCriterion(search, name, noSelectionItem(labels.notCompulsoryPlaceholder), "");
  };
  return (
    <CriterionCard criterion={criterion} onAddress={typeAddress}>
      {canAdd && (
        <AddButton name={name} onClick={() => setAdding(true)}>
          {t("KIV Multiple Area Add Button")}
        </AddButton>
      )}
    </CriterionCard>
  );
}
