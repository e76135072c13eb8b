import type { Clinic } from "../kernel/clinic.ts";
import { catalogue } from "./catalogue.ts";

const isGeneratedService = (activityid: string) => activityid.length > 4;

/**
 * Changes the number of services that the clinic offers, for performance measurements. Adds generated services to the
 * normal ones, which are never removed.
 */
export const setServiceCount = (clinic: Clinic, count: number): void => {
  const clinicCatalogue = catalogue(clinic);
  const originalServices = clinicCatalogue.activities.filter((service) => !isGeneratedService(service.activityid));
  const templates = originalServices.filter((service) => !service.hidden && !service.byRequest);
  const generatedServices = Array.from({ length: Math.max(0, count - originalServices.length) }, (_, position) => {
    const template = templates[position % templates.length];
    if (!template) throw new Error("The clinic has no service to go by.");
    return {
      ...structuredClone(template),
      activityid: String(10_001 + position),
      activityTitle: `${template.activityTitle} ${Math.floor(position / templates.length) + 2}`,
    };
  });
  clinicCatalogue.activities = [...originalServices, ...generatedServices];
};
