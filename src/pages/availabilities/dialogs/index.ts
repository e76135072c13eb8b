export { BackToDefaultViewButton } from "./back-to-default-view.tsx";
export { LazyRescheduleDialog } from "./lazy-reschedule-dialog.tsx";
export { NeighbourSlotsDialog } from "./neighbour-slots-dialog.tsx";
export { RetryDialog } from "./retry-dialog.tsx";
export { SlotLockedDialog } from "./slot-locked-dialog.tsx";
