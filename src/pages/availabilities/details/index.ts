/** Components for the doctor, location and price of a slot. */
import "./details.css";

export { isAreaDetailsVisible, OperatorAreaDetails } from "./area-details.tsx";
export { ActivityPriceLine } from "./availability-price.tsx";
export { ResourceAvatar, RowAvatar } from "./avatars.tsx";
export { ResourceNameLink } from "./resource-details.tsx";
export { RowDetails, useRowName } from "./row-details.tsx";
