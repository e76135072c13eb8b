import type { Activity } from "./activities.ts";

/** One service for each online payment method that the app supports. */
export const servicesPerPaymentMethod: [activityid: string, title: string, method: string, more?: Partial<Activity>][] =
  [
    ["901", "Nutrition advice", "braintree"],
    ["902", "Sleep consultation", "braintree-3d"],
    ["903", "Hearing test", "paymill"],
    ["904", "Lung function test", "paypal-pro"],
    ["905", "Bone density scan", "cartasi"],
    ["906", "Posture analysis", "redsys"],
    ["907", "Allergy skin test", "ingenico"],
    ["908", "Stop-smoking session", "transbank"],
    ["909", "Diabetes check", "adyen"],
    ["910", "Stress check", "ppplus"],
    ["911", "Vaccination review", "getnet"],
    ["912", "Memory check", "conektaHosted"],
    ["913", "Balance check", "conektaEmbedded", { payment: 2 }],
    ["914", "Foot check", "conekta"],
    ["915", "Voice check", "paypal"],
  ];
