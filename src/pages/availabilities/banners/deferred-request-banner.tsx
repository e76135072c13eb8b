import { SimpleButton } from "../../../kit/classic-inputs/classic-inputs.tsx";
import { sendDeferredRequest, useAvailabilities, useStoreAction } from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { getServiceName } from "../../../utilities/service-name.ts";
import "./deferred-request-banner.css";

/**
 * Offers to send a request to the clinic if the search has found no slots and the clinic accepts requests for this
 * service.
 */
export function DeferredRequestBanner() {
  const isOffered = useAvailabilities((state) => state.deferredBanner);
  const service = useAvailabilities((state) => getServiceName(state.querystring));
  const sendRequest = useStoreAction(sendDeferredRequest);
  if (!isOffered) return null;
  return (
    <section className="qv-deferred-request">
      {service && <h1 className="qv-search-titles__activity">{service}</h1>}
      <strong>{t("Kiv No Availabilities Deferred Request Title")}</strong>
      <p>{t("Kiv No Availabilities Deferred Request Desc")}</p>
      <SimpleButton
        _class="qv-button--primary"
        text={t("Kiv No Availabilities Deferred Request Button Text")}
        onClick={() => sendRequest()}
      />
    </section>
  );
}
