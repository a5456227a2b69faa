/** What the hour brings: a meal, a cup of coffee, cleaning at night. */
export type Ritual = "lunch" | "chai" | "night" | null;

export function ritualAt(hour: number, minute: number): Ritual {
  if (hour === 13) return "lunch";
  if (hour === 16 && minute < 30) return "chai";
  return hour >= 22 || hour < 5 ? "night" : null;
}
