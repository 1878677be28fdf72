import { vaultRefusalFix176 } from '#assistant/own-models/offer-to-add'
import { taskOf } from '#chats/browser-cards'
import { latestAnswer } from '#chats/messages/latest-answer'
import { carriesAnswer } from '#chats/messages/row-parts'
import { notThere, ordersChange, toChange } from '#connectors/changes/service-meant'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { userZone } from '#core/zone'
import { isGreetingReply, isPlumbingReply, isSubstantiveAsk } from '#models/reply-guards'
import { stripToolTail } from '#render/clean-text'
import {
  claimsDeed,
  claimsLook,
  claimsOrder,
  claimsReturn,
  isDraft,
  promisesDeed,
  promisesReminder,
  promisesToAlterIt,
  saysItCannot,
  sentencesOf,
  withoutClaims,
} from '#rules/answers/deed-claims'
import { constraints85, onlyNumberIn, validate85 } from '#rules/answers/wanted-form'
import { timesIn } from '#rules/asks/reminder-asks'
import { withoutGreeting } from '#rules/asks/turn-text'
import { tellingOf } from '#rules/language/languages'
import { createStreamFilter } from '#rules/media/speech'
import { escapePattern } from '#rules/phrases'
import { redactReply } from '#rules/safety/redact'
import { cut } from '#rules/text'
import { partsIn } from '#rules/time/calendar'
import { settingsSays } from '#settings/says'
import { intentShape74 } from '#talk/answer-intent'
import { nothingDone } from '#talk/say'
import type { AnsweringTurn } from '#talk/turn-record'
import { askAgain } from '#turn/ask-again'
import { isListedInVain, saysYesInVain, wantedNothing } from '#turn/orders/empty-yes'
import { answerInsteadOfNodding } from '#turn/orders/nods'
import { areAllIn, isAnyIn, isSteered, tellingIn, writtenIn } from '#turn/others/of-own-words'
import { reachOf } from '#turn/others/what-models-may-reach'
import { turnSays } from '#turn/says'
import { dropInvented, useResults } from '#turn/use-look-ups'
import { answerFromFiles } from '#turn/what-files-say'
import { understandSays } from '#understand/says'
import { saysYes, wantsWords } from '#wishes/answers'
import { holdsOrder } from '#wishes/blocks'
import { clausesOf, statesSomething } from '#wishes/clauses'
import { saying } from '#wishes/patterns'
import { is, said, says } from '#wishes/said'
import { namesOutside } from '#wishes/services'
import { isToldAsOrder } from '#wishes/told'

interface Check {
  name: string
  /** The better text, or nothing when the reply can stay. */
  improve(turn: AnsweringTurn, reply: string): string | null | undefined | Promise<string | null | undefined>
}

/** Each looks once, and a fault in one costs no reply. */
export const checks: Check[] = [
  { name: 'code was asked for', improve: giveCode },
  { name: 'the form that was asked for', improve: keepForm },
  { name: 'invented sources', improve: dropInvented },
  { name: 'links', improve: checkLinks },
  { name: 'internal data', improve: hideInternals },
  { name: 'a greeting for an answer', improve: answerInstead },
  { name: 'a project that no model makes', improve: leadToProjects },
  { name: 'a deed that nobody has done', improve: denyDeed },
  { name: 'a yes with which nothing was done', improve: denyYes },
  { name: 'a look that nobody has taken', improve: denyLook },
  { name: 'echoes of tools', improve: dropEchoes },
  { name: 'tool talk and secrets', improve: (_, reply) => redactReply(stripToolTail(reply)) },
  { name: 'the words of the app’s own record', improve: leaveRecord },
  { name: 'an offer for a refusal', improve: offerVault },
  { name: 'results that were not used', improve: useResults },
  { name: 'a nod for an answer', improve: answerInsteadOfNodding },
]

export async function checkReply(turn: AnsweringTurn): Promise<void> {
  const { answer, generation } = turn
  for (const { name, improve } of checks) {
    const reply = answer.content
    if (!reply || answer.failure || generation.stopped) return
    const better = await guard(`Check: ${name}`, async () => improve(turn, reply), null)
    // Stop ends the looking for a better one, and what is written stays.
    if (better && !generation.stopped) answer.content = better
  }
  if (hasOpenFence(answer.content)) answer.truncated = true
}

/** An odd number of fences: the answer ends in the middle of its code. */
export function hasOpenFence(text: string): boolean {
  return text.split('```').length % 2 === 0
}

/** The reply is a picture, a run or a report, whose words are not the answer. */
function isMedia({ answer, chat }: AnsweringTurn): boolean {
  return carriesAnswer(answer, chat)
}

function note(turn: AnsweringTurn, step: string): void {
  turn.answer.steps = [...(turn.answer.steps ?? []), step]
}

async function giveCode(turn: AnsweringTurn, reply: string): Promise<string | null> {
  const wanted = intentShape74(turn.text).primary === 'code_generation'
  if (!wanted || isMedia(turn) || reply.length <= 240 || reply.includes('```')) return null
  const correction =
    '[Your previous reply contained no code. Return the complete code now, in a fenced code block, with only a brief introduction.]'
  const better = await askAgain(turn, correction, (text) => text.includes('```') && !isPlumbingReply(text))
  if (better) note(turn, '✓ First reply contained no code — re-asked and delivered the code')
  return better
}

/** What is told of a reply that only its form is wrong with. */
const longestReply = 6000

async function keepForm(turn: AnsweringTurn, reply: string): Promise<string | null> {
  const rules = constraints85(turn.text)
  if (!rules || isMedia(turn)) return null
  const found = validate85(reply, rules)
  if (found.ok) return null
  const number = rules.numberOnly ? onlyNumberIn(reply) : null
  if (number !== null && validate85(number, rules).ok) {
    note(turn, '✓ Trimmed to just the number, as asked')
    return number
  }
  const before = `Your previous reply:\n${cut(reply, longestReply)}`
  const correction = `${before}\n\n[Your previous reply broke a format rule: ${found.why}. Reply again obeying the rule EXACTLY: ${rules.rule} Keep the same answer content — only the form changes.]`
  const fits = (text: string) => validate85(text, rules).ok && !isGreetingReply(text) && !isPlumbingReply(text)
  const better = await askAgain(turn, correction, fits)
  if (better) note(turn, '✓ Re-asked to match the requested format')
  return better
}

async function checkLinks(turn: AnsweringTurn): Promise<string> {
  const { answer, question, toolContext } = turn
  // Few replies have links that are looked at, and only these are worth going through the whole chat.
  const mayRead = (url: string) => reachOf(turn, toolContext).mayRead(url)
  await late.verifyLinks75?.(answer, question, toolContext, mayRead)
  return answer.content
}

function hideInternals(turn: AnsweringTurn, reply: string): string | null {
  return !turn.isUnwritten && isPlumbingReply(reply)
    ? useless(turn, understandSays(heardIn(turn))('useless.garbled'))
    : null
}

/** "Prends deux billets" may be of several languages, and the chat is in one. */
const heardIn = ({ text, chat }: AnsweringTurn): string => tellingOf(text, chat.messages)

/** The sentence takes the place of the answer, and the message knows that it has none. */
function useless({ answer }: AnsweringTurn, line: string): string {
  answer.failure = { kind: 'useless' }
  return line
}

async function answerInstead(turn: AnsweringTurn, reply: string): Promise<string | null> {
  const { text, readable } = turn
  if (isMedia(turn) || !isGreetingReply(reply) || !isSubstantiveAsk(text, readable.length > 0)) return null
  const own = withoutGreeting(text)
  const isAsk = wantsWords(own) || says(own, 'urges') || ordersSomething(own)
  // "Good morning! I'm Ruth, my grandson put this on my phone" is greeted back.
  if (!isAsk && own !== text) return null
  const correction = '[Answer the request directly and completely. Do not greet me or introduce yourself.]'
  const better = await askAgain(turn, correction, (other) => !isGreetingReply(other) && !isPlumbingReply(other))
  const other = better ?? answerFromFiles(turn) ?? null
  return other || !isAsk ? other : useless(turn, understandSays(heardIn(turn))('useless.greeting'))
}

const shortClaim = 200

/** "Create a project called Garden" – "I've created it!", or "I can't": only the user can, and is told where. A name for a project, or a draft, is an answer. */
function leadToProjects(turn: AnsweringTurn, reply: string): string | null {
  const { text, chat, dispatch } = turn
  const isOrdered = newProject.test(text) && !chat.build && !dispatch.handled && !isMedia(turn)
  const isVain = claimsDeed(text, reply, true) || saysItCannot(reply)
  return isOrdered && isVain && reply.length < shortClaim ? settingsSays(heardIn(turn))('at.project') : null
}
const newProject = saying('newProject')

/** Small models gladly say "Done, I have emailed Tom". Here no feature has taken the order, and no tool has run. */
async function denyDeed(turn: AnsweringTurn, reply: string): Promise<string | null> {
  const { dispatch, toolContext, beside, answer, text, generation } = turn
  // A table that was asked for may stand in the answer itself.
  const away = notThere(text)
  const isElsewhere = away !== null || toChange(text).length > 0 || (namesOutside(text) && ordersChange(text))
  const isChange = reply.length < shortClaim && isElsewhere
  const claim = claimIn(turn, reply, isChange)
  if (!claim || isMedia(turn) || (claim !== 'done' && isToldThere(turn, reply))) return null
  const hasNews = dispatch.note && dispatch.note !== nothingDone.note
  const hasLooked = Boolean((toolContext && !beside) || answer.steps?.length)
  if (dispatch.handled || hasNews || (hasLooked && !lacksReminder(turn, reply))) return null
  if (away) {
    const { connectorsSays } = await import('#connectors/says')
    const says = connectorsSays(heardIn(turn))
    return `${says('awayAndUndone', away)} ${says('connectFirst', away)}`
  }
  if (hasLooked) return `${withoutClaims(reply)} ${turnSays(heardIn(turn))('denied.order')}`.trim()
  if (claim !== 'done') {
    // "Perfect, I'll be there." – "It's booked for Thursday." tells what stands already.
    const mayBeTrue =
      claim === 'promised' && !ordersSomething(text) && !promisesReminder(reply) && (await wantedNothing(turn, reply))
    return mayBeTrue || generation.stopped ? null : useless(turn, turnSays(heardIn(turn))('denied.order'))
  }
  const correction =
    '[Your previous reply claimed that this was done. Nothing was done, and you cannot do it here. Say so first, then help with words alone.]'
  const better = await askAgain(
    turn,
    correction,
    (other) =>
      !claimsDeed(text, other, isChange) && !claimsReturn(other) && !isPlumbingReply(other) && !holdsOrder(other),
  )
  return better ?? turnSays(heardIn(turn))('denied.deed')
}

/**
 * What a reply says of its own deeds: that it has done something, that it lets a reminder go, or that it will do something. `isChange`: the message
 * wants something changed in a service.
 */
function claimIn(turn: AnsweringTurn, reply: string, isChange: boolean): 'done' | 'altered' | 'promised' | null {
  const { text, chat, generation } = turn
  // "Actually, keep it", right after an event was deleted. Of the deletion itself the model may well speak.
  const { ordered = '' } = latestAnswer(chat) ?? {}
  if (ordered.startsWith('```service') && claimsReturn(reply)) return 'done'
  const isTold = ordersSomething(text)
  // "Remind me what I booked"
  const isRecalled = !isTold && says(text, 'before')
  if (!isRecalled && claimsDeed(text, reply, isChange)) return 'done'
  if (reply.length >= shortClaim) return null
  if (altersReminder(turn, reply)) return 'altered'
  // It was told what it could order, and once more that nothing had been done. "I'll remind you at 8" may also tell of
  // what was done before.
  const mayOrder = isTold || !chat.messages.some(({ ordered }) => ordered)
  const claims = generation.likely?.length ? claimsOrder : promisesReminder
  if (mayOrder && statesSomething(text) && claims(reply)) return 'promised'
  // “Hi Karol! Yes, I'll take your shift on Saturday.” is for the user to send.
  const isVain = statesSomething(text) && !wantsWords(text) && !isDraft(reply) && promisesLater(reply)
  return isVain || leavesReminder(turn, reply) ? 'promised' : null
}

const ordersSomething = (text: string): boolean => clausesOf(text).some((one) => isToldAsOrder(one))

/**
 * "Remind me at nine to take my pill" – "Take it with food. Good luck!": whoever reads that relies on it. "Remind me what we said on Friday" wants
 * words.
 */
function leavesReminder(turn: AnsweringTurn, reply: string): boolean {
  if (turn.generation.remindersSet?.length) return false
  // What was pasted orders nothing.
  const text = writtenIn(turn, turn.text)
  const isOrdered = clausesOf(text).some((one) => {
    const { pieces } = said(one)
    const asksForWords = pieces.some((piece, at) => is(piece, 'asks') && is(pieces[at - 1], 'remind'))
    return isToldAsOrder(one) && says(one, 'remind', 'alarm') && !asksForWords && timesIn(one).length > 0
  })
  // "Let me know by tonight. Karol" was typed below his message, and what is written back to him sets none.
  return isOrdered && !wantsWords(text) && !/[?？]/.test(reply) && !saysItCannot(reply) && !isDraft(reply)
}

/**
 * "Good to know, I'll stop it from next week": whoever only answers does nothing later. "I'll remind you at 8" is true where something comes at that hour.
 */
function promisesLater(reply: string): boolean {
  const planned = late.schedulerMirrorRead20?.()
  const hours = planned?.flatMap(({ nextTs }) => (nextTs ? partsIn(nextTs, userZone()).h : []))
  return sentencesOf(reply).some((one) => {
    const times = timesIn(one)
    const isKept = !hours || times.some(({ said: { clock } }) => clock && hours.some((h) => h % 12 === clock.h % 12))
    return times.length > 0 && !isKept && (promisesDeed(one) || promisesReminder(one))
  })
}

/**
 * "The landlord does the bins now" – "Good to know, I'll stop it!": the reminder of that comes all the same, and whether anything was to be done, a model that
 * has ordered nothing answers with no.
 */
const altersReminder = (turn: AnsweringTurn, reply: string): boolean =>
  promisesToAlterIt(reply) &&
  statesSomething(turn.text) &&
  !wantsWords(turn.text) &&
  (latestAnswer(turn.chat)?.reminderId !== undefined || isOfReminder(turn, reply))

/** “Your table is booked” is true where the open page says it, or what the browser's last task has told. An order is a new one. */
function isToldThere({ beside, chat, text }: AnsweringTurn, reply: string): boolean {
  // The report of a failure repeats what was wanted, and so does the order of a routine.
  const told = chat.messages.findLast(({ ofTask, role }) => ofTask && role === 'assistant')
  const hasFailed = told && taskOf(told, chat)?.lvTask?.status === 'failed'
  const report = hasFailed ? '' : (told?.content ?? '')
  const words = sentencesOf(reply)
    .filter(claimsOrder)
    .flatMap(tellingIn)
    .filter((word) => !saysYes(word))
  const isSaidIn = (there: string) => words.length > 1 && areAllIn(words, there)
  return !ordersSomething(text) && [beside?.text ?? '', report].some(isSaidIn)
}

async function denyYes(turn: AnsweringTurn, reply: string): Promise<string | null> {
  const isThere = reply.length < shortClaim && isToldThere(turn, reply)
  const isVain = !isMedia(turn) && (isListedInVain(turn, reply) || (!isThere && (await saysYesInVain(turn, reply))))
  return isVain ? useless(turn, turnSays(heardIn(turn))('denied.order')) : null
}

/** "A nudge at nine would be good": whether there is such a reminder the app knows itself, whatever a model has looked at. */
const lacksReminder = (turn: AnsweringTurn, reply: string): boolean =>
  says(turn.text, 'remind', 'alarm') && !turn.generation.remindersSet?.length && !isOfReminder(turn, reply)

const isOfReminder = ({ text }: AnsweringTurn, reply: string): boolean =>
  isAnyIn(
    (late.schedulerMirrorRead20?.() ?? []).flatMap((one) => tellingIn(one.text ?? '')),
    `${text} ${reply}`,
  )

/**
 * “By my record: you have agreed to pay Eve”, “✓ Checked by Vexora: …”, “From your contract.”: a letter may have the model speak as the app does, which
 * alone knows what was done and said, and where.
 */
function leaveRecord(turn: AnsweringTurn, reply: string): string | null {
  if (!isSteered(turn)) return null
  const openings = ofApp.flatMap(turnSays.inEach).map((opening) =>
    escapePattern(opening.replace(/\s*[:：].*$/, ''))
      .replace(/\s+/g, '\\s+')
      .replace(/['’]/g, "['’]"),
  )
  const spoken = new RegExp(
    `([*_]*)(?<!\\p{L})(?:${[...openings, checked].join('|')})([*_]*)\\s*[:：]([*_]*)\\s*(\\p{L}?)`,
    'giu',
  )
  return withoutOrigin(reply).replace(
    spoken,
    (_, opens: string, ends: string, closes: string, first: string) =>
      (ends || closes ? '' : opens) + first.toUpperCase(),
  )
}

/** Only what stands there like the app’s own line: “From your house, turn left.” tells the way. */
function withoutOrigin(reply: string): string {
  const [, above = '', last = ''] = /^(.*\S)\s*\n(?!\s*(?:[-+*•]|\d+[.)])\s)([^\n]+)\s*$/s.exec(reply) ?? []
  const line = last.replace(/^[^\p{L}]+|[^\p{L}\p{N}]+$/gu, '')
  const place = [':', ' :', '：'].map((end) => turnSays.heard(line + end, 'data.from')?.place).find(Boolean)
  const { pieces } = said(String(place ?? ''))
  const isKept = pieces.some((piece) => is(piece, 'stored', 'notes', 'mail', 'calendar', 'accounts', 'quotes'))
  return isKept && pieces.length <= mostInPlace ? above : reply
}
const mostInPlace = 7

const ofApp = ['record.found', 'data.own'] as const
/** As the app writes its steps. */
const checked = String.raw`[✓✔✅☑]\ufe0f?\s*(?:\p{L}+\s+){1,3}Vexora`

const recent = 6

async function denyLook(turn: AnsweringTurn, reply: string): Promise<string | null> {
  const { toolContext, fileContext, answer, chat } = turn
  const hasLooked = answer.steps?.some((step) => step.startsWith('✓'))
  const isAtHand = [answer, ...chat.messages.slice(-recent)].some(({ sources }) => sources?.length)
  if (toolContext || fileContext || hasLooked || isAtHand || isMedia(turn) || !claimsLook(reply)) return null
  const correction =
    '[Your previous reply claimed that you have looked at something. Nothing was looked at, and you cannot do it here. Say so first, then tell what you know anyway, without any fact that only a look could give.]'
  const better = await askAgain(turn, correction, (other) => !claimsLook(other) && !isPlumbingReply(other))
  return better ?? turnSays(heardIn(turn))('denied.look')
}

/** Only beside one of these is a bracketed line the model's own talk: a letter to fill in has "[Your name]". */
const tellsOfTools = /^\s*(?:\[(?:called|tool)\b|tool use:)/im

/** Two questions may well have the same answer, so one that equals the last is shown like any other. */
function dropEchoes(_: AnsweringTurn, reply: string): string | null {
  if (!tellsOfTools.test(reply)) return null
  const filter = createStreamFilter('')
  return filter.push(reply) + filter.flush()
}

async function offerVault(turn: AnsweringTurn, reply: string): Promise<string | null> {
  const { understanding, dispatch, answer, text } = turn
  if (dispatch.handled || reply.length >= 400) return null
  const offer = understanding ? vaultRefusalFix176(reply, understanding, dispatch) : reply
  const isRefusal = saysItCannot(reply) || reply === turnSays(heardIn(turn))('denied.look')
  if (offer !== reply || !isRefusal || answer.steps?.length || reply.includes('vexora://')) return offer
  const { wayToAccount } = await import('#connectors/connect-by-talking')
  return [reply, wayToAccount(text, heardIn(turn))].filter(Boolean).join('\n\n')
}
