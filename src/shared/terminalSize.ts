/** On a smaller screen an agent's program draws neither its prompts nor its input box whole, and nobody can read them. */
export const LEAST_SIZE = { cols: 24, rows: 10 };
