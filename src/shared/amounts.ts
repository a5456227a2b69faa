// How counts, money and sizes read. Each form stands here alone.

const oneDecimal = (value: number): number => Math.round(value * 10) / 10;

/** "12,345" */
export const grouped = (count: number): string => count.toLocaleString("en-US");

/** "1.2k", "12k", "1.3M" */
export function shortCount(count: number): string {
  if (count < 1000) return String(Math.round(count));
  if (count < 10_000) return `${oneDecimal(count / 1000)}k`;
  if (count < 999_500) return `${Math.round(count / 1000)}k`;
  return `${oneDecimal(count / 1_000_000)}M`;
}

/** What a workflow's run took stays in thousands: "1500k". */
export const formatTokens = (tokens: number): string =>
  tokens < 10_000 ? shortCount(tokens) : `${Math.round(tokens / 1000)}k`;

/** "$0.00", "$1,234.50" */
export const dollars = (usd: number): string => `$${usd.toFixed(2).replace(/\B(?=(\d{3})+\.)/g, ",")}`;

/** "$0", "$12.50" */
export const formatCost = (usd: number): string => (usd === 0 ? "$0" : dollars(usd));

/** A single call to a model often costs less than a cent. */
export const formatCallCost = (usd: number): string => (usd > 0 && usd < 0.01 ? `$${usd.toFixed(4)}` : formatCost(usd));

const UNITS = ["KB", "MB", "GB", "TB"] as const;

/** What a folder takes on the disk: "1.5 KB", "12.3 MB", "2 GB". */
export function sizeText(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  let value = bytes / 1024;
  let unit = 0;
  while (value >= 1000 && unit < UNITS.length - 1) {
    value /= 1024;
    unit++;
  }
  const whole = value >= 100 || (unit === 0 && value >= 10);
  return `${whole ? Math.round(value) : oneDecimal(value)} ${UNITS[unit]}`;
}

/** What one file takes: "2 KB", "3.0 MB". */
export function sizeWords(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  return bytes < 1024 ** 2 ? `${Math.round(bytes / 1024)} KB` : `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}
