import { plainly } from '#rules/pages/however-written'
import type { Sending } from '#rules/pages/read-request'
import { isKey } from '#rules/pages/site-words'
import { safely } from '#rules/text'

/**
 * Whether a request may tell what was chosen on a page before. A site may store the hour that was pressed, and its next page may book the table by fetching a
 * mere picture. So what a page fetches as it loads leaves unread only where it has nothing of what was pressed or typed (`chosen`), or stored by its pages
 * (`kept`).
 */
export function tellsChoice(
  { url, values, isNeeded }: Sending,
  chosen: readonly string[],
  kept: readonly string[],
): boolean {
  // Any value may stand for “19:00”, so all of these wait. Scripts and styles don't, since nothing is drawn without them: they only wait where they have its
  // name.
  if (chosen.length > 0 && values.length > 0 && !isNeeded) return true
  const [file = ''] = /[^/]*$/.exec(new URL(url).pathname)!
  const name = file.replace(/\.\w+$/, '')
  // Behind a press of “Search” comes “search.js”. Its name alone doesn't make it wait.
  const said = [...values.map(([field, value]) => value || field), ...(isNeeded && !/\d/.test(name) ? [] : [name])]
  const known = [...chosen, ...kept].map(inWords).filter(isAny)
  return said.some((one) => {
    const text = plainly(one)
    const own = inWords(text)
    // “2027-01-08T19:00” has the hour with more around it. What was stored may have more around it too.
    return isAny(own) && !isKey(text) && known.some((it) => it.includes(own) || own.includes(it))
  })
}
const isAny = (words: string) => words.trim() !== ''

/** “19:00” may be sent as “19-00”. */
const inWords = (text: string) =>
  ` ${safely(() => decodeURIComponent(text), text)
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+|(?<=\p{N})(?=\p{L})|(?<=\p{L})(?=\p{N})/gu, ' ')
    .trim()} `
