import { expect, test } from "vitest";
import { chosenIn } from "./choices";

const DEFAULT = "and saved as your default for new sessions";

test.each([
  [`Set model to \`Sonnet 5.6\` ${DEFAULT}`, { model: "sonnet" }],
  ["Set model to `Haiku 5.5` for this session only", { model: "haiku" }],
  [`Set model to \`Fable 5.2\` ${DEFAULT} with \`medium\` effort`, { model: "fable", effort: "medium" }],
  [`Set model to \`Opus 5.6 (default)\` ${DEFAULT}`, { model: undefined }],
  [`Set model to \`Opus in plan mode, else Sonnet\` ${DEFAULT}`, { model: undefined }],
  ["Set effort level to low (saved as your default for new sessions): Quick", { effort: "low" }],
  ["Effort level set to auto", { effort: undefined }],
  ["Kept model as `Opus 5.6`", {}],
  [`Set model to \`opus-of-our-gateway\` ${DEFAULT}`, { model: undefined }],
  ["2.1.359: Answers with high effort come sooner", {}],
])("%s", (text, chosen) => {
  const confirmed = { kind: "note", id: "1", at: 0, text, event: "command" } as const;
  expect(chosenIn([confirmed])).toStrictEqual(chosen);
  expect(chosenIn([{ kind: "user", id: "1", at: 0, text }])).toStrictEqual({});
});
