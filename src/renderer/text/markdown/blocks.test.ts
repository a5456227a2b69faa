import { expect, it } from "vitest";
import { endsInFence } from "./blocks";

it.each([
  ["```mermaid\nflowchart", true],
  ["```mermaid\nflowchart\n```", false],
  ["```mermaid\nflowchart\n``", true],
  ["````md\n```\ninner\n```", true],
  ["````md\n```\ninner\n````\nafter", false],
  ["~~~\n```\n~~~", false],
  ["1. first\n   ```sh\n   ls", true],
  ["- ```sh\n  ls\n  ```", false],
  ["> ```sh\n> ls\n> ```", false],
  ["```one line``` and on", false],
  ["words", false],
])("%j breaks off inside a block: %s", (text, open) => expect(endsInFence(text)).toBe(open));
