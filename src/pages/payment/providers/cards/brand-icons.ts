/*
 * Registers the card, PayPal and chevron icons as a side effect of being imported. It exports
 * nothing, so a module needs only a bare import of it.
 */
import {
  faCcAmex,
  faCcDinersClub,
  faCcDiscover,
  faCcJcb,
  faCcMastercard,
  faCcVisa,
  faPaypal,
} from "@fortawesome/free-brands-svg-icons";
import { faChevronRight, faCreditCard } from "@fortawesome/free-solid-svg-icons";
import { registerIcons } from "../../../../shell/icon-classes.ts";

registerIcons({
  "cc-amex": faCcAmex,
  "cc-diners-club": faCcDinersClub,
  "cc-discover": faCcDiscover,
  "cc-jcb": faCcJcb,
  "cc-mastercard": faCcMastercard,
  "cc-visa": faCcVisa,
  paypal: faPaypal,
  "credit-card-front": faCreditCard,
  "card-chevron": faChevronRight,
});
