/** Who and where: the small pieces beside the free times. */
import "./details.css";

export { isAreaDetailsVisible, OperatorAreaDetails } from "./area.tsx";
export { ResourceAvatar, RowAvatar } from "./picture.tsx";
export { ActivityPriceLine } from "./price.tsx";
export { ResourceNameLink } from "./resource.tsx";
export { RowTexts, useRowName } from "./row-texts.tsx";
