import type { Generation } from '#core/generation'
import { serializeFor72 } from '#models/cut-to-fit'
import { assembleContext72 } from '#models/earlier-messages'
import { circuitOpen85, endShortRests } from '#models/failures'
import { noteTooMuch } from '#models/long-talks/room-for-talk'
import { attempt, D72, isCancelled, timeLeft, W72 } from '#models/one-try'
import { loopNote, withoutLoop } from '#models/repetition'
import { isPlumbingReply } from '#models/reply-guards'
import { needsUser, runPass, won } from '#models/try-ways'
import type { Attempt, Leg, ModelCall, ModelMessage, Walk, Win } from '#models/types'
import { isUnheard } from '#models/unheard'
import { effectiveModel85, holdsFiles, legs, relayOptions } from '#models/ways'
import { shouldQueue } from '#relay/connection'
import { pause } from '#relay/deadline'
import { isFailed } from '#render/failure-answers'
import { PATIENCE } from '#rules/wire/patience'
import { groundedToolCtx33 } from '#tools/what-was-found'

/** When the first pass has no answer: passing failures once more, whoever rests, and two plainer questions. */
export async function recover(walk: Walk): Promise<void> {
  for (const step of [retryPass, askWithLess, wakeResting, askPlainly]) {
    if (walk.result || isOver(walk)) return
    walk.result = await step(walk)
  }
}

/** Without a connection, each further try would fail as well. */
function isOver(walk: Walk): boolean {
  const isResting = walk.isAlone && restOf(walk) > longestPause
  if (walk.isAlone && needsUser(walk)) return true
  return isResting || shouldQueue() || isCancelled(walk) || walk.pinnedDown76 || walk.missingKey138 !== null
}

const shortPause = 2500
const limitPause = 10_000
const mostRetried = 4
/** Nobody wants to watch a longer pause: then the user is told when to ask again. */
const longestPause = 60_000

async function retryPass(walk: Walk): Promise<Win | null> {
  // Of a model that is alone, the words are to be seen as they come also on its second try.
  const passing = legs
    .filter((leg) => (walk.isAlone || !leg.streams) && failedInPassing(walk, leg))
    .slice(0, mostRetried)
  if (passing.length === 0) return null
  const isLimited = walk.attempts.some((one) => mayPass(walk, one) && hasLimit(one))
  const ms = isLimited ? Math.max(shortPause, restOf(walk) || limitPause) : shortPause
  const { generation } = walk
  if (generation && isLimited) generation.pausedUntil = Date.now() + ms
  if (timeLeft(walk, W72) > ms + shortPause) await sleepCancellable72(ms, walk.stop)
  delete generation?.pausedUntil
  if (timeLeft(walk, W72) <= 0) return null
  return runPass(walk, passing)
}

/** How long the service that was asked last still wants to be left alone, with a moment for clocks that differ. */
function restOf({ attempts }: Walk): number {
  const until = attempts.findLast(({ outcome }) => outcome !== 'skipped')?.restsUntil
  return until ? Math.max(0, until - Date.now() + 500) : 0
}

/** Both ways to a service, streamed and whole, have to have failed so. */
function failedInPassing(walk: Walk, { id }: Leg): boolean {
  const own = walk.attempts.filter(
    ({ provider, outcome }) => outcome !== 'skipped' && (provider === id || provider === `${id}-stream`),
  )
  return own.length > 0 && own.every((one) => mayPass(walk, one))
}

/** Where others can answer, nobody waits for one that has reached its limit. */
function mayPass({ isAlone }: Walk, one: Attempt): boolean {
  return one.outcome === 'transient' || (isAlone && one.outcome === 'terminal' && hasLimit(one))
}

const hasLimit = ({ err = '' }: Attempt) => /RATE_LIMITED|429/.test(err)

/** A shorter context, for a service that the whole one was too much for. */
async function askWithLess(walk: Walk): Promise<Win | null> {
  const asked = legs.find((leg) => (walk.isAlone || leg.id === 'pollinations') && leg.rides(walk))
  const isUp = asked && (walk.isAlone ? !failedInPassing(walk, asked) : !walk.exhausted76 && !circuitOpen85(asked.id))
  if (!isUp || timeLeft(walk, D72) < 10_000) return null
  const leg: Leg = { ...asked, level: 2 }
  const payload = serializeFor72(leg.id, walk.context, leg.level)
  if (!payload) return null
  const wasTooMuch = walk.attempts.some(({ err }) => err === 'BAD_REQUEST')
  const result = await attempt(walk, { leg, payload, until: D72 })
  if (wasTooMuch && result.outcome === 'ok') noteTooMuch(effectiveModel85(walk))
  return result.outcome === 'ok' ? won(walk, leg, payload, result.answer) : null
}

/** With nobody else left, a service that rests may as well be asked: it may have recovered long since. */
function wakeResting(walk: Walk): Promise<Win | null> {
  const resting = walk.attempts.filter(({ reason }) => reason === 'circuit_open').map(({ provider }) => provider)
  walk.wakesAll = true
  return runPass(
    walk,
    legs.filter(({ id }) => resting.includes(id)),
  )
}

/** What has failed, as the model is told it, and how the user is told where the answer comes from. */
const statuses = {
  file: [
    'The document of this turn could not be read.',
    "I couldn't read the document just now — answering from what you sent:",
  ],
  lookup: [
    'The web lookup of this turn did not complete.',
    "The web lookup didn't come through — answering from my knowledge:",
  ],
  plain: ['The answering services missed the question just now.', 'Answering from my knowledge:'],
} as const

const honesty = `Answer the request from your own knowledge, as a normal question, and keep to these rules:
- Never claim that you have read the document or the page.
- Never invent a stream, a download or a link that could be played.
- Never present a guess as checked live data: availability, prices, showtimes, news or streaming status.
- Never invent search results, citations or the output of a service.
- Where you do not know, say plainly what you do know and what you cannot check.`

/** One plain question without files and tool results. It may be the one call beyond the most. */
async function askPlainly(walk: Walk): Promise<Win | null> {
  const { context, chat, generation } = walk
  // What a picture shows is no knowledge that anybody has.
  if (context.pictures?.length || nobodyHeard(walk)) return null
  const [status, lead] = statuses[context.fileCtx ? 'file' : hasEmptyLookup(context.toolCtx) ? 'lookup' : 'plain']
  const userPrompt = `VEXORA LAST-RESORT ANSWER (given once)
The user's request: "${context.question.trim()}"
Status: FAILED. ${status}
${honesty}`
  const plain = assembleContext72({ chat, generation, userPrompt, systemFull: context.systemFull })
  const payload = serializeFor72('unified', plain, 0)
  const leg = legs.find((one) => one.keepsModel && !one.streams && one.rides(walk))
  // A model that is alone and just doesn't get to answer is better asked the whole question again.
  if (!payload || !leg || (walk.isAlone && failedInPassing(walk, leg))) return null

  const { model, maxTokens, pin } = relayOptions(walk)
  const viaRelay = (call: ModelCall) =>
    walk.adapters.relay(call, { model, maxTokens, pin, purpose: 'chat', fileTurn: holdsFiles(plain) })
  const ask = ({ ...call }: ModelCall) => {
    delete call.generation
    return leg.id === 'unified' ? viaRelay(call) : leg.ask(walk, call)
  }
  const result = await attempt(walk, { leg, payload, until: D72, ask, recordedAs: 'unified', overCap: true })
  if (result.outcome !== 'ok' || !usableRecoveryAnswer724(result.answer.text)) return null
  const win = won(walk, leg, payload, result.answer)
  return { ...win, value: `${lead}\n\n${win.value.trim()}`, provider: 'unified' }
}

/** The server was away, so nobody has failed at the document: once it is back, the whole question is asked again. */
function nobodyHeard({ attempts }: Walk): boolean {
  const asked = attempts.filter(({ outcome }) => outcome !== 'skipped')
  return asked.length > 0 && asked.every(isUnheard)
}

/** Real words, and neither a failure line nor the app's own workings. */
export function usableRecoveryAnswer724(answer: string): boolean {
  const text = answer.trim()
  return text.length >= 2 && !isFailed({ content: text }) && !isPlumbingReply(text)
}

function hasEmptyLookup(toolCtx: string): boolean {
  return toolCtx.length > 40 && !groundedToolCtx33(toolCtx)
}

const mostContinuations = 5
const continuationMs = PATIENCE.page.firstWord
const cappedNote = 'I’ve continued as far as I can in this reply — say continue and I’ll carry on from where I stopped.'

/** An answer that ended at the model's limit goes on in further calls, without a seam. */
export async function continueAnswer(walk: Walk): Promise<void> {
  const { result } = walk
  if (!result?.leg || !Array.isArray(result.payload)) return
  const leg: Leg = { ...result.leg, level: 0, cap: continuationMs }
  let { finish } = result
  for (let count = 0; finish === 'length' || finish === 'loop'; count += 1) {
    const better = finish === 'loop' ? result.value : withoutLoop(result.value, result.payload, true)
    if (better !== null) {
      result.value = `${better}\n\n${loopNote}`
      return
    }
    if (count === mostContinuations) {
      result.value += `\n\n${cappedNote}`
      return
    }
    const answered = lastAnswered(result.value)
    const soFar = answered > 0 ? `${result.value}\n` : atWordEnd(result.value)
    const payload: ModelMessage[] = [
      ...result.payload,
      { role: 'assistant', content: soFar },
      { role: 'user', content: goOn(answered) },
    ]
    const onText = walk.onText && ((text: string) => walk.onText?.(soFar + text))
    const next = await attempt(walk, {
      leg,
      payload,
      until: W72,
      onText,
      ask: (call) => leg.ask(walk, { ...call, generation: null }),
    })
    if (next.outcome !== 'ok') return
    result.value = soFar + next.answer.text
    finish = next.answer.finish
  }
}

function goOn(answered: number): string {
  const rules = 'Do not repeat anything, and do not ask whether to continue.'
  if (answered === 0) return `Continue from exactly where your reply stopped. ${rules}`
  return `Questions 1 to ${answered} are already answered. Begin with question ${answered + 1}, answer the next 20 questions of this part, then stop. ${rules}`
}

/** Back to the last blank when it is near, so that the seam never falls inside a word. */
function atWordEnd(text: string): string {
  const end = /\s\S{0,39}$/.exec(text)
  return end ? text.slice(0, end.index + 1) : text
}

const listItem = /^\s*(?:\*\*)?(\d{1,4})[.)]\s/

/** The cut fell into the highest item of the list, so the one before it is the last whole one. */
export function lastAnswered(text: string): number {
  const numbers = new Set(text.split('\n').map((line) => Number(listItem.exec(`${line}\n`)?.[1])))
  let run = 0
  while (numbers.has(run + 1)) run += 1
  return Math.max(0, run - 1)
}

/** A pause before another walk. False as soon as the turn is stopped; otherwise what rested shortly may be tried again. */
export async function waitRetry87(generation: Generation | null, ms: number = 12_000): Promise<boolean> {
  if (!(await sleepCancellable72(ms, generation?.controller.signal))) return false
  endShortRests()
  return true
}

/** True when the time has passed, false as soon as it is stopped. */
export function sleepCancellable72(ms: number, stop?: AbortSignal | null): Promise<boolean> {
  return pause(ms, stop).then(
    () => true,
    () => false,
  )
}
