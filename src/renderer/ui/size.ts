const UNITS = ["KB", "MB", "GB", "TB"] as const;

/** What a file or folder takes on the disk, as people read it. */
export function sizeText(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  let value = bytes / 1024;
  let unit = 0;
  while (value >= 1000 && unit < UNITS.length - 1) {
    value /= 1024;
    unit++;
  }
  const whole = value >= 100 || (unit === 0 && value >= 10);
  return `${whole ? Math.round(value) : Number(value.toFixed(1))} ${UNITS[unit]}`;
}
