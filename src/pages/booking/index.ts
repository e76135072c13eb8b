export { showBookingSummary } from "./controller.tsx";
