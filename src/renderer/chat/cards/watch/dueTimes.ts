// When something is due, as the cards of what is watched and scheduled say it.
import { daysBetween, twoDigits } from "../../../../shared/times";

/**
 * In the order of Date.getDay(), Sunday being 0; cronWords takes its day modulo 7, so 7 is Sunday
 * too.
 */
export const DAYS: readonly string[] = ["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"];
/**
 * Counted from 0 like Date.getMonth(), so cronWords subtracts 1 from cron's month.
 */
export const MONTHS: readonly string[] = [
  "Jan",
  "Feb",
  "Mar",
  "Apr",
  "May",
  "Jun",
  "Jul",
  "Aug",
  "Sep",
  "Oct",
  "Nov",
  "Dec",
];

const dayName = (at: number) => DAYS[new Date(at).getDay()]!.slice(0, 3);

/** "09:05" */
export function timeOfDay(at: number): string {
  const date = new Date(at);
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}

/** "Today", "Tomorrow", "Mon", "3 Feb" */
export function dayWord(at: number, now: number): string {
  const days = daysBetween(now, at);
  if (days === 0) return "Today";
  if (days === 1) return "Tomorrow";
  const date = new Date(at);
  // Stops at six days, as the seventh has today's weekday again. Past days also get a date.
  return days > 1 && days < 7 ? dayName(at) : `${date.getDate()} ${MONTHS[date.getMonth()]}`;
}

/** "today 18:00", "Thu 09:00", "3 Feb 09:00" */
export function nextLabel(at: number, now: number): string {
  const day = dayWord(at, now);
  // Tomorrow is named by its weekday here: on a Wednesday, 09:00 the next day is "Thu 09:00".
  const said = day === "Today" ? "today" : day === "Tomorrow" ? dayName(at) : day;
  return `${said} ${timeOfDay(at)}`;
}
