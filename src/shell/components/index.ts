/** Components and hooks that several pages share. The kit also exports `useBinaryFetch` and `withClickOutside`. */
export { useBinaryFetch } from "../../kit/use-binary-fetch.ts";
export { withClickOutside } from "../../kit/with-click-outside.tsx";
export { ConfirmActionDialog } from "./confirm-action-dialog.tsx";
export { ContentDialog } from "./content-dialog.tsx";
export { EmptyStateCard } from "./empty-state-card.tsx";
export { ErrorCard } from "./error-card.tsx";
export { FadeTransition, FadeTransition300 } from "./fade-transition.tsx";
export { LoaderEllipsis, SvgSpinner } from "./loaders.tsx";
export { PageBackButton, useHeaderBackButton, useHideBottomBar } from "./page-back-button.tsx";
export { SignInStepCard, useSecondsLeft } from "./sign-in-step-card.tsx";
