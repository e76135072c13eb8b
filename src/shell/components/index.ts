/** What the component pages share besides the kit. */
export { useBinaryFetch } from "../../kit/use-binary-fetch.ts";
export { withClickOutside } from "../../kit/with-click-outside.tsx";
export { ConfirmActionDialog } from "./confirm-action-dialog.tsx";
export { ContentDialog } from "./content-dialog.tsx";
export { FadeTransition, FadeTransition300 } from "./fade-transition.tsx";
export { FailedCard } from "./failed-card.tsx";
export { LoaderEllipsis, SvgSpinner } from "./loaders.tsx";
export { ScreenCard, useSecondsLeft } from "./screen-card.tsx";
export { StateCard } from "./state-card.tsx";
export { useHeaderBack, useHiddenBottomBar, WayBack } from "./way-back.tsx";
