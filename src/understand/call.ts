import { ensureConversationState20 } from '#builder/conversation'
import { ensureMessageIds20 } from '#chats/message'
import type { Generation } from '#core/generation'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { isAboutFiles } from '#files/asked-of-files'
import type { Attachment } from '#files/attachment'
import { textOf } from '#rules/text'
import { setAnew } from '#schedule/wishes'
import { setFeedLive83 } from '#talk/progress'
import type { Reading, UnderstandDiagnostics } from '#talk/reading'
import { setStatus } from '#talk/status'
import { logDescribeFirstTrace35, newTrace } from '#talk/trace'
import { isAboutPages } from '#tools/pages-before'
import { readAlone } from '#understand/by-words'
import { untilCommandsKnown } from '#understand/commands'
import { type Result, type Services, understandAttempt32 } from '#understand/failover'
import { VAULT_FOCUS } from '#understand/instructions'
import { type Situation, understandPrompt } from '#understand/prompt'
import { likelyAnswer } from '#understand/task-answer'
import { vaultProvider87 } from '#vault/own-models'
import { calendars, changesAnother, toChange } from '#vault/writes/meant'
import { deedOf } from '#wishes/blocks'
import { askedBeside, asksBeside, clausesOf } from '#wishes/clauses'
import type { Intent, Understanding } from '#wishes/intents'
import { isPrivate, mayNote } from '#wishes/private'
import { partsOf, read, untilKnown } from '#wishes/read'
import { namesOutside } from '#wishes/services'
import { isToldAsOrder } from '#wishes/told'
import type { Deed } from '#wishes/wish'

/**
 * Finds out what a message asks for, once in a turn and before anything is done about it. Where the words leave no
 * doubt no model is asked.
 */
export async function understandTurn20(
  text: string,
  chat: Chat,
  files: Attachment[],
  generation: Generation,
  services?: Services,
): Promise<Reading> {
  const startedAt = Date.now()
  const messageId = generation.messageId20 ?? ensureMessageIds20(chat).at(-1)?.id20 ?? ''
  const now: Situation = { text, chat, files, messageId }
  if (chat.fileTainted)
    now.isAboutFiles = await guard('Looking into earlier files', () => isAboutFiles(chat, text), false)
  now.isAboutPages = await guard('Looking into the page before', () => isAboutPages(chat, text, messageId), false)
  const known = () => Promise.all([untilKnown(text, chat), untilCommandsKnown(now)])
  await guard('Waiting until it is known what can be done', known, undefined)
  const conversation = ensureConversationState20(chat)
  conversation.buildAuthTurn34 = null
  generation.trace35 = newTrace()
  const diag: UnderstandDiagnostics = {
    reason: '',
    intent: null,
    want: false,
    requirements: 0,
    dropped: [],
    droppedCodes: [],
    elapsedMs: 0,
    stage: conversation.stage,
  }
  const reading =
    readAlone(now, generation) ?? (await readJobOrder(now)) ?? (await askModels(now, generation, diag, services))
  Object.assign(diag, summaryOf(reading), { elapsedMs: Date.now() - startedAt })
  logDescribeFirstTrace35(generation.trace35, 'F', {
    intent: diag.intent ?? '',
    reason: diag.reason,
  })
  ensureConversationState20(chat).lastUnderstandDiag20 = diag
  return { ...reading, diag }
}

function summaryOf({ understanding, dropped = [] }: Reading): Partial<UnderstandDiagnostics> {
  return {
    intent: understanding.intent,
    want: Boolean(understanding.what_user_wants.trim()),
    requirements: understanding.requirements.length,
    dropped: dropped.map(({ claim_id }) => claim_id),
    droppedCodes: dropped.map(({ code }) => code),
  }
}

/** "Continue" and "retry" are carried out by their words alone, so nobody waits for a model to read them. */
async function readJobOrder({ text, chat }: Situation): Promise<Reading | null> {
  const order = await guard('Looking for an order about a build', async () => late.jobCommand20?.(text, chat), null)
  if (!order) return null
  return {
    understanding: { intent: 'chat', what_user_wants: text.trim(), requirements: [] },
    dropped: [],
  }
}

/** Whoever only wants to talk waits no longer for a model that sorts. */
const patience = 8000

async function askModels(
  now: Situation,
  generation: Generation,
  diag: UnderstandDiagnostics,
  services?: Services,
): Promise<Reading> {
  const { text, chat } = now
  setStatus('')
  if (state.currentChatId === chat.id) setFeedLive83('Thinking…')
  // Of a calendar people speak in all words: "Call off Thursday's standup".
  const changed = [...new Set([...toChange(text), ...calendars()])]
  if (changed.length > 0)
    now.changes = await guard('Looking up what can be changed', async () => late.whatCanChange?.(changed), undefined)
  const prompt = understandPrompt(now)
  const attempt = (prompt: string, text = now.text) =>
    understandAttempt32({ prompt, text, chat, generation, diag, services, patience })
  const failed: Result = { ok: false, failReason: 'exception', candidate76: null }
  let result = await guard('Understanding a message', () => attempt(prompt), failed)
  if (result.ok && mayHaveMissedService(result.understanding, text) && !generation.stopped) {
    const second = await guard('Looking again for a service', () => attempt(`${prompt}\n${VAULT_FOCUS}`), failed)
    if (second.ok && (second.understanding.modelAsk87 || second.understanding.apiAsk88)) result = second
  }
  if (result.ok && result.understanding.intent !== 'clarify' && !isMisplaced(result.understanding, text)) {
    const { dropped } = result
    const understanding = inItsPlace(keptPrivate(result.understanding, text), now)
    const named = (understanding.further ?? []).filter((order) => order.trim() && text.includes(order))
    const missed = [...forgotten(understanding, text), ...questionBeside(understanding, text)]
    const others = (named.length > 0 ? named : missed).slice(0, 3)
    if (others.length === 0) return { understanding, dropped }
    const deeds = [{ text: others.reduce(without, text), understanding }]
    for (const order of others) deeds.push(...(await readFurther({ ...now, text: order }, attempt, understanding)))
    return { understanding, deeds, dropped }
  }
  diag.reason = result.failReason ?? 'clarify'
  const chatting: Understanding = { intent: 'chat', what_user_wants: text.trim(), requirements: [] }
  const answer = generation.stopped ? null : likelyAnswer(now)
  // The model that answers finds out by itself, or asks.
  return answer ? { understanding: { ...chatting, ...answer } } : { understanding: chatting, isOpen: true }
}

/** What was ordered for "my Google Tasks" is nothing for the app's own. */
const isMisplaced = ({ tracked104 }: Understanding, text: string) =>
  Boolean(tracked104) && namesOutside(text) && !namesOutside(textOf(tracked104?.item))

/** Of two services that are to be changed, a small model often takes up one. */
const forgotten = ({ write }: Understanding, text: string) =>
  write?.service ? partsOf(text).filter((part) => changesAnother(write.service!, write.args, part)) : []

/** What the user wants kept private is only talked about, whatever a model makes of it. */
function keptPrivate(understanding: Understanding, text: string): Understanding {
  const { intent, memory, note105, ...rest } = understanding
  const isNoted = note105?.action === 'create' && !mayNote(text)
  if (!isNoted && !(memory?.action === 'remember' && isPrivate(text))) return understanding
  return { ...rest, intent: isNoted ? 'chat' : intent }
}

/** "Oops, I meant Hanna", right after a reminder to ring Anna, sets no second one. */
function inItsPlace(understanding: Understanding, { text, chat }: Situation): Understanding {
  const { intent, schedule } = understanding
  const reminderOrder = intent === 'schedule_reminder' && setAnew(textOf(schedule?.text), text, chat)
  return reminderOrder ? { ...understanding, intent: 'schedule_action', reminderOrder } : understanding
}

/** What these do is told in a fixed line, which answers nothing else. */
const settled: readonly Intent[] = ['schedule_reminder', 'note_action', 'tracked_action', 'goal_action', 'log_action']

/** "Remind me at 6 to call mum. Also, how long do I roast a chicken?" */
function questionBeside({ intent }: Understanding, text: string): string[] {
  const isOrder = (clause: string) => isToldAsOrder(clause) && !asksBeside(clause, text)
  const ordered = settled.includes(intent) ? clausesOf(text).filter(isOrder) : []
  const question = ordered.length > 0 ? askedBeside(text, ordered) : ''
  return question ? [question] : []
}

const without = (text: string, order: string) =>
  text
    .replace(order, '')
    .replace(/[\s,;，]*(?<!\p{L})(?:and|und|y|et|e|和|并且)?[\s,;，.]*$/iu, '')
    .trim()

/** Each is read like a message of its own. What nobody understands is left for the answer. */
async function readFurther(
  now: Situation,
  attempt: (prompt: string, text: string) => Promise<Result>,
  first: Understanding,
): Promise<Deed[]> {
  const { text, chat } = now
  const { sure } = read(text, chat)
  if (sure.length > 0) return sure.map((order) => deedOf(order, chat))
  const failed: Result = { ok: false, failReason: 'exception', candidate76: null }
  const result = await guard('Understanding a further order', () => attempt(understandPrompt(now), text), failed)
  // Many a model says once more what the whole message has ordered first.
  const isNew = result.ok && JSON.stringify(result.understanding) !== JSON.stringify(first)
  const understanding: Understanding = isNew
    ? result.understanding
    : { intent: 'chat', what_user_wants: text, requirements: [] }
  return [{ text, understanding }]
}

function mayHaveMissedService(understanding: Understanding, text: string): boolean {
  const { modelAsk87, apiAsk88, vaultModelAnswer87 } = understanding
  return !modelAsk87 && !apiAsk88 && !vaultModelAnswer87 && namesService(text)
}

/** The message names a service with models that the user may have a key for. */
function namesService(text: string): boolean {
  const words = text.toLowerCase().match(/[a-z0-9]+/g) ?? []
  const names = new Set(words.flatMap((word, index) => [word, `${word} ${words[index + 1] ?? ''}`.trim()]))
  const isKnown = (name: string) => vaultProvider87(name) !== null
  return guard('Looking for names of services', () => [...names].some(isKnown), false)
}
