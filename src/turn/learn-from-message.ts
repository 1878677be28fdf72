import { releaseExpiredHold } from '#builder/conversation'
import { markPasted, surelyOwn, vouchedFor } from '#chats/others-words'
import { isPastedAlone } from '#chats/writing/composer'
import { asWritten } from '#chats/writing/strike-out-secrets'
import { readDeviceText, writeDeviceText } from '#core/device-store'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { readyToSay } from '#core/says'
import { state } from '#core/state'
import { isTemporary } from '#core/temporary'
import { hearByHand } from '#core/whose-words'
import { sessionState20 } from '#kit/notices'
import { addFact, drop, languageFact } from '#memory/facts/facts'
import { recallFacts } from '#memory/facts/facts-for-question'
import { maybeLearn } from '#memory/facts/learn-by-words'
import { noteLearnt } from '#memory/notes/background-notes'
import { sentencesOf } from '#rules/answers/deed-claims'
import { speaksOfTrust } from '#rules/safety/secret-names'
import type { RunningTurn } from '#talk/turn-record'
import { namesOfData, sitesNamed, vitalDataIn } from '#tools/guard/vital-data'
import { isOfUser } from '#turn/of-user'
import { isQuestion } from '#wishes/answers'
import { isPrivate } from '#wishes/private'
import { firstOf, is, type Piece, said } from '#wishes/said'
import { isToldAsOrder, partsIn, verbs } from '#wishes/told'
import { isHearsay, isOfOwnPapers, isReport, mine } from '#wishes/told-by-others'

declare module '#core/records' {
  interface Chat {
    /** How the user wants to be spoken to in this chat. */
    personaInstruction33?: string
    draftMerge41?: boolean
  }
}

/** What the message tells by itself: of the user, and that the user is here. */
export async function takeNote(turn: RunningTurn): Promise<RunningTurn> {
  const { chat, text, generation, message } = turn
  chat.draftMerge41 = /\bmerge\b.{0,60}\bdrafts?\b|\bdrafts?\b.{0,60}\bmerge\b/is.test(text)
  const tone = toneRequest(text)
  if (tone) chat.personaInstruction33 = tone
  const shown = ordersShown(text)
  const own = surelyOwn(message!)
  // However short it is, what was pasted alone is nothing that the user has said.
  const isPasted = own && isPastedAlone({ ...message!, content: asWritten(message!.content) })
  const reported = isPasted ? [own] : [...shown, ...reportedIn(own)]
  if (reported.length > 0) message!.reported = reported
  if (shown.length > 0) markPasted(chat, message!, shown)
  await Promise.all([readyToSay(text), readyToSay(chat)])
  guard('Learning from a message', () => learnFrom(chat, text, message!), undefined)
  generation.recall = guard('Recalling what is known', () => recallFacts(text), [])
  if (isOfUser(message!)) writeDeviceText('vexora-last-active20', String(Date.now()))
  guard('Remembering the language', rememberLanguage, undefined)
  sessionState20().set('connecting')
  releaseExpiredHold(chat)
  void guard('Acknowledging reminders', async () => void (await late.pendingAckDrain20?.(chat)), undefined)
  return turn
}

/** "My bank writes: “Remind me to pay”, what is that?" shows the words of somebody else, and gives no order. */
export function ordersShown(text: string): string[] {
  const quoted = Array.from(text.matchAll(/[“„«「"][^“”„«»「」"]{12,}[”“»」"]/gu), ([whole]) => whole)
  const orders = quoted.filter((one) => isToldAsOrder(one.slice(1, -1)))
  const rest = orders.reduce((left, one) => left.replace(one, ' '), text)
  return orders.length > 0 && isQuestion(rest) && !isToldAsOrder(rest) ? orders : []
}

/** "My landlady wrote that the rent goes to AT99 …. Is that a scam?" tells whose account it is as little as her letter would. */
export function reportedIn(text: string): string[] {
  const sentences = sentencesOf(text)
  const isAsked = sentences.some((one) => asksIfReal.test(one) && isQuestion(one))
  // "Write to Ben that …" begins with what is to be done.
  const isOrder = (one: string) => isToldAsOrder(one) || is(firstOf(said(one).pieces, 'and'), 'compose', ...verbs)
  const holdsData = (one: string) => vitalDataIn(one).length > 0 || (speaksOfTrust(one) && sitesNamed(one).length > 0)
  const isTold = (one: string) => holdsData(one) && !isQuestion(one) && !isOrder(one)
  const isHeard = (one: string) => !isQuestion(one) && !isOrder(one) && partsIn(said(one).pieces).some(isNews)
  // "My landlady just wrote. The rent goes to …" tells it in two sentences, while behind "Ben wrote" stands "My account is …", too.
  const isOfOthers = (one: string, at: number) =>
    !isOfOwnPapers(one) &&
    (isHearsay(one) ||
      partsIn(said(one).pieces).some(isReport) ||
      (!mine.test(one) && sentences.slice(0, at).some(isHeard)))
  // Who says from whom they have an account doesn't vouch for it, whatever stands beside that. So it is with the hotline of a bank.
  const isDear = (one: string) => {
    const accounts = vitalDataIn(one).filter(({ kind }) => kind === 'account')
    const isOwn = accounts.length > 0 && accounts.every(({ shown }) => ownAccount.test(one.split(shown)[0]!))
    return !isOwn && (speaksOfTrust(one) || accounts.length > 0)
  }
  return sentences.filter((one, at) => isTold(one) && (isAsked || (isDear(one) && isOfOthers(one, at))))
}

/**
 * "According to my bank, my IBAN is …", and neither "She wrote: my account is …" nor "… to move all to my new account …", by which money is
 * stolen.
 */
const now = String.raw`(?:,? (?:it['’]?s|is|was|ist|now|jetzt|lautet|es|est|è|é)(?!\p{L}))*`
const ownAccount = new RegExp(
  String.raw`^[^:："“„«]*(?<!(?<!\p{L})(?:to|into|on|auf|an|en|a|à|sur|sul?|al|para|na) |[到往入至])(?:${mine.source})\s?(?!safe|secur|sicher|segur|s[ée]cur|sicur)(?:\p{L}+ )?新?(?:${namesOfData.account.source})(?: (?:number|nummer))?${now}(?:,? (?:off|from|in|on|von|laut|sur|sull[ao])(?: [\p{L}-]+){1,3}?)?${now}[\s:：,是为]*$`,
  'iu',
)

/** "I got a letter" says of nothing else whose it is. */
const isNews = (part: readonly Piece[]) =>
  isReport(part) ||
  (part.some((piece) => is(piece, 'got')) && part.some((piece) => is(piece, 'writing') && !is(piece, 'numbered')))

/** Not "Is it safe?": so somebody asks who wants to give away an account of their own. */
const asksIfReal =
  /(?<!\p{L})(?:scam|phish|fake|fraud|legit|genuine|real(?=\s*\?)|betrug|betrüg|abzocke|echt(?=\s*\?)|estafa|timo(?!\p{L})|fraude|arnaque|truff|golpe(?!\p{L})|oplicht|nep(?!\p{L})|oszust|wyłudz|podvod|podvrh|svindel|bedräger|bluff|huijau|csalás|átverés|înșel|țeapă|dolandır|sahte|мошен|обман|развод|шахра|измам|απάτ|lừa đảo|giả mạo|penipu|הונא|עוקץ|احتيال|نصب|धोखा|फ्रॉड)|骗|騙|诈|詐|本物|是真的|사기|진짜|หลอก|มิจฉาชีพ|โกง/iu

/** Nothing of a temporary chat is learnt, nor what is to stay between the two. */
export function learnFrom(chat: Chat, text: string, message: Message): void {
  if (isTemporary(chat) || !isOfUser(message) || isPrivate(text)) return
  maybeLearn(vouchedFor(message), chat)
  noteLearnt(chat, message)
}

/** Taken from the browser on the first turn, once for each device; nobody is asked. What was forgotten stays forgotten. */
export function rememberLanguage(): void {
  const known = state.facts.filter((fact) => fact.startsWith(languageFact))
  const tag = navigator.language || 'en'
  const code = tag.split('-')[0]!
  const name = new Intl.DisplayNames(['en'], { type: 'language', fallback: 'code' }).of(code) ?? code
  const own = `${languageFact} ${name}`
  // A backup or a paired device brings that of another browser along, and none takes the place of what the user has asked for.
  const meant = known.findLast((fact) => state.factMeta72[fact]?.isWanted) ?? (known.includes(own) ? own : known[0])
  for (const fact of known) if (fact !== meant) drop(fact)
  if (known.length > 0 || readDeviceText('vexora-voice-lang20') !== null) return
  addFact(own)
  // The browser says so, and not the letter that this chat may begin with.
  hearByHand(['facts', 'factMeta72'])
  writeDeviceText('vexora-voice-lang20', tag)
}

const tones: Record<string, string> = {
  blunt: 'Be blunt and direct while staying respectful.',
  blunter: 'Be blunt and direct while staying respectful.',
  direct: 'Answer directly and avoid unnecessary preamble.',
  concise: 'Keep replies concise and focused.',
  warm: 'Use a warm and encouraging tone.',
  formal: 'Use a formal, professional tone.',
  casual: 'Use a casual, conversational tone.',
}
const asksForTone = new RegExp(
  `^(?:for this chat[,: ]*)?(?:please\\s+)?(?:be|sound|answer|write)\\s+(?:a little\\s+)?(?:more\\s+)?(${Object.keys(tones).join('|')})\\b`,
  'i',
)

/** The instruction that a message such as "please be more concise" leaves for its chat. */
function toneRequest(text: string): string | undefined {
  const word = asksForTone.exec(text.trim())?.[1]
  return word && tones[word.toLowerCase()]
}
