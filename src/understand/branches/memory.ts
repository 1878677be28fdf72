import { chatTools, searchOtherChats } from '#chats/chat-tools'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { offerUndo } from '#kit/undo'
import { allKnown, allOwed } from '#memory/facts/all-known'
import { folded, holdsSecret, sameFact, words } from '#memory/facts/compare-facts'
import { addFact, asFact, drop, learntFrom, restore, retire, tagFact72 } from '#memory/facts/facts'
import { isEverything, knownAs } from '#memory/facts/known-as'
import { isOnlyNamed, saidOutright, withoutPreference } from '#memory/facts/learn-by-words'
import { whatIsKnown } from '#memory/facts/tell-what-is-known'
import { tellingWords } from '#memory/find-record'
import { offerBack } from '#memory/offer-undo'
import { putsRight } from '#memory/puts-right'
import { memorySays } from '#memory/says'
import type { ReplyOption } from '#render/reply-options'
import { langName76, toldTongue } from '#rules/language/languages'
import { struck } from '#rules/safety/struck'
import { cut, oneLine } from '#rules/text'
import { ONE_SHOT_SYSTEM } from '#rules/wire/model-calls'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { isSure, refuseInTemporary } from '#understand/branches/which-record'
import { isOfPaste, withPlace } from '#understand/place-read'
import { understandSays } from '#understand/says'
import { type Told, toldBefore } from '#understand/told-before'
import { saysOnly } from '#wishes/answers'
import { says as saysIn, said as wordsOf } from '#wishes/said'

/** Remembers or forgets what the user has named. */
export async function tendMemory(asked: Asked): Promise<Dispatch> {
  const { chat, understanding } = asked
  const { action = 'remember', what = '' } = understanding.memory ?? {}
  if (action === 'recall') return what ? saidBefore(asked, what) : say(chat, whatIsKnown(asked.said))
  const refused = await refuseInTemporary(asked, action, [])
  if (refused) return refused
  if (action === 'forget') return forget(asked, what)
  const before = await toldBefore(asked, what, '', true)
  return before ? rememberTold(asked, before) : remember(asked, what)
}

/** "Remember that", behind what the user has told. An answer, or what is too long for a fact, becomes a note. */
async function rememberTold(asked: Asked, { text, title, asked: topic = '', isOfUser }: Told): Promise<Dispatch> {
  if (!text) return say(asked.chat, memorySays(asked.said)('whatText', { kind: 'note' }))
  if (isOfUser && asFact(text)) return remember({ ...asked, text }, oneLine(text))
  return (await import('#understand/branches/notes')).noteDown(asked, title || topic, text)
}

async function remember(asked: Asked, told: string): Promise<Dispatch> {
  const { chat, text, said, understanding } = asked
  const says = memorySays(said)
  if (told.includes(struck)) return (await import('#understand/branches/secrets')).keepSecret(asked)
  if (holdsSecret(told)) return say(chat, says('secret'))
  if (isOnlyNamed(told)) return say(chat, says('whatText', { kind: 'note' }))
  // "Remember I owe you 500 euros" may be anybody's message.
  const place = isOfPaste(asked) ? understandSays(said)('placePaste') : ''
  const what = withPlace(told, place)
  const message = chat.messages.findLast(({ role }) => role === 'user')
  dropDraft(message?.content ?? text, what, learntFrom(chat, message))
  addFact(what, { source: 'user', chatId: chat.id, isWanted: true })
  const { former = '' } = understanding.memory ?? {}
  const isWrong = (fact: string) => fact === former || putsRight(text, what, fact)
  const wrong = state.facts.includes(what) && [former, ...factBefore(chat, message)].filter(Boolean).find(isWrong)
  if (wrong) retire(wrong, what)
  // "I'm 40" is too short for what a model finds by itself, but the user wants it kept.
  const short = oneLine(what)
  if (asFact(what) === null && short.length < shortest && !state.facts.some((one) => sameFact(one, short))) {
    state.facts.push(short)
    tagFact72(short, 'user', chat.id)
  }
  save()
  const goBack = () => {
    for (const fact of learntFrom(chat, message)) drop(fact)
    if (wrong) restore(wrong)
    state.pendingFacts87 = state.pendingFacts87.filter(({ t }) => !text.includes(t))
    save()
  }
  const clause = clauseOf(what, text)
  // “Ich merke mir, dass ich in Kiel wohne” would be the app's own home.
  const line = says('remembered', { what, clause, isOwn: saysIn(clause, 'own') })
  if (learntFrom(chat, message).length > 0)
    offerUndo(line, goBack, {
      back: says('forgotten', { what }),
      said,
    })
  // A model makes a fact of it that stands alone, and finds what it replaces. Nobody waits for that.
  if (!place) void late.extractFacts?.(text, chat)
  return say(chat, line)
}

/** In German the verb of a clause stands last, so it is told as it was said: "… dass Anna im Mai Geburtstag hat". */
function clauseOf(what: string, said: string): string {
  const at = said.toLowerCase().lastIndexOf(`dass ${what.toLowerCase()}`)
  return at < 0 ? '' : said.slice(at, at + 'dass '.length + what.length)
}

const shortest = 8

/** "Dass Jo keine Nüsse verträgt" is "Jo verträgt keine Nüsse". */
const wordsIn = (text: string): string => words(text).sort().join(' ')

/** What the message has told by itself, with a "please" behind it or as a preference, is kept as the fact that it is. */
function dropDraft(text: string, what: string, learnt: readonly string[]): void {
  const { fact, preference } = saidOutright(text)
  const isSaidAnew = fact && (folded(fact).includes(folded(what)) || wordsIn(fact) === wordsIn(what))
  const draft = isSaidAnew && !sameFact(fact, what) ? asFact(fact) : null
  if (draft && learnt.includes(draft)) drop(draft)
  const { longTerm } = state
  if (preference && folded(what).includes(folded(preference)))
    longTerm.preferences = withoutPreference(longTerm.preferences, preference)
}

/** What the message before this one has told. */
function factBefore(chat: Chat, message?: Message): string[] {
  const before = chat.messages.slice(0, message ? chat.messages.indexOf(message) : 0)
  const last = before.findLast(({ role }) => role === 'user')
  return last ? learntFrom(chat, last) : []
}

async function forget(asked: Asked, what: string): Promise<Dispatch> {
  const { chat, text, said } = asked
  const says = memorySays(said)
  const isAll = isEverything(what, text)
  const meant = isAll ? [...allKnown(), ...allOwed()] : knownAs(what)
  if (meant.length === 0) return say(chat, says('unknown'))
  const facts = meant.filter(({ isOwed }) => !isOwed)
  const texts = (facts.length > 0 ? facts : meant).map(({ text }) => text)
  const isDoubtful = isOfPaste(asked) || mayMeanRead(chat, text, what, texts)
  const ofDoubt = isDoubtful && says('throwAway', { title: texts.join('; ') })
  const question = isAll ? says('forgetAll', { count: texts.length }) : ofDoubt
  if (
    question &&
    !(await isSure(chat, ofDoubt ? 'pasted-forget' : 'forget-all', question, says('yesThrow'), says('keepIt')))
  )
    return say(chat, says('kept'))
  const ways = meant.map((known) => known.hide())
  save()
  offerBack(texts, ways, said)
  return say(chat, memorySays(said)('forgotten', { what: texts.join('; ') }))
}

/** "Forget the penicillin", of the offer of a pharmacy that was just read, is said of no allergy. Whoever names most of a fact means that. */
function mayMeanRead(chat: Chat, text: string, what: string, facts: readonly string[]): boolean {
  const told = chat.messages.slice(-lately).flatMap(({ whence, content }) => (whence ? content : []))
  const [read, said] = [told.join(' '), text].map(tellingWords) as [string[], string[]]
  const isNamed = (fact: string) => {
    const telling = tellingWords(fact)
    return 2 * telling.filter((word) => said.includes(word)).length > telling.length
  }
  return tellingWords(what).some((word) => read.includes(word)) && !facts.every(isNamed)
}

const lately = 10

/** Whatever was said in other chats stands beside the question. What this one holds the model sees anyway. */
async function saidBefore({ chat, text, generation }: Asked, what: string): Promise<Dispatch> {
  // "Where are my other chats?" seeks none of what was said there.
  if (saysOnly(what, 'chats', 'talk', 'asks', 'show', 'little', 'own') || /^\W*chats?\W*$/i.test(what)) {
    const { output, step } = await chatTools.list_chats!.run({}, chat.id)
    return { handled: false, findings: { text: output, sources: [], steps: [step] } }
  }
  const inOwn = await searchOtherChats(what, chat.id)
  // Of "Oisíns Schulausflug" the name alone was said in English, too, and beside all else that was told of him.
  // "Was habe ich dir über den Boiler erzählt?" looks for the boiler, and nobody has to have said "erzählt".
  const bare = wordsOf(what).pieces.flatMap(({ marks, text }) => (marks.size === 0 ? text : []))
  const isWhole = inOwn.isWhole || (bare.length > 0 && (await searchOtherChats(bare.join(' '), chat.id)).isWhole)
  const others = isWhole ? '' : await inOtherTongues(what, text, chat, generation.controller.signal)
  const found = others ? await searchOtherChats(`${what} ${others}`, chat.id) : inOwn
  const { output, isFound, told, title } = found
  if (isFound)
    return {
      handled: false,
      findings: { text: output, sources: [], steps: ['✓ Looked through your chats'], recalled: told },
      ...(title && { offers: [toOpen(title, understandSays(chat))] }),
    }
  return {
    handled: false,
    note: '[Nothing in the other chats speaks of it. Where this chat and what you know of the user don’t tell it either, say so.]',
  }
}

/** Whoever looks for a conversation often wants to go on there. */
function toOpen(title: string, says: ReturnType<typeof understandSays>): ReplyOption {
  const label = says('openChat', { title: cut(title, 40) })
  return { label, text: label, order: { intent: 'chat', own: { wish: 'chat', found: { way: 'open', which: title } } } }
}

const latestChats = 10
const latestMessages = 40
const patience = 20_000

/** Whoever speaks several languages asks “cosa ti ho detto del proprietario?” for what they have said of the landlord. */
async function inOtherTongues(what: string, question: string, chat: Chat, stop: AbortSignal): Promise<string> {
  const chats = Object.values(state.chats).filter((one) => one !== chat && !isTemporary(one))
  const said = chats
    .sort((one, other) => (other.updated || 0) - (one.updated || 0))
    .slice(0, latestChats)
    .flatMap(({ messages }) => messages.filter(({ role }) => role === 'user').slice(-latestMessages))
    .map(({ content = '' }) => toldTongue(content))
  const own = toldTongue(question)
  // A single message may only look like another language.
  const others = [...new Set(said)].filter(
    (tongue) => tongue !== own && said.indexOf(tongue) !== said.lastIndexOf(tongue),
  )
  const names = others.flatMap((tongue) => (tongue ? langName76(tongue) : [])).join(', ')
  if (!names) return ''
  const prompt = `${what}\n\n[What is that about? Name it alone, in each of these languages, one per line: ${names}.]`
  return cut((await late.auxCall79?.(prompt, ONE_SHOT_SYSTEM, { timeoutMs: patience, stop })) ?? '', 300)
}
