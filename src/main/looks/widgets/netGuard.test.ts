/*
 * Tests the guard in two steps: first `isPublicAddress` on bare addresses, then `guardedLookup`
 * with a made-up resolver, so no name is really looked up. The tables keep to the edges of the
 * blocked ranges and to IPv6 forms that carry an IPv4 address.
 */
import type { LookupAddress } from "node:dns";
import { expect, test } from "vitest";
import { guardedLookup, isPublicAddress } from "./netGuard";

test.each([
  ["just outside private ranges", ["172.15.255.255", "172.32.0.0", "100.63.255.255", "198.20.0.0", "223.255.255.255"]],
  ["public IPv6", ["2606:4700::1111", "2001:1::1", "::ffff:8.8.8.8", "::FFFF:808:808", "64:ff9b::8.8.8.8"]],
  ["6to4 of a public address", ["2002:808:808::1"]],
])("%s is public", (_, ips) => {
  // Comparing the wrongly judged addresses with an empty list makes a failure name them.
  expect(ips.filter((ip) => !isPublicAddress(ip))).toEqual([]);
});

// The IPv6 forms are judged by what they hold: 2002:a00:1:: carries a00 and 1, which is 10.0.0.1.
test.each([
  ["private, shared and local IPv4", ["0.1.2.3", "10.0.0.1", "127.0.0.1", "169.254.169.254", "192.168.1.1"]],
  ["the ends of ranges", ["172.16.0.0", "172.31.255.255", "100.64.0.0", "100.127.255.255", "198.19.0.0", "224.0.0.0"]],
  ["reserved IPv4", ["192.0.0.8", "192.0.2.1", "198.51.100.1", "203.0.113.1", "255.255.255.255"]],
  ["IPv6 that leads nowhere public", ["::", "::1", "fc00::1", "fdff::1", "fe80::1", "febf::1", "ff02::1", "100::1"]],
  ["IPv6 for documents and tunnels", ["2001:db8::1", "2001::1", "2001:0:1::"]],
  ["a private address in other clothes", ["::ffff:10.0.0.1", "::ffff:a00:1", "64:ff9b::127.0.0.1", "2002:a00:1::"]],
  ["what is no address", ["fe80::1%eth0", "1::2::3", "1:2:3:4:5:6:7:8:9", "12345::", "::1.2.3.256", "example.org", ""]],
])("%s is not public", (_, ips) => {
  expect(ips.filter(isPublicAddress)).toEqual([]);
});

/** What a connection would get for a name that leads to these addresses. */
const look = (addresses: string[], all: boolean, allowLocal = false) =>
  new Promise<unknown>((done) => {
    const found = addresses.map((address) => ({ address, family: 4 }));
    const lookup = guardedLookup(async () => found, { allowLocal });
    lookup("site.org", { all }, (error, address: string | LookupAddress[]) => done(error?.message ?? address));
  });

test("a name leads to the public addresses it was judged by, or nowhere", async () => {
  expect(await look(["8.8.8.8", "8.8.4.4"], false)).toBe("8.8.8.8");
  expect(await look(["8.8.8.8", "8.8.4.4"], true)).toHaveLength(2);
  expect(await look([], true)).toBe("site.org leads nowhere.");
  const refused = "site.org leads to a private or local address: only public sites may be loaded.";
  // One private address among public ones refuses the whole name, even though the first would have
  // been fine.
  expect(await look(["8.8.8.8", "10.0.0.1"], false)).toBe(refused);
  expect(await look(["10.0.0.1"], false, true)).toBe("10.0.0.1");
});
