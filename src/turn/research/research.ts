/*
 * Carries out a research for a turn and leaves the result in its answer. research() gets a plan of
 * questions, has pages read for them, and hands what was found as one Work to the writing, the
 * checks and the giving of sources. Plan and pages are kept on the user's message, saved after
 * each question and deleted once the turn is done, so one that lost its connection can go on from
 * them. Where no page could be read, fallBack() tries search results, then the model's own
 * knowledge. A stop while writing or checking ends in keepFound().
 */
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { repaint } from '#core/shows'
import { save } from '#core/storage'
import { chatWithFallbacksFor } from '#models/ask'
import { pinnedModel76 } from '#models/catalogue'
import { lastTurnNetworkFailed20 } from '#models/failures'
import { roomForFiles, roomForTalk } from '#models/long-talks/room-for-talk'
import { pickedModel76 } from '#models/picked-model'
import { usableRecoveryAnswer724 } from '#models/retries'
import type { Reply } from '#models/types'
import { deadline } from '#relay/deadline'
import { researchAsk85 } from '#rules/answers/research-reports'
import { readPlan, type Step } from '#rules/asks/research-asks'
import { literal } from '#rules/language/literal'
import { begunLarge, cut, shortenTitle } from '#rules/text'
import { untrusted } from '#rules/wire/model-calls'
import { PATIENCE } from '#rules/wire/patience'
import { showDoing, streamPainter } from '#talk/progress'
import type { AnsweringTurn, Outcome } from '#talk/turn-record'
import { type ReadPage, runDeepResearch } from '#tools/deep-research'
import { nobodyAnswered } from '#tools/outside/sources'
import { researchTopic } from '#tools/research-topic'
import { runTools } from '#tools/run'
import { groundedToolCtx33, hasRealToolResults33 } from '#tools/what-was-found'
import { withoutCodesRead } from '#turn/others/codes-read'
import { reachOf } from '#turn/others/what-models-may-reach'
import { checkBrief } from '#turn/research/check-research'
import { askWriter, grounding, note, sourcesAlone, type Work } from '#turn/research/research-work'
import { turnSays } from '#turn/says'

declare module '#core/records' {
  interface Message {
    /** How far the research for it has come: a page that is loaded anew goes on from there. */
    research?: { steps: Step[]; pages: Omit<ReadPage, 'text'>[] }
  }
}

const planMs = 60_000

/** Works for minutes in view of the user: plans, searches, reads, writes a report, and holds it against its sources. */
export async function research(turn: AnsweringTurn): Promise<Outcome> {
  const { chat, message, generation, understanding, text } = turn
  if (turn.answered || !understanding?.research) return 'next'
  // The end is fixed before the planning, so each later stage lives on what the earlier ones have
  // left.
  const until = Date.now() + PATIENCE.page.research
  const topic = researchTopic(text) ?? text.trim()
  const notes = message?.research
  const steps = notes?.steps ?? (await plan(turn, topic))
  // Thanks, or a wish for another form: the talk holds all that is needed.
  if (!steps) return 'next'
  nameChat(chat, topic, text)
  if (generation.stopped) return 'next'
  const pages = [...(notes?.pages ?? [])]
  // look() adds to this very array, so the notes on the message grow with the pages read, and
  // save() writes the present state.
  if (message) message.research = { steps, pages }
  const deep = await look(turn, topic, steps, pages)
  const work: Work = { turn, topic, deep, told: deep.pack, until, writingMs: 0 }
  turn.answered = true
  const isDone = generation.stopped ? keepFound(work, '') : await report(work)
  // report() gives false when the connection is gone; the notes then stay for the next try. A stop
  // counts as done, so a stopped research isn't taken up again.
  if (isDone && message) delete message.research
  return 'next'
}

/** A name that was made of the message begins with the topic, and not with the order to research it. */
function nameChat(chat: Chat, topic: string, text: string): void {
  // The title may be the start of the message with “…” behind it, so that mark is taken off before
  // comparing. A title that isn't the message's beginning stays, apart from a bare “Research”.
  const isOfMessage = topic !== text.trim() && text.trim().startsWith(chat.title.replace(/…$/, ''))
  if (!topic || (chat.title !== 'Research' && !isOfMessage)) return
  const name = begunLarge(topic)
  chat.title = isOfMessage ? shortenTitle(name, 60) : `Research: ${shortenTitle(topic, 32)}`
  repaint()
}

/** Nothing where the talk already holds the answer. */
async function plan(turn: AnsweringTurn, topic: string): Promise<Step[] | null> {
  const { chat, generation, text: message } = turn
  showDoing(generation, 'Planning the research…')
  const start = Date.now()
  const isFirst = !chat.messages.some(({ role, pagesRead }) => role === 'assistant' && pagesRead)
  // In a chat for research every message comes here. Whoever orders one in words gets it.
  const isOrdered = isFirst && researchTopic(message) !== null
  const prompt = [
    '[PLAN OF A RESEARCH] Which questions have to be answered for a report on the topic below? Reply with 2 to 4 lines and nothing else. Each line holds one short question in the language of the topic, then " | ", then the words to search the web with for it.',
    !isOrdered &&
      `When the message asks for nothing new to be looked up, such as ${isFirst ? 'a greeting or a question about the user’s own life (“What is my dog called?”)' : 'thanks or another form of the last report'}, reply with NONE.`,
    `Example: How loud are they? | heat pump noise level dB\nTopic: ${topic}`,
  ]
  const limit = deadline(planMs, generation.controller.signal)
  const ask = () => chatWithFallbacksFor(chat.id, prompt.filter(Boolean).join('\n'), { stop: limit.signal })
  // Whatever throws becomes a failure, and so an empty plan: the research then goes on with the
  // topic as its one question.
  const { text, failure } = await guard<Reply>('Planning a research', ask, { text: '', failure: { kind: 'fault' } })
  limit.met()
  // Three outcomes: a list of steps, an empty list when nothing usable came, and null when the
  // model finds nothing to look up. A first order in words overrules null.
  const steps = failure || limit.timedOut() ? [] : readPlan(text)
  if (!steps && !isOrdered) return null
  if (generation.stopped) return []
  const usual = { asks: cut(begunLarge(topic), 160), query: cut(topic, 120) }
  // Whoever plans may have read a mail here, and what stands in that is nothing to search for.
  const { maySearch } = reachOf(turn, '')
  // A step is searched without the codes read here. Where nothing is left of its words, or
  // maySearch() refuses them, the topic is searched instead, while the question itself stays as
  // planned.
  const planned = steps?.length
    ? steps
        .map((step) => ({ ...step, query: withoutCodesRead(step.query, turn) }))
        .map((step) => (step.query && maySearch(step.query) ? step : { ...step, query: usual.query }))
    : [usual]
  const what = planned.length > 1 ? `${planned.length} questions` : 'one question'
  note({ chat, generation }, `✓ Planned the research: ${what}`, start)
  return planned
}

async function look(turn: AnsweringTurn, topic: string, steps: Step[], pages: Omit<ReadPage, 'text'>[]) {
  const { chat, generation } = turn
  let start = Date.now()
  // Handles two calls for a question: without pages when it begins, which sets the clock and lists
  // the questions still ahead, and with the pages when it is done.
  const onStep = (step: Step, read?: readonly ReadPage[]) => {
    if (!read) {
      start = Date.now()
      generation.ahead = steps.slice(steps.indexOf(step) + 1).map(({ asks }) => asks)
      showDoing(generation, step.asks)
      return
    }
    const many = read.length === 1 ? '1 page' : `${read.length} pages`
    note(turn, read.length > 0 ? `✓ ${step.asks} — ${many} read` : `✕ ${step.asks} — nothing found to read`, start)
    for (const { text: _, ...page } of read) if (!pages.some(({ url }) => url === page.url)) pages.push(page)
    save(chat)
  }
  const model = pinnedModel76() || pickedModel76(chat)
  // With 100,000 for files and 60,000 for talk this is the smaller of 80,000 and 30,000, so
  // 30,000. With 10,000 for files it is 8,000: the floor of 24,000 can't lift it above four fifths
  // of the room for files.
  const room = Math.floor(Math.min(roomForFiles(model) * 0.8, Math.max(24_000, roomForTalk(model) / 2)))
  const { signal } = generation.controller
  // `before` gets a copy, because onStep adds to `pages` while the research runs.
  const deep = await runDeepResearch(topic, { steps, signal, chatId: chat.id, room, before: [...pages], onStep })
  generation.ahead = undefined
  generation.doing = undefined
  // Of the whole message, where the order to research has been taken off the topic.
  deep.ask85 = researchAsk85(turn.text)
  return deep
}

/** False when the connection is gone, and the turn will be taken up again. */
async function report(work: Work): Promise<boolean> {
  const { turn, deep } = work
  const { generation, answer } = turn
  // Taken before fallBack(), which may fill deep.pack with search results. It stays false then,
  // and a writing that brings nothing ends in the model's failure instead of a list of excerpts.
  const isRead = deep.pack !== ''
  if (!isRead && !(await fallBack(work))) return !answer.failure
  const start = Date.now()
  showDoing(generation, 'Writing the report…')
  const paint = streamPainter(generation)
  const onText = (text: string) => {
    generation.doing = undefined
    paint(text)
  }
  const reply = await askWriter(work, orderFor(work), onText)
  work.writingMs = Date.now() - start
  if (generation.stopped) return keepFound(work, generation.partial ?? '')
  if (reply.failure && lastTurnNetworkFailed20(generation)) {
    Object.assign(answer, { content: reply.text, failure: reply.failure })
    return false
  }
  let brief = reply.failure ? '' : reply.text.trim()
  const written = (generation.partial ?? '').trim()
  // A writing that broke off counts as a report above 400 characters. With 150 it is dropped, and
  // where pages were read, what they say stands in its place.
  if (!brief && written.length > 400) {
    brief = written
    note(turn, '⏸ The writing broke off: this is as far as it came')
  }
  if (!brief && !isRead) Object.assign(answer, { content: reply.text, failure: reply.failure })
  else {
    if (brief) note(turn, '✓ Wrote the report', start)
    const checked = brief ? await checkBrief(work, brief) : sourcesAlone(work)
    if (generation.stopped) return keepFound(work, checked)
    // The gaps go below the text after all checks, so no rewriting can drop or answer them.
    answer.content = withGaps(work, checked)
  }
  giveSources(work)
  generation.doing = undefined
  return true
}

function giveSources({ turn, deep, told }: Work): void {
  const { sources, readCount } = deep
  turn.toolContext = told
  if (sources.length > 0) Object.assign(turn.answer, { sources, pagesRead: readCount })
}

function withGaps({ turn, deep: { gaps } }: Work, brief: string): string {
  return gaps.length > 0
    ? `${brief}\n\n${turnSays(turn.chat)('research.gaps', { gaps: gaps.map(literal).join(' · ') })}`
    : brief
}

/** What is there when the user has had enough: the report as far as it was written, or else what was read for it. */
function keepFound(work: Work, brief: string): true {
  const { turn, deep } = work
  const { sources } = deep
  const list = sources.map(
    ({ title, snippet }, at) => `- **${literal(title ?? '')}** — ${literal(snippet ?? '')} [${at + 1}]`,
  )
  const found = list.length > 0 ? `${turnSays(turn.chat)('research.stopped')}\n\n${list.join('\n')}` : ''
  // A beginning of 200 characters or fewer tells less than the list of pages, so the list is
  // shown. Its numbers follow the order of the sources, as [n] does in a report.
  turn.answer.content = brief.trim().length > 200 ? brief : found
  giveSources(work)
  return true
}

function orderFor({ topic, deep }: Work): string {
  // Where official sources ran short, officialShort85 lifts the rule to use no others, and
  // checkBrief() says so in a note.
  const { ask85, officialShort85, gaps, readCount } = deep
  // Parts that don't apply are false or empty and fall out before the lines are joined. The
  // sources go along as the call's context, hence “sources above”.
  return [
    `[RESEARCH REPORT] Write a well-structured research report that answers this: ${topic}`,
    'Begin with the answer in two or three sentences. Then go into what matters, with clear headings and bullet points. Be thorough, without padding. Write in the language of the topic.',
    'Base it on the numbered sources above, and put the number of its source behind each statement, as in [1] or [2]. Write no list of sources at the end.',
    grounding,
    'Say plainly where sources disagree or are thin. What contradicts is told as carefully as what agrees; two sites with the same text are one source; "Not enough reliable information" is a finding. Never say that you have no access to the web.',
    readCount === 0 && 'No page could be read in full: the sources are results of a search, so treat them as leads.',
    gaps.length > 0 && `Nothing could be read on these questions, so don't answer them: ${gaps.join(' · ')}`,
    ask85.points > 0 &&
      `HARD RULE: exactly ${ask85.points} points, numbered from 1, and no other numbered or bulleted points.`,
    ask85.officialOnly &&
      !officialShort85 &&
      'HARD RULE: use only the official sources, and pass over any commercial page.',
  ]
    .filter(Boolean)
    .join('\n')
}

const usedUp = 'The web search has used up its free allowance for now'

/** No page could be read. Then search results have to do, or what the model knows, and the answer says which. */
async function fallBack(work: Work): Promise<boolean> {
  const { turn, topic, deep } = work
  const { generation, answer, chat } = turn
  const { signal } = generation.controller
  const q = cut(topic, 120)
  const isUsedUp = deep.misses.some(({ why }) => why === 'used up')
  // Words that were not to leave the device aren't put to a second search either.
  if (!deep.declined) {
    showDoing(generation, 'Looking for other sources…')
    const requests = ['web_search', 'wiki'].map((type) => ({ type, q }))
    const { text, sources } = await runTools(requests, { signal, chatId: chat.id })
    if (hasRealToolResults33(text)) {
      const pack = groundedToolCtx33(text)
      work.told = untrusted(pack, 'web')
      // `deep` is filled much as if pages had been read, so the writing, the checks and
      // giveSources() can work on it. readCount stays as it was, and its 0 tells orderFor() and
      // review() that these are search results. The gaps go, because this search was for the whole
      // topic.
      Object.assign(deep, { pack, sources, gaps: [] })
      note(turn, '✕ No page could be read in full: this rests on search results')
      return true
    }
  }
  if (generation.stopped) return false
  const why = deep.declined
    ? 'The search was not made, since its words were not to leave this device'
    : isUsedUp
      ? usedUp
      : 'No sources could be read just now'
  note(turn, `✕ ${why}`)
  showDoing(generation, 'Answering from what is known…')
  const reply = await askWriter(work, fromKnowledge(topic))
  generation.doing = undefined
  if (reply.failure && lastTurnNetworkFailed20(generation)) {
    Object.assign(answer, { content: reply.text, failure: reply.failure })
    return false
  }
  const known = reply.failure ? '' : reply.text
  const name = cut(topic, 80)
  const says = turnSays(turn.chat)
  const reason = deep.declined ? 'declined' : isUsedUp ? 'usedUp' : ''
  // A usable answer stands below a sentence that tells why it comes from knowledge. Otherwise a
  // known reason is told together with the topic; without one, nobodyAnswered() decides between
  // two other texts.
  answer.content = usableRecoveryAnswer724(known)
    ? `${says('research.known', { why: reason })}\n\n${known.trim()}`
    : reason
      ? says('research.nothing', { why: reason, topic: name })
      : says(nobodyAnswered(deep) ? 'research.away' : 'research.unfound', { topic: name })
  return false
}

/**
 * Goes out in place of the [RESEARCH REPORT] order and bars citations, as there are no numbered
 * sources they could refer to.
 */
const fromKnowledge = (topic: string) => `VEXORA — RESEARCH FALLBACK (answer last, once)
The user asked for research on "${topic}". Status: FAILED, no source could be read.
Answer from your own knowledge, in the language of the topic, with one short line saying so. Hard rules: never claim that a source was read; never invent citations, links or source numbers; never present guesses as today's facts (availability, prices, showtimes, news); never invent search results. Say plainly what is known and what can't be verified.`
