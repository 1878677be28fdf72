import type { Chat } from '#core/records'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { stopLearning } from '#memory/forget'
import { allKnown, type Known } from '#memory/known'
import { isTemporary, saidOutright } from '#memory/learn'
import { offerBack } from '#memory/way-back'
import { ownWords, words } from '#memory/words'

/**
 * "Forget that I'm allergic to nuts" is done at once, without a model: one that has no time for it, or misses it, would
 * leave the user believing that it's gone. What these words don't name for certain is still found by a model afterwards.
 */
export function forgetOutright(text: string, chat: Chat | null = openChat()): void {
  if (isTemporary(chat)) return
  const meant = namedToForget(text, chat)
  if (meant.length === 0) return
  const ways = meant.map((known) => known.hide())
  save()
  offerBack(
    meant.map((known) => known.text),
    ways,
  )
}

const longest = 200
const leads = [
  /^(?:(?:please|can you|could you|now|ok(?:ay)?)[\s,]+)*(?:forget|erase)\s+(?:the fact\s+)?(?:that\s+|about\s+)?(.+)$/i,
  /^(?:bitte\s+)?vergiss(?:\s+bitte)?[\s,]+(?:dass\s+|das (?:mit|über)\s+|die sache mit\s+)?(.+)$/i,
  /^(?:por favor,?\s+)?(?:olvida|olvídate de)\s+(?:que\s+|lo de\s+)?(.+)$/i,
  /^(?:请|請)?(?:忘记|忘記|忘掉|忘了)(?:关于|關於)?(.+)$/,
]
const all =
  /^(?:everything|all|anything)(?: (?:that )?(?:you (?:know|remember|have stored)|i(?:'ve| have)? told you))?(?: (?:about|of) me)?$|^alles(?:,? was du)? (?:über|von) mich?(?: weißt)?$|^todo lo que sabes (?:de|sobre) mí$|^todo sobre mí$|^(?:关于)?我的?(?:一切|所有事情?|全部)$/i
/** Only what is the user's own is known of them: "Forget about dinner" takes back a request. */
const ofUser = /(?<!\p{L})(?:i|i'm|i've|my|ich|mein\p{L}*|mi|mis|yo|soy|tengo|vivo|trabajo)(?!\p{L})|我/iu

/** "Forget that again" */
const justSaid =
  /^(?:(?:please|bitte|no|nein|actually|ok(?:ay)?|por favor)[\s,]+)*(?:forget (?:that|it|this)(?: again| please)?|vergiss (?:das|es)(?: bitte)?(?: wieder| bitte)?|(?:olvídalo|olvida eso)(?: por favor)?|忘(?:了|掉)(?:它|这个|吧))$/i

/** What the message before has asked to be remembered. After anything else, "Forget it" only means "never mind". */
function toldBefore(text: string, chat: Chat | null): Known[] {
  const before = chat?.messages.findLast(({ role, content }) => role === 'user' && content !== text)
  const { fact, preference } = saidOutright(before?.content ?? '')
  const since = before?.ts
  if (!since || !(fact || preference)) return []
  state.pendingFacts87 = state.pendingFacts87.filter(({ t }) => t !== before.content?.trim())
  stopLearning()
  const isNew = (known: string) => (state.factMeta72[known]?.t ?? 0) >= since
  return allKnown().filter(({ text: known }) => isNew(known) || (preference && known.endsWith(`: ${preference}`)))
}

function namedToForget(text: string, chat: Chat | null): Known[] {
  const said = ownWords(text).replace(/[\s.!。！]+$/, '')
  if (justSaid.test(said)) return toldBefore(text, chat)
  if (said.length > longest || /[?？]$/.test(said)) return []
  const what = leads.map((lead) => lead.exec(said)?.[1]).find(Boolean)
  if (!what) return []
  if (all.test(what)) {
    state.pendingFacts87 = []
    return allKnown()
  }
  const wanted = ofUser.test(what) ? telling(what) : []
  return wanted.length === 0 ? [] : allKnown().filter((known) => isNamed(known.text, wanted))
}

/** Each telling word has to be there, so that "forget my last question about the dog" costs nobody the dog. */
function isNamed(known: string, wanted: readonly string[]): boolean {
  const there = telling(known)
  return wanted.every((word) => there.some((one) => isOneWord(one, word)))
}

const endings = /^(?:s|es|e|en|t|st|et|ed|ing|o)?$/

/** "Live" and "lives", "wohne" and "wohnt", "allergic" and "allergy", but neither "Bern" and "Berlin" nor "wine" and "wind". */
function isOneWord(one: string, other: string): boolean {
  const short = Math.min(one.length, other.length)
  let same = 0
  while (same < short && one[same] === other[same]) same += 1
  const isInflected = same >= 3 && [one, other].every((word) => endings.test(word.slice(same)))
  return one === other || same >= 5 || isInflected
}

const little = new Set(
  `i im ive am is are was have has had a an the my me that to of in at on for and user users s m ve told you said about thing
  ich bin habe hab hat ist mein meine meiner meinem meinen meines mir mich der die das den dem des ein eine einen nutzer
  nutzers nutzerin dass mit zu und von gesagt soy tengo tiene es mi mis yo el la los las un una que de del lo usuario usuaria
  con y en se`.split(/\s+/),
)

/** Chinese has no blanks, so each pair of signs counts as a word. */
function telling(text: string): string[] {
  return words(text).flatMap((word) => {
    if (/\p{Script=Han}/u.test(word)) return word.replace(/用户|我|的/g, '').match(/../gu) ?? []
    return little.has(word) ? [] : word
  })
}
