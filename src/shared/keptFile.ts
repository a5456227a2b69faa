/** A damaged file, and where it lies as it was. */
export interface KeptFile {
  file: string;
  kept: string;
}
