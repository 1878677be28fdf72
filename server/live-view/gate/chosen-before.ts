import { plainly } from '#rules/pages/however-written'
import type { Sending } from '#rules/pages/read-request'
import { isKey } from '#rules/pages/site-words'
import { safely } from '#rules/text'

/**
 * An hour that was chosen on one page may be kept in the browser, and the next page takes the table by a mere picture. So what a page asks for as it comes
 * goes unread only where it tells nothing of what was pressed or typed (`chosen`), or kept by its pages (`kept`).
 */
export function tellsChoice(
  { url, values, isNeeded }: Sending,
  chosen: readonly string[],
  kept: readonly string[],
): boolean {
  // “19:00” may be told as any number. Of scripts and styles only what is called so waits, since nothing is drawn without them.
  if (chosen.length > 0 && values.length > 0 && !isNeeded) return true
  const [file = ''] = /[^/]*$/.exec(new URL(url).pathname)!
  const name = file.replace(/\.\w+$/, '')
  // Behind “Search” comes “search.js”, and its page says nothing without.
  const said = [...values.map(([field, value]) => value || field), ...(isNeeded && !/\d/.test(name) ? [] : [name])]
  const known = [...chosen, ...kept].map(inWords).filter(isAny)
  return said.some((one) => {
    const text = plainly(one)
    const own = inWords(text)
    // “2027-01-08T19:00” has the hour among others, and so may what was kept.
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
