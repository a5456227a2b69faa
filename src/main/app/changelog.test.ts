/*
 * Checks that one version's notes come out trimmed and with plain line ends, without their
 * neighbours' text.
 */
import { expect, test } from "vitest";
import { changelogSection } from "./changelog";

const TEXT = `# Changes\r
## [Unreleased]
- soon
## [1.2.0] - 2026-01-02\r
\r
- one\r
### Fixed
- two

## [1.1.0]
[link]: https://example.com
## [1.0.0]
first
[1.0.0]: https://example.com
`;

test("finds one version's notes", () => {
  expect(changelogSection(TEXT, "v1.2.0")).toEqual({
    version: "1.2.0",
    date: "2026-01-02",
    body: "- one\n### Fixed\n- two",
  });
  expect(changelogSection(TEXT, "1.0.0")).toEqual({ version: "1.0.0", body: "first" });
  // 1.1.0 has a heading, but a link definition follows at once, which leaves no notes.
  for (const none of ["UNRELEASED", "1.1.0", "1.2", "3"]) expect(changelogSection(TEXT, none), none).toBeUndefined();
});
