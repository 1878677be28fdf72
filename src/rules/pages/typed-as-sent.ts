import { replaceTags } from '#rules/html-tags'
import { root } from '#rules/pages/deed-facts'
import type { Press } from '#rules/pages/press'
import { aPress, holds, isMadeUp, letters, type Sending } from '#rules/pages/read-request'
import { named, plain, readsAsWords } from '#rules/pages/site-words'
import { cut, oneLine } from '#rules/text'

type Pair = Press['filled'][number]

/**
 * Many a field makes something else of what is typed there, such as a whole box of one bottle, at once or only when its form is sent. The
 * user agrees to what the site gets, so that is what they are told.
 */
export function asSent(pair: Pair, it: Sending, press: Press): Pair[] {
  const [name, text] = pair
  const fields = press.page.elements?.filter((one) => nameOf(one) === name && isInForm(one, press)) ?? []
  // The page was read before the latest text was typed, or chosen in a list.
  const isRead = !(press.isTyping || press.label === text) || press.filled.at(-1) !== pair
  const shown = fields.find(({ value }) => value)?.value ?? ''
  const isChanged =
    isRead &&
    shown !== '' &&
    !fields.some(
      ({ value = '' }) =>
        endsOf(value).every((end, _, ends) => isSame(end, text, ends.length > 1)) && hasCents(value) === hasCents(text),
    )
  const isSent = it.method === aPress || it.values.length === 0 || it.values.some(([, value]) => isSame(value, shown))
  if (isChanged && isSent) return [[name, shown]]
  const begun = press.isTyping ? undefined : beginningOf(text, it)
  if (begun) return [[name, begun]]
  const own = it.values.filter(([field, value]) => value && isCalled(field, name))
  const [other] = own.some(([, value]) => isSame(value, text)) ? [] : own
  // "ort=8001" may well be Zurich.
  if (other && isNumber(other[1]) === isNumber(text)) {
    // A list sends a sign for what stands there, such as "k" for “Cleaning, 30 €”. But behind “Standard” it may say "gold".
    const isListed = fields.some(({ type, value = '' }) => type === 'select-one' && isSame(value, text, false))
    if (!isListed || isNumber(text)) return [[name, other[1]]]
    return readsAsWords(other[1]) ? [pair, other] : [pair]
  }
  if (fields.length === 0 || !isCount(text) || holds(it, text)) return [pair]
  // However the site calls it: one of the numbers that it gets has taken the place of this one.
  const isTyped = (value: string) => press.filled.some(([, typed]) => isSame(value, typed))
  const counts = it.values.filter(([field, value]) => isCount(value) && !isMadeUp(field, value) && !isTyped(value))
  return counts.length > 0 ? counts : [pair]
}

/** Many a page sends only as much of a message as it has room for. An address may go out in several pieces, and none of it is left out. */
function beginningOf(text: string, { values }: Sending): string | undefined {
  const sent = values.map(([, value]) => value)
  const begun = sent.find((value) => value.length >= 10 && value.length < text.length && text.startsWith(value))
  const rest = letters(text.slice(begun?.length))
  return sent.some((value) => value !== begun && letters(value) !== '' && rest.includes(letters(value)))
    ? undefined
    : begun
}

export const isInForm = ({ form }: { form?: string }, press: Press): boolean =>
  !press.form || !form || form === press.form

/** As whoever has typed something there calls it. */
const nameOf = ({ text }: { text: string }) => cut(oneLine(text), 60)
const isCalled = (field: string, name: string) =>
  root(name) !== '' && root(field) === root(name) && !named.secret.test(plain(field))

/** Of a long text only its ends were read. */
const endsOf = (value: string) => (value.length < 500 ? [value] : value.split(' … '))

/**
 * A long text may have marks around it, and be cut where only a part of it was read. With a word or a digit more or less it is another one: “Seestrasse 5” and
 * “Seestrasse 50, Horgen”, or “for Ann, not for Ben” in a field that holds twelve letters.
 */
function isSame(value: string, text: string, mayBePart = true): boolean {
  const [one, other] = [letters(replaceTags(value, () => ' ')), letters(text)]
  if (one === other || (isNumber(text) && Number(value) === Number(text))) return true
  return mayBePart && !isNumber(text) && one.length > 3 && other.includes(one)
}
/** Many a field drops the comma of “1,50”, and makes 150 of it. */
const hasCents = (text: string) => /\d[.,]\d\d$/.test(text) && Number(text.slice(-2)) > 0
const isNumber = (text: string) => /^\p{Nd}+$/u.test(letters(text))
const isCount = (text: string) => /^\d{1,4}$/.test(text)
