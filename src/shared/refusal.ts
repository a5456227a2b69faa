/** An error whose message is one sentence for the person: shown as it stands, never logged as a fault. */
export class Refusal extends Error {
  override readonly name = "Refusal";
}
