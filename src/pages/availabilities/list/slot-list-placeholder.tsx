import { t } from "../../../translations/translator.ts";

const ROW_KEYS = [1, 2, 3];
const SLOT_KEYS = [1, 2, 3, 4];

/** Reserves the space of the rows while they are loading, so that nothing moves when they appear. */
export const SlotListPlaceholder = () => (
  <div className="qv-slot-placeholder" role="status" aria-label={t("Loading")}>
    {ROW_KEYS.map((row) => (
      <div key={row} className="qv-slot-placeholder__row">
        <div className="qv-slot-placeholder__picture" />
        <div className="qv-slot-placeholder__texts">
          <div />
          <div />
          <div />
        </div>
        <div className="qv-slot-placeholder__times">
          {SLOT_KEYS.map((time) => (
            <div key={time} />
          ))}
        </div>
      </div>
    ))}
  </div>
);
