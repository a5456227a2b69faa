import { call, tableTranslator, text } from "../shared/calls";

/** The chat's cards read Claude Code's own tool inputs, so nearly all of its calls pass unchanged. */
export const claudeCalls = tableTranslator({
  ScheduleWakeup: ({ stop, delaySeconds, reason, prompt, noop }) => {
    if (stop === true) return call.unschedule();
    const inSeconds = typeof delaySeconds === "number" && Number.isFinite(delaySeconds) ? delaySeconds : 0;
    return call.schedule({ inSeconds }, text(reason), text(prompt), { noop: noop === true });
  },
  CronCreate: ({ cron, recurring, prompt }) =>
    call.schedule({ cron: text(cron), repeat: recurring !== false }, "", text(prompt)),
  CronDelete: ({ id }) => call.unschedule(text(id)),
});
