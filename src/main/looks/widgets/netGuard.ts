// Only the public internet may be loaded from for a widget, wherever its address's name leads.
import { lookup as systemLookup } from "node:dns/promises";
import { BlockList, isIP, isIPv4, type LookupFunction } from "node:net";

interface Address {
  address: string;
  family: number;
}

type Resolve = (host: string) => Promise<Address[]>;

const system: Resolve = (host) => systemLookup(host, { all: true });

/**
 * Looks a connection's name up. It connects to the very address given here, so a name can't lead elsewhere after it
 * was judged.
 */
export function guardedLookup(resolve: Resolve = system, { allowLocal = false } = {}): LookupFunction {
  async function find(host: string): Promise<Address[]> {
    const family = isIP(host);
    const found = family ? [{ address: host, family }] : await resolve(host);
    if (!found.length) throw new Error(`${host} leads nowhere.`);
    // One that mixes both would do what it likes with each connection.
    if (!allowLocal && !found.every(({ address }) => isPublicAddress(address))) {
      throw new Error(`${host} leads to a private or local address: only public sites may be loaded.`);
    }
    return found;
  }
  return (host, { all }, done) => {
    find(host).then(
      (found) => (all ? done(null, found) : done(null, found[0]!.address, found[0]!.family)),
      (error) => done(error, []),
    );
  };
}

const NOT_PUBLIC_V4 = [
  "0.0.0.0/8", // this network
  "10.0.0.0/8",
  "100.64.0.0/10", // shared by a provider's customers
  "127.0.0.0/8",
  "169.254.0.0/16", // link-local
  "172.16.0.0/12",
  "192.0.0.0/24", // protocol assignments
  "192.0.2.0/24", // documentation
  "192.168.0.0/16",
  "198.18.0.0/15", // benchmarks
  "198.51.100.0/24", // documentation
  "203.0.113.0/24", // documentation
  "224.0.0.0/3", // multicast, reserved, broadcast
];
const NOT_PUBLIC_V6 = [
  "::/127", // none, and loopback
  "100::/64", // discarded
  "2001::/32", // Teredo
  "2001:db8::/32", // documentation
  "fc00::/7", // private
  "fe80::/10", // link-local
  "ff00::/8", // multicast
];

function blockList(ranges: string[], family: "ipv4" | "ipv6"): BlockList {
  const list = new BlockList();
  for (const range of ranges) {
    const [net, prefix] = range.split("/") as [string, string];
    list.addSubnet(net, Number(prefix), family);
  }
  return list;
}

const blockedV4 = blockList(NOT_PUBLIC_V4, "ipv4");
const blockedV6 = blockList(NOT_PUBLIC_V6, "ipv6");

export function isPublicAddress(ip: string): boolean {
  if (isIPv4(ip)) return !blockedV4.check(ip, "ipv4");
  const parts = groups(ip);
  if (!parts) return false;
  const inside = embeddedV4(parts);
  return inside ? isPublicAddress(inside) : !blockedV6.check(ip, "ipv6");
}

/** The IPv4 address that an IPv6 one stands for: mapped, behind a translator (NAT64), or 6to4. */
function embeddedV4(parts: number[]): string | undefined {
  const [first, second, third] = parts as [number, number, number];
  const quad = (...pair: number[]) => pair.flatMap((group) => [group >> 8, group & 255]).join(".");
  const startsWith = (...start: number[]) => start.every((group, at) => parts[at] === group);
  if (startsWith(0, 0, 0, 0, 0, 0xffff) || startsWith(0x64, 0xff9b, 0, 0, 0, 0)) return quad(...parts.slice(6));
  return first === 0x2002 ? quad(second, third) : undefined;
}

/** The eight numbers of an IPv6 address; undefined for anything else. */
function groups(ip: string): number[] | undefined {
  // One with the name of a network card behind it is never public.
  if (isIP(ip) !== 6 || ip.includes("%")) return undefined;
  const whole = ip.replace(/[\d.]+$/, (tail) => {
    if (!tail.includes(".")) return tail;
    const [a, b, c, d] = tail.split(".").map(Number) as [number, number, number, number];
    return `${(a * 256 + b).toString(16)}:${(c * 256 + d).toString(16)}`;
  });
  const [before, after] = whole.split("::").map((side) => (side ? side.split(":") : [])) as [string[], string[]?];
  const missing = 8 - before.length - (after?.length ?? 0);
  return [...before, ...Array<string>(missing).fill("0"), ...(after ?? [])].map((group) => Number.parseInt(group, 16));
}
