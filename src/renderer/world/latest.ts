/** Remembers what something was last drawn from. Texts made of it in every frame would be most of what a frame leaves behind. */
export class Latest {
  private values: readonly unknown[] = [];

  /** Whether one of them is another than the last time. */
  differs(...values: readonly unknown[]): boolean {
    const before = this.values;
    let i = 0;
    while (i < values.length && values[i] === before[i]) i++;
    if (i === values.length && i === before.length) return false;
    this.values = values;
    return true;
  }
}
