import { vaultProvider87 } from '#assistant/own-models/own-models'
import { isOfOpenPage } from '#browser/what-is-wanted'
import { ensureConversationState20 } from '#builder/conversation'
import { ensureMessageIds20 } from '#chats/message'
import { noteOthersWords } from '#chats/others-words'
import type { Generation } from '#core/generation'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { isAboutFiles } from '#files/asked-of-files'
import type { Attachment } from '#files/attachment'
import { noteReadOfOthers } from '#memory/of-others'
import { toldElsewhere } from '#memory/records-for-question'
import { isCapable } from '#models/is-set-up'
import { struck } from '#rules/safety/struck'
import type { Reading, UnderstandDiagnostics } from '#talk/latest-understanding'
import { setFeedLive83 } from '#talk/progress'
import { setStatus } from '#talk/status'
import { logDescribeFirstTrace35, newTrace } from '#talk/trace'
import { isAboutPages } from '#tools/pages-before'
import { type Result, type Services, understandAttempt32 } from '#understand/ask-model'
import { settledBy } from '#understand/by-words'
import { typedButton } from '#understand/own-answers'
import { type Situation, understandPrompt } from '#understand/prompt'
import { likelyAnswer } from '#understand/task-answer'
import { isCited, VAULT_FOCUS } from '#understand/told-to-models'
import { untilCommandsKnown } from '#understand/typed-command'
import { soundsUnclear } from '#understand/unclear'
import { isSameOrder } from '#wishes/blocks'
import type { Intent, Understanding } from '#wishes/intents'
import { likelyBeside, untilKnown } from '#wishes/read'
import { says } from '#wishes/said'
import { toldBeside } from '#wishes/sorted'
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
  const now = await lookAround(text, chat, files, generation)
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
  const settled = settledBy(now, generation)
  const alone = (await settled?.isOther?.(now, generation)) ? null : (settled?.reading ?? null)
  const waits = alone ? orderPatience : patience
  const mayBeTalk = alone === null || (!keepsCode(alone) && mayMeanMore(alone, now))
  const asked =
    mayBeTalk || (!keepsCode(alone) && isReadBetter(alone, now))
      ? await askModels(now, generation, diag, services, waits)
      : null
  const reading = alone && (!asked || asked.isOpen || (!mayBeTalk && isTalk(asked))) ? alone : asked!
  Object.assign(diag, summaryOf(reading), { elapsedMs: Date.now() - startedAt })
  logDescribeFirstTrace35(generation.trace35, 'F', {
    intent: diag.intent ?? '',
    reason: diag.reason,
  })
  ensureConversationState20(chat).lastUnderstandDiag20 = diag
  return { ...reading, diag }
}

/**
 * "Note: he takes no milk" means nothing next week, and who he is stands further up. "I've sown beans and planted 6 tomatoes over there, write that down" is no 6 for
 * the log. Where no model can tell, the words have to do.
 */
function mayMeanMore({ deeds = [] }: Reading, { text, chat }: Situation): boolean {
  const isLongLog = deeds.some(isLog) && deeds.every(isLog) && text.split(/\s+/).length > mostWords
  return deeds.length > 0 && chat.messages.length > 1 && (says(text, 'person') || isLongLog)
}

/** No model has seen it, and each would keep the dots. */
const keepsCode = ({ deeds = [] }: Reading) => deeds.some(({ text }) => text.includes(struck))

/** That something is to be kept or changed words may know for certain. What, and for when, a capable model knows better. */
const isReadBetter = ({ deeds = [] }: Reading, { text, chat }: Situation): boolean =>
  isCapable() &&
  !chat.build &&
  deeds.some(({ changes, understanding }) => changes === 'at once' && ofRecords.includes(understanding.intent)) &&
  // A button that was typed is as plain as one that was pressed.
  !typedButton(text.trim(), chat)
const ofRecords: readonly Intent[] = [
  ...(['schedule_reminder', 'schedule_action', 'log_action', 'note_action'] as const),
  ...(['goal_action', 'tracked_action', 'idea_action'] as const),
]
const isTalk = ({ orders = [], understanding }: Reading) =>
  orders.length === 0 && ['chat', 'question', 'general_task'].includes(understanding.intent)
const isLog = ({ understanding }: Deed) => understanding.intent === 'log_action'
const mostWords = 10

/** What the same words mean may depend on what was sent and read before, and on what the app can do now. */
async function lookAround(text: string, chat: Chat, files: Attachment[], generation: Generation): Promise<Situation> {
  const messageId = generation.messageId20 ?? ensureMessageIds20(chat).at(-1)?.id20 ?? ''
  const now: Situation = { text, chat, files, messageId }
  const isOfFiles = async () => chat.fileTainted === true && (await isAboutFiles(chat, text))
  now.isAboutFiles = await guard('Looking into earlier files', isOfFiles, false)
  const isOfPages = async () =>
    isOfOpenPage(text, chat) || isAboutPages(chat, text, messageId, generation.controller.signal)
  now.isAboutPages = await guard('Looking into the page before', isOfPages, false)
  const known = () => Promise.all([untilKnown(text, chat), untilCommandsKnown(now)])
  await guard('Waiting until it is known what can be done', known, undefined)
  return now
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

/** Whoever only wants to talk waits no longer for a model that sorts. */
const patience = 8000
/** What the words have understood as well could be done by now. */
const orderPatience = 4000

async function askModels(
  now: Situation,
  generation: Generation,
  diag: UnderstandDiagnostics,
  services: Services | undefined,
  patience: number,
): Promise<Reading> {
  const { text, chat } = now
  setStatus('')
  if (state.currentChatId === chat.id) setFeedLive83('Thinking…')
  now.there = await guard('Looking up what is there', () => toldBeside(text, chat), [])
  const prompt = understandPrompt(now)
  noteOthersWords(chat, prompt)
  noteReadOfOthers(chat, prompt, toldElsewhere)
  const attempt = (prompt: string) => understandAttempt32({ prompt, text, chat, generation, diag, services, patience })
  const failed: Result = { ok: false, failReason: 'exception', candidate76: null }
  let result = await guard('Understanding a message', () => attempt(prompt), failed)
  if (result.ok && mayHaveMissedService(result, text) && !generation.stopped) {
    const second = await guard('Looking again for a service', () => attempt(`${prompt}\n${VAULT_FOCUS}`), failed)
    if (second.ok && hasFound(second)) result = second
  }
  // Of two wishes, a small model often takes up one, however quick it is.
  const [done, ...more] = result.ok && !isCapable() ? result.orders : []
  if (result.ok && done && more.length === 0 && likelyBeside(done, text, chat).length > 0 && !generation.stopped) {
    const focus = `[Ordered already: ${done.wish.name}. Order what else the message wants, and nothing if that is all.]`
    const second = await guard('Looking for another wish', () => attempt(`${prompt}\n${focus}`), failed)
    const others = second.ok ? second.orders.filter((order) => !isSameOrder(order, done)) : []
    result.orders.push(...others)
  }
  if (result.ok && result.understanding.intent !== 'clarify') {
    const { understanding, orders, dropped } = result
    return { understanding, orders, dropped }
  }
  diag.reason = result.failReason ?? 'clarify'
  const chatting: Understanding = { intent: 'chat', what_user_wants: text.trim(), requirements: [] }
  const answer = generation.stopped ? null : likelyAnswer(now)
  if (answer) return { understanding: { ...chatting, ...answer } }
  if (result.ok && !chat.build && now.files.length === 0 && soundsUnclear(text, chat)) return result
  // The model that answers finds out by itself, or asks.
  const unclear = result.ok && { unclear: result.understanding.what_user_wants }
  return { understanding: chatting, isOpen: true, ...unclear }
}

const hasFound = ({ understanding, orders }: Result & { ok: true }) =>
  Boolean(understanding.modelAsk87 || understanding.apiAsk88) || orders.some(({ wish }) => isCited(wish.name))

function mayHaveMissedService(result: Result & { ok: true }, text: string): boolean {
  const isDone = result.orders.length > 0 || result.understanding.vaultModelAnswer87
  return !isDone && !hasFound(result) && namesService(text)
}

/** The message names a service with models that the user may have a key for. */
function namesService(text: string): boolean {
  const words = text.toLowerCase().match(/[a-z0-9]+/g) ?? []
  const names = new Set(words.flatMap((word, index) => [word, `${word} ${words[index + 1] ?? ''}`.trim()]))
  const isKnown = (name: string) => vaultProvider87(name) !== null
  return guard('Looking for names of services', () => [...names].some(isKnown), false)
}
