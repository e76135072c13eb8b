export { DeferredRequestBanner } from "./deferred-request-banner.tsx";
export { NoAvailabilitiesCard } from "./no-availabilities-card.tsx";
export { AvailabilitiesTip, PriceTip, SlotConflictWarning } from "./tips.tsx";
