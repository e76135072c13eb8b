import type { Kiv } from "../../../core/kiv.ts";
import { joinClasses } from "../../../kit/element-props.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { type Availability, isHiddenArea } from "../../../scheduling/slot.ts";
import { empty } from "../../../utilities/emptiness.ts";

/**
 * False if the location is hidden, or if the clinic has set `show_default_area`, because a clinic with only one
 * location does not have to name it everywhere.
 */
export const isAreaDetailsVisible = (KIV: Kiv, slot: Pick<Availability, "isHiddenArea">): boolean =>
  !isHiddenArea(KIV, slot) && empty(KIV.config.getInstanceShowDefaultArea());

interface AreaFields {
  areaTitle?: string;
  address?: string;
  city?: string;
  /** Text with its unit, such as "1.2 km". */
  distance?: string;
  isHiddenArea?: number | string;
}

interface AreaDetailsLayoutProps {
  title?: string;
  isTitleBold?: boolean;
  address?: string;
  distance?: string;
}

const AreaDetailsLayout = ({ title, isTitleBold, address, distance }: AreaDetailsLayoutProps) => (
  <div className="qv-slot-detail">
    <UiIcon name="LocationDotSolid" size="medium" />
    <div>
      <div className={joinClasses(isTitleBold && "qv-slot-detail__title")}>{title}</div>
      {address && <div>{address}</div>}
      {distance && <div>{distance}</div>}
    </div>
  </div>
);

const joinAddress = (...parts: (string | undefined)[]) => parts.filter((part) => !empty(part)).join(", ");

export function AreaDetails(props: AreaFields & { isMobile?: boolean }) {
  const { areaTitle, address, city, distance, isMobile } = props;
  const KIV = useKiv();
  if (!isAreaDetailsVisible(KIV, props)) return null;
  const line = isMobile || !empty(address) ? joinAddress(address, city) : "";
  return <AreaDetailsLayout title={areaTitle} isTitleBold address={line} distance={distance} />;
}

interface OperatorAreaDetailsProps extends AreaFields {
  showResource?: boolean;
  isMobile?: boolean;
}

/** Shows the address only if the doctor's name is hidden, because the location is then the most important detail. */
export function OperatorAreaDetails(props: OperatorAreaDetailsProps) {
  const { areaTitle, address, city, distance, showResource, isMobile } = props;
  const KIV = useKiv();
  if (isHiddenArea(KIV, props)) return null;
  return (
    <AreaDetailsLayout
      title={areaTitle}
      isTitleBold={!showResource && !isMobile}
      address={showResource ? "" : joinAddress(address, city)}
      distance={distance}
    />
  );
}
