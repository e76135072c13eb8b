/*
 * Provides the frame shared by the service, place and bundle carts, and the control that adds
 * items to a cart. The frame draws the rows it is given and places its children below them, which
 * is where the add control goes. Neither keeps the cart or the open flag: callers pass rows,
 * handlers and isOpen, and a change reaches the screen when they render again.
 */
import { type ReactNode, useId } from "react";
import { UiButton, UiDialog, UiIcon, useIsMobilePage } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { UnavailableSelection } from "../cards/criterion-card.tsx";
import type { Criterion, CriterionItem, CriterionSelection } from "../criteria/criterion-types.ts";
import { CriterionSelector } from "../lists/criterion-selector.tsx";
import "./carts.css";

export interface CartRow {
  /**
   * Serves as the React key, so it must be unique within the list.
   */
  id: string;
  title: string;
  /**
   * The first row's value decides between an ordered and an unordered list, while each row draws
   * its number by its own value. Set it alike on all rows of a list.
   */
  isNumbered?: boolean;
  /** Why this service cannot be booked, or its price. */
  info?: ReactNode;
  e2eid?: string;
  /**
   * A row without this handler gets no delete button, as in a bundle.
   */
  onDelete?: () => void;
}

/** Focuses the first button of the criterion, because the clicked button was removed together with its row. */
const focusCriterion = (name: string) =>
  requestAnimationFrame(() => document.querySelector<HTMLElement>(`[data-criterion="${name}"] button`)?.focus());

interface CartListProps {
  criterion: Criterion;
  heading?: string;
  title: string;
  rows: CartRow[];
  children?: ReactNode;
}

/** Shows the selected services or locations as a list, in place of the criterion's card. */
export function CartList({ criterion, heading, title, rows, children }: CartListProps) {
  const id = useId();
  // An empty list has no first row and falls back to ul.
  const List = rows[0]?.isNumbered ? "ol" : "ul";
  return (
    <section className="criterion-card cart-list" data-criterion={criterion.name} aria-labelledby={id}>
      {heading && <strong className="cart-list__heading">{heading}</strong>}
      <h2 id={id} className="cart-list__title">
        {title}
      </h2>
      <List className="cart-list__rows">
        {rows.map((row, index) => (
          <li key={row.id} className="cart-list__row" data-e2eid={row.e2eid}>
            {row.isNumbered && (
              <span className="cart-list__number" aria-hidden="true">
                {index + 1}
              </span>
            )}
            <span className="cart-list__text">
              {row.title}
              {row.info && <span className="cart-list__info">{row.info}</span>}
            </span>
            {row.onDelete && (
              <button
                type="button"
                className="cart-list__delete"
                aria-label={t("KIV Cart Remove", [row.title])}
                onClick={() => {
                  row.onDelete?.();
                  // Runs after the deletion and waits for the next animation frame, so that React
                  // can draw the new state before the button is looked up. If no button is found,
                  // the focus is left alone.
                  focusCriterion(criterion.name);
                }}
              >
                <UiIcon name="TrashCanLight" color="primary" />
              </button>
            )}
          </li>
        ))}
      </List>
      <UnavailableSelection criterion={criterion} />
      {children}
    </section>
  );
}

/**
 * The name ends up in the test id, so areas gives "criterion-add-multiple-areas".
 */
export const AddButton = ({ onClick, children, name }: { onClick: () => void; children: ReactNode; name: string }) => (
  <div className="cart-add">
    <UiButton type="text" icon="CirclePlusSolid" onClick={onClick} e2eid={`criterion-add-multiple-${name}`}>
      {children}
    </UiButton>
  </div>
);

interface AddItemSelectorProps {
  criterion: Criterion;
  /** The items that can be added. */
  data: CriterionItem[];
  label: string;
  isOpen: boolean;
  setOpen: (isOpen: boolean) => void;
  add: (selection: CriterionSelection) => void;
}

/**
 * Shows a button that opens the list of items to add, and the list while it is open. Shows nothing if no item can be
 * added.
 */
export function AddItemSelector({ criterion, data, label, isOpen, setOpen, add }: AddItemSelectorProps) {
  const isMobile = useIsMobilePage();
  // Must stay below the hook, which has to run on each render even when there is nothing to add.
  if (data.length === 0) return null;
  // The selector works on a copy of the criterion that holds just the addable items, with no
  // answer and an empty cart. It therefore starts unanswered, and the real criterion stays as it
  // is.
  const list = (
    <CriterionSelector
      criterion={{ ...criterion, data, selected: null, cart: [] }}
      onSelect={add}
      onChosen={() => setOpen(false)}
    />
  );
  // On mobile the list opens in a full-screen dialog, so the button can stay in place beneath it.
  // Elsewhere the list takes the place of the button and brings its own way to cancel.
  return (
    <>
      {(isMobile || !isOpen) && (
        <AddButton name={criterion.name} onClick={() => setOpen(true)}>
          {label}
        </AddButton>
      )}
      {isMobile ? (
        <UiDialog open={isOpen} fullScreen title={label} onClose={() => setOpen(false)}>
          <div className="criterion-card__full">{list}</div>
        </UiDialog>
      ) : (
        isOpen && (
          <div className="cart-list__more">
            {list}
            <UiButton type="text" onClick={() => setOpen(false)}>
              {t("Cancel")}
            </UiButton>
          </div>
        )
      )}
    </>
  );
}
