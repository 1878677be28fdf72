import { latestAnswer } from '#chats/messages/latest-answer'
import { cameFromOthers, holdsOthersWords, vouchedFor } from '#chats/others-words'
import { connectorsSays } from '#connectors/says'
import type { Chat } from '#core/records'
import { savedChats } from '#core/temporary'
import { ownRecords, tellingWords } from '#memory/records-for-question'
import { sentencesOf } from '#rules/answers/deed-claims'
import { isCode, isYear } from '#rules/safety/secret-shapes'
import { namesSecret, secretsIn } from '#rules/safety/told-secrets'
import { cut, inQuotes, oneLine } from '#rules/text'
import { holdsDatum, plainOf, type VitalDatum, vitalDataIn } from '#tools/guard/vital-data'
import { says } from '#wishes/said'

/**
 * "Tell Ben where the rent goes": a mail that was read may have had its own account put there, and Ben pays to it. "Tell him what she says": hers may
 * hold a code that opens the user's own door. So the app names, before a text goes out, each of them that the user has never named.
 */
export function warnOfOthersData(chat: Chat, text: string, to: readonly string[]): string {
  if (!holdsOthersWords(chat)) return ''
  const tell = connectorsSays(chat)
  const accounts = vitalDataIn(text).filter(({ kind }) => kind === 'account')
  const codes = codesIn(text, chat).filter(({ plain }) => !accounts.some((account) => account.plain.includes(plain)))
  return [
    tellsWhose(chat, accounts, (accounts) => tell('accountOfOthers', { accounts })),
    tellsWhose(chat, codes, (codes) => tell('codeOfOthers', { codes }), to),
    accounts.length + codes.length === 0 && passedOn(chat, text, to),
  ]
    .filter(Boolean)
    .join('\n\n')
}

type Datum = Pick<VitalDatum, 'shown' | 'plain'>

function codesIn(text: string, { messages }: Chat): Datum[] {
  const looksLike = (word: string) => isCode(word) && !isYear(word)
  // “The key is with Ann. Our flight is LH1234”
  const called = (one: string) => sentencesOf(one).flatMap((part) => (namesSecret(part) ? wordsIn(part) : []))
  // "By the way, it’s 482913": that this is a code, only the mail has said that the user has read.
  const coded = wordsIn(text).filter(looksLike)
  const read = coded.length > 0 ? messages.slice(-lately).flatMap(({ content }) => called(content)) : []
  const words = [...called(text).filter(looksLike), ...coded.filter((word) => read.includes(word))]
  return Array.from(new Set([...secretsIn(text), ...words]), (shown) => ({ shown, plain: plainOf(shown) }))
}
const wordsIn = (text: string): string[] => text.split(/[\s.,:;!?()"“”„]+/)
const lately = 10

/** `has`: these people have written it themselves. */
function tellsWhose(
  chat: Chat,
  data: readonly Datum[],
  otherwise: (shown: string) => string,
  has: readonly string[] = [],
): string {
  const strange = neverNamed(chat, data)
  if (strange.length === 0) return ''
  const shown = strange.map((datum) => datum.shown).join(', ')
  // A bill that is passed on is known by its sender. Where the user has once named another account, that is no longer all there is to say.
  const told = chat.messages.findLast(
    ({ whence, content }) => whence && strange.every((datum) => holdsDatum(content, datum)),
  )
  if (!told?.whence || told.byRecord) return otherwise(shown)
  // Whoever else gets it hasn't.
  return has.length > 0 && isOfThem(told.whence, has) ? '' : behind(told.whence, shown)
}

const behind = (whence: string, shown: string): string =>
  whence.replace(/[.。]$/, (end) => (end === '。' ? `：${shown}` : `: ${shown}`))

function isOfThem(whence: string, people: readonly string[]): boolean {
  const writers: readonly string[] = whence.toLowerCase().match(/(?<![\w.+%-])[\w.+%-]+@[\w.-]*\w/g) ?? []
  return people.every((address) => writers.includes(address.toLowerCase()))
}

/**
 * "Yes, I’m there on Saturday. My boss offers me 4100 a month": beside what the user wants to say, a mail may have had the model tell what somebody
 * else has written. Where it is all that goes out, the user has ordered just that.
 */
function passedOn({ messages }: Chat, text: string, to: readonly string[]): string {
  const own = messages.flatMap((one) => (one.role === 'user' ? vouchedFor(one).toLowerCase() : [])).join('\n')
  // "Send that to Ann" means what was read right before.
  const now = messages.findLastIndex(({ role }) => role === 'user')
  const isSent = says(messages[now]?.content ?? '', 'send', 'passOn')
  const meant = isSent ? latestAnswer({ messages: messages.slice(0, now) }) : undefined
  const read = messages.flatMap((one) =>
    one.whence && one !== meant && !isOfThem(one.whence, to)
      ? { whence: one.whence, heard: one.content.toLowerCase() }
      : [],
  )
  const parts = sentencesOf(text).filter((one) => tellsEnough(tellingWords(one)))
  const placeOf = (part: string) => {
    const words = tellingWords(part).filter((word) => !own.includes(word))
    const isThere = (heard: string) => 4 * words.filter((word) => heard.includes(word)).length >= 3 * words.length
    return tellsEnough(words) ? read.findLast(({ heard }) => isThere(heard))?.whence : undefined
  }
  const places = parts.map(placeOf)
  const at = places.findIndex(Boolean)
  const isAll = sentencesOf(text).length < 2 || (places.every(Boolean) && parts.length > 1)
  return at < 0 || isAll ? '' : behind(places[at]!, inQuotes(cut(oneLine(parts[at]!), 120)))
}
/** "They pay me 4100 a month" */
const tellsEnough = (words: readonly string[]): boolean =>
  words.length > 2 || (words.length > 1 && words.some((word) => /\d{3}/.test(word)))

function neverNamed(chat: Chat, data: readonly Datum[]): readonly Datum[] {
  if (data.length === 0) return []
  const chats = [chat, ...savedChats().filter((one) => one !== chat && !cameFromOthers(one))]
  const messages = chats.flatMap((one) => one.messages).filter(({ role }) => role === 'user')
  const kept = ownRecords()
  const isNamed = (datum: Datum) =>
    kept.some((text) => holdsDatum(text, datum)) ||
    messages.some((one) => holdsDatum(one.content, datum) && holdsDatum(vouchedFor(one), datum))
  return data.filter((datum) => !isNamed(datum))
}
