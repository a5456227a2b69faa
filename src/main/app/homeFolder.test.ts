/*
 * Runs manifest texts through `homeDirName`; what can't be used must give the default, without
 * throwing.
 */
import { expect, test } from "vitest";
import { homeDirName } from "./homeFolder";

test("takes the home folder's name from the manifest only when it is a plain one", () => {
  // In the case with `a\\n` the parsed name ends in a real line break, which `$` doesn't overlook
  // here.
  const cases: [string, string][] = [
    ['{"qmHome":".quill-beta"}', ".quill-beta"],
    ['{"qmHome":"quill_2"}', "quill_2"],
    ['{"qmHome":"../x"}', ".quillmoor"],
    ['{"qmHome":"..x"}', ".quillmoor"],
    ['{"qmHome":"a/b"}', ".quillmoor"],
    ['{"qmHome":"a\\n"}', ".quillmoor"],
    ["{}", ".quillmoor"],
    ["not JSON", ".quillmoor"],
  ];
  for (const [manifest, name] of cases) expect(homeDirName(manifest), manifest).toBe(name);
});
