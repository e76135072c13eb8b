import { Calendar, type CalendarProps, type DateValue, I18nProvider } from "react-aria-components";

/** A month that is read out in the page's language, and counted as its people count, whatever the device is set to. */
export const PageCalendar = <Day extends DateValue>(props: CalendarProps<Day>) => (
  <I18nProvider locale={document.documentElement.lang || "en"}>
    <Calendar {...props} />
  </I18nProvider>
);
