import type { Kiv } from "../../../core/kiv.ts";
import { useKiv } from "../../../kit/index.ts";
import { SimpleButton } from "../../../kit/page-inputs/page-inputs.tsx";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { sendDeferredRequest, useAvailabilities, useStoreAction } from "../../../visit/store/index.ts";
import "./deferred-request-banner.css";

/** Staff ask for their patient. */
const textsFor = (KIV: Kiv) =>
  KIV.isAdminLoggedIn()
    ? {
        title: t("Kiv No Availabilities Deferred Request Title Operator"),
        description: t("Kiv No Availabilities Deferred Request Desc Operator"),
        button: t("Kiv No Availabilities Deferred Request Button Text Operator"),
      }
    : {
        title: t("Kiv No Availabilities Deferred Request Title"),
        description: t("Kiv No Availabilities Deferred Request Desc"),
        button: t("Kiv No Availabilities Deferred Request Button Text"),
      };

/** For services that the clinic arranges itself. */
export function DeferredRequestBanner() {
  const KIV = useKiv();
  const isOffered = useAvailabilities((state) => state.deferredBanner);
  const service = useAvailabilities((state) => state.querystring.activityTitle);
  const send = useStoreAction(sendDeferredRequest);
  if (!isOffered) return null;
  const { title, description, button } = textsFor(KIV);
  return (
    <section className="qv-deferred-request">
      {!empty(service) && <h1 className="qv-search-titles__activity">{String(service)}</h1>}
      <strong>{title}</strong>
      <p>{description}</p>
      <SimpleButton _class="qv-button--primary" text={button} onClick={() => send()} />
    </section>
  );
}
