import { SimpleButton } from "../../../kit/page-inputs/page-inputs.tsx";
import { t } from "../../../phrases/translator.ts";
import { serviceName } from "../../../utilities/service-name.ts";
import { sendDeferredRequest, useAvailabilities, useStoreAction } from "../../../visit/store/index.ts";
import "./deferred-request-banner.css";

/** For services that the clinic arranges itself. */
export function DeferredRequestBanner() {
  const isOffered = useAvailabilities((state) => state.deferredBanner);
  const service = useAvailabilities((state) => serviceName(state.querystring));
  const send = useStoreAction(sendDeferredRequest);
  if (!isOffered) return null;
  return (
    <section className="qv-deferred-request">
      {service && <h1 className="qv-search-titles__activity">{service}</h1>}
      <strong>{t("Kiv No Availabilities Deferred Request Title")}</strong>
      <p>{t("Kiv No Availabilities Deferred Request Desc")}</p>
      <SimpleButton
        _class="qv-button--primary"
        text={t("Kiv No Availabilities Deferred Request Button Text")}
        onClick={() => send()}
      />
    </section>
  );
}
