import { t } from "../../../phrases/translator.ts";

const ROWS = [1, 2, 3];
const TIMES = [1, 2, 3, 4];

/** Stands where the doctors with their free times will stand, so that nothing moves when they come. */
export const SlotListPlaceholder = () => (
  <div className="qv-slot-placeholder" role="status" aria-label={t("Loading")}>
    {ROWS.map((row) => (
      <div key={row} className="qv-slot-placeholder__row">
        <div className="qv-slot-placeholder__picture" />
        <div className="qv-slot-placeholder__texts">
          <div />
          <div />
          <div />
        </div>
        <div className="qv-slot-placeholder__times">
          {TIMES.map((time) => (
            <div key={time} />
          ))}
        </div>
      </div>
    ))}
  </div>
);
