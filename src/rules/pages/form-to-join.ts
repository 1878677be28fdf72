import { plain, wants } from '#rules/pages/site-words'

/**
 * Whether a form is there for new members alone. What is nearest to it comes first: its button, then the heading above it, and the address. Where none
 * of them tells, it hangs on what else is there: “Get started” is for others where “Sign in” leads to another page.
 */
export function isToJoin(says: readonly string[], isElse = false): boolean {
  const first = says.map(plain).find((one) => signsIn.test(one) || wants.toJoin.test(one))
  return first === undefined ? isElse : !signsIn.test(first)
}
/** “Register or log in” is there for both. */
const signsIn = new RegExp(`(?<![a-z])${wants.toSignIn.source.slice(1)}`)
