/** What the user reads when a change ends before there is a file. */
export class Refusal extends Error {
  override name = 'Refusal'
}

export const unchanged = (name: string): Refusal =>
  new Refusal(
    `I read ${name} but the change didn’t land — it came back exactly as it was. Please say the change differently and I will try again.`,
  )
