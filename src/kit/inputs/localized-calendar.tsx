import { Calendar, type CalendarProps, type DateValue, I18nProvider } from "react-aria-components";

/** A calendar in the page's language and calendar system, instead of the device's. */
export const LocalizedCalendar = <Day extends DateValue>(props: CalendarProps<Day>) => (
  <I18nProvider locale={document.documentElement.lang || "en"}>
    <Calendar {...props} />
  </I18nProvider>
);
