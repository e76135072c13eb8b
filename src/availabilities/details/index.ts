/** Who and where: the small pieces beside the free times. */
import "./details.css";

export { AreaDetails, isAreaDetailsVisible, OperatorAreaDetails } from "./area.tsx";
export { OperatorResourceHeader } from "./operator-resource-header.tsx";
export { AreaAvatar, ResourceAvatar, RowAvatar } from "./picture.tsx";
export { ActivityPriceLine, AvailabilityPrice } from "./price.tsx";
export { ResourceLanguages, ResourceNameLink, ResourceReviews } from "./resource.tsx";
