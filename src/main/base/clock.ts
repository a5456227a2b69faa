/**
 * Now, for whatever measures a time span or an order: the computer's clock can be set back while the app runs. In ms, and
 * the same as the clock's time until then.
 */
export const steadyNow = (): number => performance.timeOrigin + performance.now();

/** Such a moment as the clock tells it now, to compare it with what others wrote down. */
export const onTheClock = (moment: number): number => Date.now() - (steadyNow() - moment);

/** The time zone of the place where the computer is. Node looks at it only as it starts, and as that variable changes. */
export function timeZone(): string {
  if (process.env.TZ === undefined) delete process.env.TZ;
  return Intl.DateTimeFormat().resolvedOptions().timeZone;
}
