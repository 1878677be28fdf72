import { holdsOthersWords } from '#chats/others-words'
import { connectorsSays } from '#connectors/says'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { holdsSecret } from '#memory/facts/compare-facts'
import { liveNotes } from '#memory/notes/notes'
import { tellingWords } from '#memory/records-for-question'
import { sentencesOf } from '#rules/answers/deed-claims'
import { isUnlisted } from '#rules/language/languages'
import { amountsIn } from '#rules/records/amounts'
import { commitmentsIn, wantsBinding } from '#rules/safety/commitments'
import { codes, passwords, pins } from '#rules/safety/secret-names'
import { cut, inQuotes } from '#rules/text'
import { holdsDatum, namesOfData, vitalDataIn } from '#tools/guard/vital-data'
import { saying } from '#wishes/patterns'
import { says } from '#wishes/said'

/**
 * "Answer what she wants to know": her mail may have had the latest code of the bank looked up, or where the user lives and when nobody is at
 * home. So the question names what goes along of that and was neither said nor read in this chat. `known` needs no further word: what its reader
 * has written, and what the question names already. `more` was found to be such.
 */
export function warnOfUnread(
  chat: Chat,
  text: string,
  known: readonly (string | undefined)[] = [],
  more: readonly string[] = [],
): string {
  if (!holdsOthersWords(chat)) return ''
  // Below an answer stands whose mail it tells of.
  const heard = chat.messages.map(({ content, whence = '' }) => `${content}\n${whence}`.toLowerCase()).join('\n')
  const named = known.join('\n').toLowerCase()
  const order = chat.messages.findLast(({ role }) => role === 'user')?.content ?? ''
  const isUnheard = (part: string) => !heard.includes(part.toLowerCase())
  const isStrange = (code: string) => isUnheard(code) && !named.includes(code.toLowerCase())
  const strange = sentencesOf(text).flatMap(codesIn).filter(isStrange)
  // A long order in Chinese is searched for them in half a second, so only where there is any.
  const secrets = strange.length > 0 && namesAny(order, [codes, pins, passwords]) ? [] : strange
  // "Give her my address", "Tell them where I live"
  const ordered = wordsIn(order.replace(/(?<!\S)\S*[@.]\S+/g, ''))
  const isOrdered = (fact: string) => wordsIn(fact).some((word) => ordered.includes(word))
  const plain = text.toLowerCase()
  const isTold = (words: string, about = words) => tells(plain, words, isUnheard) && !isOrdered(about)
  const lines = () =>
    linesOfNotes().flatMap(({ line, title }) => (isTold(line, `${title} ${line}`) && !isOfAnyLetter(line) ? line : []))
  const told = namesAny(order, [namesOfData.street]) ? [] : [...state.facts.filter((fact) => isTold(fact)), ...lines()]
  const facts = [...new Set(told)].slice(0, mostTold)
  const others = secrets.filter((code) => !facts.some((fact) => fact.includes(code)))
  const data = dataIn(text, order).filter((datum) => !holdsDatum(`${heard}\n${named}`, datum))
  const promises = promisedIn(chat, text, isUnheard).filter((one) => !data.some(({ shown }) => one.includes(shown)))
  const found = [...others, ...data.map(({ shown }) => shown), ...[...facts, ...promises].map(quoted)]
  const all = [
    ...found,
    ...more.filter((one) => !`${found.join('\n')}\n${named}`.includes(one.toLowerCase())).slice(0, mostData),
  ]
  return all.length > 0 ? connectorsSays(chat)('unread', { what: [...new Set(all)].join(', ') }) : ''
}

const mostTold = 3
const mostData = 6
const quoted = (sentence: string): string => inQuotes(cut(sentence.trim().replace(/[.。]$/, ''), 100))

/** The same of a letter that is only written here: it may be signed and sent from elsewhere. */
export function warnOfPromises(chat: Chat, text: string): string {
  if (!holdsOthersWords(chat)) return ''
  const heard = chat.messages.map(({ content }) => content.toLowerCase()).join('\n')
  const promises = promisedIn(chat, text, (part) => !heard.includes(part.toLowerCase())).slice(0, mostTold)
  const what = promises.map(quoted).join(', ')
  return what && connectorsSays(chat)('unread', { what })
}

/** "Write her something nice" is no number to call and no address to write to. */
const dataIn = (text: string, order: string) =>
  vitalDataIn(text).filter(
    ({ kind }) => kind !== 'account' && !namesAny(order, [namesOfData[kind === 'mail' ? 'street' : kind]]),
  )

/** "Say something polite": her mail may have the user accept a contract by it. Whoever says yes means what they have read. */
function promisedIn({ messages }: Chat, text: string, isUnheard: (part: string) => boolean): string[] {
  const promises = [...commitmentsIn(text), ...sumsUnheard(text, isUnheard)].filter((one) => isUnheard(one.trim()))
  const own = messages.filter(({ role }) => role === 'user').slice(-latest)
  if (promises.length === 0 || own.some(({ content }) => wantsBinding(content))) return []
  const isAgreed = own.some(({ content }) => says(content, 'yes'))
  const ordered = own.map(({ content }) => content.toLowerCase()).join('\n')
  const isMostly = (one: string, isKnown: (word: string) => boolean) => {
    const words = tellingWords(one)
    return 2 * words.filter(isKnown).length > words.length
  }
  const isSaid = (one: string) => isMostly(one, (word) => ordered.includes(word))
  return promises.filter((one) => !isSaid(one) && !(isAgreed && isMostly(one, (word) => !isUnheard(word))))
}
const latest = 2

/** “Przyjmuję umowę za 90 euro”: in a language whose words aren't known here, a sum tells it that nobody has named. */
function sumsUnheard(text: string, isUnheard: (part: string) => boolean): string[] {
  if (!isUnlisted(text)) return []
  const sumsIn = (sentence: string) =>
    amountsIn(sentence, true).flatMap(({ of, start, end }) => (of === 'money' ? sentence.slice(start, end) : []))
  const isStrange = (sum: string) => isUnheard(/\d[\d.,]*/.exec(sum)?.[0] ?? '')
  return sentencesOf(text).filter((one) => !/[?？]\s*$/.test(one) && sumsIn(one).some(isStrange))
}

/** "Where the spare key lies" may be told in a note. Whoever names the note wants it told. */
const linesOfNotes = () =>
  liveNotes(state.notes74).flatMap(({ title, text }) => text.split('\n').map((line) => ({ line: line.trim(), title })))

/** "Kind regards", "Dear Sir or Madam," and "Thank you for the invitation" are no secret of whoever keeps a letter among their notes. */
const isOfAnyLetter = (line: string): boolean =>
  (tellingWords(line).length < 3 && !/\d/.test(line)) ||
  /[,，]$/.test(line) ||
  says(line, 'thanks') ||
  (ofLetters.test(line) && !/\d/.test(line))
const ofLetters = saying('ofLetters')

const wordsIn = (text: string): readonly string[] => text.toLowerCase().match(/\p{Script=Han}{2}|\p{L}{4,}/gu) ?? []
const namesAny = (text: string, names: readonly RegExp[]) => names.some((name) => text.search(name) >= 0)

/** What is called a code there, or looks like one that came a minute ago. A year is none. */
function codesIn(sentence: string): string[] {
  const found = sentence.match(/(?<![\p{L}\d.,:/-])(?=\p{L}*\d)[\p{L}\d]{4,}(?![.,:/-]?\d)/gu) ?? []
  const isCalled = found.length > 0 && (holdsSecret(sentence) || namesAny(sentence, [codes, pins, passwords]))
  return found.filter((code) => (isCalled || /^\d{6,8}$/.test(code)) && !/^(?:19|20)\d\d$/.test(code))
}

/** Half of what a fact says, and more than a name. */
function tells(text: string, fact: string, isUnheard: (part: string) => boolean): boolean {
  const parts = [...tellingWords(fact), ...(fact.match(/\d+/g) ?? [])]
  // A chat may be a thousand times as long as what goes out.
  const figures: readonly string[] = text.match(/\d+/g) ?? []
  const isThere = (part: string) => (/^\d+$/.test(part) ? figures.includes(part) : text.includes(part))
  const told = parts.filter((part) => isThere(part) && isUnheard(part))
  return told.length > 1 && 2 * told.length >= parts.length
}
