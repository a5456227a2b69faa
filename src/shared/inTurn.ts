/** Does one job after the other, in the order in which they came. */
export interface InTurn {
  <T>(job: () => Promise<T> | T): Promise<T>;
  /** Settles when all jobs until now are over. */
  rest(): Promise<unknown>;
}

/** A queue of jobs. One that fails tells who asked for it, and holds nobody up. */
export function inTurn(): InTurn {
  let last: Promise<unknown> = Promise.resolve();
  const take = <T>(job: () => Promise<T> | T): Promise<T> => {
    const turn = last.then(job);
    last = turn.catch(() => {});
    return turn;
  };
  return Object.assign(take, { rest: () => last });
}

/** A queue for each place. */
export function inTurnAt() {
  const lines = new Map<string, InTurn>();
  const take = <T>(place: string, job: () => Promise<T> | T): Promise<T> => {
    const line = lines.get(place) ?? inTurn();
    lines.set(place, line);
    return line(job);
  };
  return Object.assign(take, { rest: () => Promise.all([...lines.values()].map((line) => line.rest())) });
}
