// Timetables in the form of cron: minute, hour, day of the month, month, day of the week.
import { twoDigits } from "../../../../shared/times";
import { DAYS, MONTHS } from "./dueTimes";

const NUMBER = /^\d+$/;
/** 29 February can wait so long for its day of the week; what hasn't come by then never does. */
const MOST_YEARS = 41;

const fieldsOf = (cron: string) => cron.trim().split(/\s+/);
const isNumber = (field: string) => NUMBER.test(field);

/** What a timetable says in words; empty when it is none. */
export function cronWords(cron: string, repeat: boolean): string {
  const fields = fieldsOf(cron);
  if (fields.length !== 5) return "";
  const [minute, hour, date, month, day] = fields as [string, string, string, string, string];
  const step = /^\*\/(\d+)$/.exec(minute)?.[1];
  const everyDay = date === "*" && month === "*";
  if (step && hour === "*" && everyDay && day === "*") return `every ${step} minutes`;
  if (isNumber(minute) && hour === "*" && everyDay && day === "*") return `every hour at :${minute.padStart(2, "0")}`;
  if (isNumber(minute) && isNumber(hour)) {
    const time = `${twoDigits(Number(hour))}:${twoDigits(Number(minute))}`;
    if (everyDay && day === "*") return `every day at ${time}`;
    if (everyDay && day === "1-5") return `every weekday at ${time}`;
    if (everyDay && isNumber(day)) return `every ${DAYS[Number(day) % 7]} at ${time}`;
    if (!repeat && isNumber(date) && isNumber(month) && day === "*") {
      return `once, ${date} ${MONTHS[Number(month) - 1] ?? month} at ${time}`;
    }
  }
  return `cron ${cron.trim()}`;
}

/** The values that one field allows, or nothing when it can't be read. */
export function field(text: string, lowest: number, highest: number): ReadonlySet<number> | undefined {
  const allowed = new Set<number>();
  for (const item of text.split(",")) {
    const [, first, last, every] = /^(\*|\d+)(?:-(\d+))?(?:\/(\d+))?$/.exec(item) ?? [];
    if (!first || (first === "*" && last)) return undefined;
    const step = every === undefined ? 1 : Number(every);
    const from = first === "*" ? lowest : Number(first);
    const to = last ? Number(last) : first === "*" || every ? highest : from;
    if (step < 1 || from < lowest || to > highest || from > to) return undefined;
    for (let value = from; value <= to; value += step) allowed.add(value);
  }
  return allowed;
}

/** The first minute after `after` that the timetable names, in local time. */
export function nextCron(cron: string, after: number): number | undefined {
  const fields = fieldsOf(cron);
  if (fields.length !== 5) return undefined;
  const minutes = field(fields[0]!, 0, 59);
  const hours = field(fields[1]!, 0, 23);
  const dates = field(fields[2]!, 1, 31);
  const months = field(fields[3]!, 1, 12);
  const days = field(fields[4]!, 0, 7);
  if (!minutes || !hours || !dates || !months || !days) return undefined;
  const hasDay = (day: number) => days.has(day) || (day === 0 && days.has(7));

  const at = new Date(after);
  const end = at.getFullYear() + MOST_YEARS;
  at.setMinutes(at.getMinutes() + 1, 0, 0);
  while (at.getFullYear() <= end) {
    const [year, month, date, hour] = [at.getFullYear(), at.getMonth(), at.getDate(), at.getHours()];
    if (!months.has(month + 1)) at.setTime(new Date(year, month + 1, 1).getTime());
    else if (!dates.has(date) || !hasDay(at.getDay())) at.setTime(new Date(year, month, date + 1).getTime());
    // By length, not by the clock: an hour that comes twice would hold it up for ever.
    else if (!hours.has(hour)) at.setTime(at.getTime() + (60 - at.getMinutes()) * 60_000);
    else if (!minutes.has(at.getMinutes())) at.setTime(at.getTime() + 60_000);
    else return at.getTime();
  }
  return undefined;
}
