/*
 * Chooses which component displays a criterion, and switches between them as the selection
 * changes. Services and locations have their own views, because they can hold several items; other
 * criteria go straight to the plain card. Both views derive the form from the search state on each
 * render and keep in local state only what the user is doing at the moment: adding another item or
 * typing an address.
 */
import { useEffect, useState } from "react";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { OperatorAddressChooser } from "../address/operator-address-chooser.tsx";
import { MultipleActivityCart } from "../carts/activity-cart.tsx";
import { canAddAnotherService, getAddableAreas } from "../carts/addable-items.ts";
import { MultipleAreaCart } from "../carts/area-cart.tsx";
import { BundlePanel } from "../carts/bundle-panel.tsx";
import { AddButton } from "../carts/cart-list.tsx";
import { CRITERION_ADDRESS_AREA, MANUAL_CART } from "../criteria/constants.ts";
import { hasSelection, isLocationCriterion } from "../criteria/criterion-helpers.ts";
import { noSelectionItem } from "../criteria/criterion-items.ts";
import { type Criterion, isGroupedItem, isPreviousAreas } from "../criteria/criterion-types.ts";
import { useSearch, useSearchState } from "../store/search-context.ts";
import { selectCriterion } from "../store/select-criterion.ts";
import { addToCart } from "../store/service-cart.ts";
import { CriterionCard } from "./criterion-card.tsx";

/**
 * Shows a criterion in the form that fits its selection: one item, several items, a bundle of services, or an address.
 */
export function CriterionView({ criterion }: { criterion: Criterion }) {
  if (criterion.name === "activities") return <ServiceCriterionView criterion={criterion} />;
  return isLocationCriterion(criterion.name) ? (
    <LocationCriterionView criterion={criterion} />
  ) : (
    <CriterionCard criterion={criterion} />
  );
}

function ServiceCriterionView({ criterion }: { criterion: Criterion }) {
  const search = useSearch();
  const { cart, mode } = useSearchState((state) => state.multipleCart);
  const [isAdding, setAdding] = useState(false);
  const { selected } = criterion;
  // A filled cart takes precedence over the plain card. Its mode decides whether the user can edit
  // it as a list or sees a bundle.
  if (cart.length > 0) {
    return mode === MANUAL_CART ? (
      <MultipleActivityCart criterion={criterion} isAdding={isAdding} setAdding={setAdding} />
    ) : (
      <BundlePanel criterion={criterion} />
    );
  }
  // A second service is offered only if the settings allow several, the search has no prescription
  // code, and the selected service can be combined with another.
  const canAdd =
    search.settings.allowsSeveralActivities &&
    empty(search.searchObject.get("prescription_code")) &&
    isGroupedItem(selected) &&
    canAddAnotherService(criterion, selected.subItem);
  // Moves the selected service into the cart first, because the cart view appears only when the
  // cart is not empty. `isAdding` then tells that view that another service is being added.
  const startCart = () => {
    if (!isGroupedItem(selected)) return;
    addToCart(search, selected);
    setAdding(true);
  };
  return (
    <CriterionCard criterion={criterion}>
      {canAdd && (
        <AddButton name={criterion.name} onClick={startCart}>
          {t("KIV Multiple Add Button")}
        </AddButton>
      )}
    </CriterionCard>
  );
}

function LocationCriterionView({ criterion }: { criterion: Criterion }) {
  const search = useSearch();
  const { settings } = search;
  const { name, labels, cart, selected, prevSelection, hasFetched } = criterion;
  const [isAdding, setAdding] = useState(false);
  // Evaluated only on the first render. With `startsWithAddress` and nothing selected, the field
  // opens if `prevSelection` is null or holds an empty list of areas; with two previous areas the
  // normal card is shown.
  const [isTypingAddress, setTypingAddress] = useState(
    () =>
      search.shouldOpenAddressInput ||
      (settings.startsWithAddress &&
        !hasSelection(criterion) &&
        (isPreviousAreas(prevSelection) ? prevSelection.values.length === 0 : prevSelection === null)),
  );
  // The request to open the field counts once. The state above has already taken it over, so
  // clearing it does not close the field.
  useEffect(() => {
    search.shouldOpenAddressInput = false;
  }, [search]);

  const selectedArea = name === "areas" ? cart[0] : selected;
  const address =
    selectedArea && !isGroupedItem(selectedArea) && selectedArea.id === CRITERION_ADDRESS_AREA
      ? selectedArea.address
      : undefined;
  // A selected address keeps the field open even if `isTypingAddress` is false, for example when
  // the page opens with that address.
  if (hasFetched && (address || (isTypingAddress && !selectedArea))) {
    // Needs both steps: resetting only the flag would leave a selected address in place, and the
    // address field with it.
    const backToAreaCriterion = () => {
      setTypingAddress(false);
      selectCriterion(search, name, noSelectionItem(labels.notCompulsoryPlaceholder), "");
    };
    // An address without a text is passed as "", not undefined, because the chooser fills in the
    // patient's address when the value is undefined.
    return (
      <OperatorAddressChooser
        criterion={criterion}
        value={address && (address.localization ?? "")}
        backToAreaCriterion={backToAreaCriterion}
      />
    );
  }

  const canAdd =
    name === "areas" && settings.allowsSeveralAreas && cart.length > 0 && getAddableAreas(criterion).length > 0;
  // Two or more areas always appear as a list. A single area does so only while the user is adding
  // another and one is left to add.
  if (cart.length > 1 || (canAdd && isAdding)) {
    return <MultipleAreaCart criterion={criterion} isAdding={isAdding} setAdding={setAdding} />;
  }
  // Also clears a selected place, because the field opens for typing only while no area is
  // selected.
  const showAddressInput = () => {
    setTypingAddress(true);
    if (selectedArea) selectCriterion(search, name, noSelectionItem(labels.notCompulsoryPlaceholder), "");
  };
  return (
    <CriterionCard criterion={criterion} onEnterAddress={showAddressInput}>
      {canAdd && (
        <AddButton name={name} onClick={() => setAdding(true)}>
          {t("KIV Multiple Area Add Button")}
        </AddButton>
      )}
    </CriterionCard>
  );
}
