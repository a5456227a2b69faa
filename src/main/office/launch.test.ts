/*
 * Checks how the proxy exceptions from both spellings merge into one list without repeats, where a
 * star replaces the rest.
 */
import { expect, test } from "vitest";
import { pastProxy } from "./launch";

test.each([
  [{}, "127.0.0.1"],
  [{ NO_PROXY: "localhost, .corp", no_proxy: "localhost" }, "localhost,.corp,127.0.0.1"],
  [{ no_proxy: "127.0.0.1" }, "127.0.0.1"],
  [{ NO_PROXY: "*" }, "*"],
])("the office is reached past the person's proxy: %o", (env, list) => {
  expect(pastProxy(env)).toEqual({ NO_PROXY: list, no_proxy: list });
});
