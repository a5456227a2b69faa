/** Performs a request and says so, with its answer, then looks at the work again; whether it worked. */
export type Act = (word: string, request: () => Promise<unknown>) => Promise<boolean>;
