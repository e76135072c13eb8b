import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { addRoutes } from "../../screen/index.ts";
import { unavailableView } from "../../shell/unavailable.ts";

/** Until patients can pay here, the page says so and leads to the appointment, which is booked all the same. */
export function register(KIV: Kiv): void {
  KIV.registerSubApp({ name: "PaymentApp", page: "payment" });

  const show = (resid?: Id | null, userid?: Id | null) =>
    KIV.executeAction("PaymentApp", () => {
      KIV.mainRegion.show(
        unavailableView(KIV, {
          title: "Kiv Payment Title",
          backLabel: resid ? "Kiv Payment To Appointment" : "Kiv Appointments",
          onBack: () => (resid ? KIV.goToPrintReservation(resid, userid ?? undefined) : KIV.goToMyReservations()),
        }),
      );
    });

  KIV.addInitializer(() => addRoutes({ "payment/pay/:resid(/userid/:userid)": show, "payment(/*path)": () => show() }));
}
