// Times as the cards of what is watched and scheduled say them.

const DAY = 86_400_000;
export const DAYS: readonly string[] = ["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"];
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

export const twoDigits = (n: number): string => String(n).padStart(2, "0");
const dayName = (at: number) => DAYS[new Date(at).getDay()]!.slice(0, 3);

/** "09:05" */
export function timeOfDay(at: number): string {
  const date = new Date(at);
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}

/** A length of time: "45 s", "12 min", "2 h 5 m", "1 d 6 h". */
export function inWords(ms: number): string {
  const seconds = Math.max(0, Math.round(ms / 1000));
  if (seconds < 1) return "now";
  if (seconds < 90) return `${seconds} s`;
  const minutes = Math.round(seconds / 60);
  if (minutes < 60) return `${minutes} min`;
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? `${hours} h ${minutes % 60} m` : `${Math.floor(hours / 24)} d ${hours % 24} h`;
}

/** "Today", "Tomorrow", "Mon", "3 Feb" */
export function dayWord(at: number, now: number): string {
  const midnight = (time: number) => new Date(time).setHours(0, 0, 0, 0);
  // A day around a change of the clocks is shorter or longer.
  const days = Math.round((midnight(at) - midnight(now)) / DAY);
  if (days === 0) return "Today";
  if (days === 1) return "Tomorrow";
  const date = new Date(at);
  return days > 1 && days < 7 ? dayName(at) : `${date.getDate()} ${MONTHS[date.getMonth()]}`;
}

/** "today 18:00", "Thu 09:00", "3 Feb 09:00" */
export function nextLabel(at: number, now: number): string {
  const day = dayWord(at, now);
  const said = day === "Today" ? "today" : day === "Tomorrow" ? dayName(at) : day;
  return `${said} ${timeOfDay(at)}`;
}
