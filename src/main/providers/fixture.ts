// The app's side of an event source for tests: an app that forbids nothing, and allows nothing without asking.
import type { BoundKeys, EventOptions, ScreenIo } from "./provider";

const ignore = () => {};

export const plainApp: EventOptions = {
  agentForToken: () => null,
  onEvent: ignore,
  onHooks: ignore,
  onPermission: ignore,
  onPermissionSettled: ignore,
  onStatus: ignore,
  onPlanWritten: ignore,
  onTranscript: ignore,
  onUsage: ignore,
  onPrices: ignore,
  onReadings: ignore,
  onToolInput: ignore,
  onToolUse: ignore,
  onToolFailed: ignore,
  isAllowed: () => false,
  blockEdit: () => null,
  mayWriteUnasked: () => false,
  mustAskPerson: async () => false,
  approvedCommand: () => null,
  onCompact: ignore,
  reminderFor: () => null,
  callerIsProgram: async () => false,
};

/** The keys of somebody who has changed none. */
export const usualKeys = async (): Promise<BoundKeys> => ({
  submit: "\r",
  nextMode: "\x1b[Z",
  stop: "\x1b",
  stopAgents: "\x18\x0b",
});

/** A program as it is on a busy machine: each key takes its time. */
export function late(io: ScreenIo, byMs: number): ScreenIo {
  const keys: { at: number; key: string }[] = [];
  let now = 0;
  return {
    ...io,
    write: (key) => void keys.push({ at: now + byMs, key }),
    async sleep(ms) {
      now += ms;
      while (keys[0] && keys[0].at <= now) io.write(keys.shift()!.key);
    },
  };
}
