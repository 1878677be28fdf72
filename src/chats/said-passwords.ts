import { passwordsIn, strike } from '#rules/pages/typed-password'
import { extractUrls } from '#rules/pages/urls'

/**
 * Passwords that users have written into messages about a site. People type them in the page, and no model needs them. Those
 * of a file, a note or a program are meant to be used, and stay.
 */
const said = new Set<string>()
const most = 100

const isSignIn =
  /(?<!\p{L})(?:log[\s-]?in|logge|sign[\s-]?in|einloggen|anmelden|melde|inicia\p{L}* sesi[oó]n|connecte|accedi)(?!\p{L})/iu

/** With each message that comes, or is read again after a start. */
export function notePasswords(text: string): void {
  if (extractUrls(text).length === 0 && !isSignIn.test(text)) return
  for (const secret of passwordsIn(text)) said.add(secret)
  while (said.size > most) said.delete([...said][0]!)
}

export const withoutSaid = (text: string): string => (said.size > 0 ? strike(text, said) : text)
