import type { Message } from '#core/records'
import { createOptions104 } from '#render/reply-options'
import { onlyFound } from '#rules/answers/citations'
import { citedAsFound } from '#rules/answers/cited-as-found'
import type { LiveAsk } from '#rules/asks/live-asks'
import { withoutAddresses } from '#rules/pages/urls'
import { cut, oneLine } from '#rules/text'
import { untrusted } from '#rules/wire/model-calls'
import type { AnsweringTurn, Dispatch, Outcome } from '#talk/turn-record'
import { guard16 } from '#tools/live/denied-results'
import { homeTown } from '#tools/live/places'
import { lookUpsFor, requestsFor } from '#tools/look-up-requests'
import type { ToolRequest } from '#tools/offers'
import { isAboutPages, pagesFromBefore } from '#tools/pages-before'
import { runTools, type ToolSection } from '#tools/run'
import { groundedToolCtx33, saidByPages, withoutHeader } from '#tools/what-was-found'
import { lookBeside } from '#turn/orders/page-beside'
import { withoutCodesRead } from '#turn/others/codes-read'
import { isMostSaid, writtenIn } from '#turn/others/of-own-words'
import { reachOf } from '#turn/others/what-models-may-reach'
import { besideKnown, tellKnown } from '#turn/tell-known-figures'
import { isQuestion, saysBye, wantsWords } from '#wishes/answers'
import { clausesOf } from '#wishes/clauses'
import { firstOf, is, said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

/** What a feature has found for the answer, and what the model has to know of it. */
export function takeFindings(turn: AnsweringTurn, { findings, vaultToolCtx, note, told, offers }: Dispatch): void {
  const { text = '', sources = [], steps = [], seen, ownTabs, recalled = [] } = findings ?? {}
  const { readFrom } = recalled.findLast((one) => one.readFrom?.length) ?? {}
  Object.assign(turn.answer, {
    steps: [...(turn.answer.steps ?? []), ...steps],
    ...(sources.length > 0 && { sources, pagesRead: sources.length }),
    ...(seen && { browse91: seen }),
    ...(ownTabs && { lvTask: ownTabs }),
    ...(readFrom && { readFrom }),
    ...(offers && createOptions104(offers)),
  })
  turn.recalled = recalled
  turn.toolContext = [turn.toolContext, text].filter(Boolean).join('\n\n')
  turn.question = [turn.question, vaultToolCtx, note].filter(Boolean).join('\n\n')
  // "Your parcel comes tomorrow, track it at …" says enough, though that page can't be read.
  const isNotice = told !== undefined && tellsItself(withoutAddresses(turn.text))
  if (told && (text || isNotice)) turn.known = { line: told, facts: [], isFirst: true }
  else if (told) {
    turn.answer.content = told
    turn.answered = true
  }
}

const tellsItself = (text: string): boolean => {
  const clauses = clausesOf(text)
  const isAsked = (clause: string) => wantsWords(clause) || is(firstOf(said(clause).pieces, 'and'), 'tell')
  return text.length > longEnough && !isQuestion(text) && !isToldAsOrder(clauses[0] ?? '') && !clauses.some(isAsked)
}
const longEnough = 80

/** Looks up what the message asks for, before a model answers from it. */
export async function lookUp(turn: AnsweringTurn): Promise<Outcome> {
  const { dispatch, chat, generation, answer } = turn
  if (turn.answered) return 'next'
  const requests = withinReach(turn, dispatch.preDetectedTools ?? [])
  if (requests.length === 0 || (await staysWithPage(turn, requests))) return followUp(turn)
  const [first] = requests
  generation.doing = first?.label ?? 'Looking it up…'
  const { text, sections, sources } = await runTools(requests, {
    signal: generation.controller.signal,
    chatId: chat.id,
  })
  generation.doing = undefined
  if (generation.stopped) return 'next'
  const [live] = turn.understanding?.live ?? searched(requests)
  const found = groundedToolCtx33(text)
  if (!found && turn.understanding?.live?.every(({ isGuess }) => isGuess)) return followUp(turn)
  // Once it has been found, "Thanks" is no town that had to be asked for.
  const city = live?.city !== undefined && found ? townOf(sections) || live.city || homeTown() : undefined
  if (live) answer.lookedUp = city ? { ...live, city } : live
  turn.results = found
  const steps = requests.map(({ label = 'Looked it up' }, at) => {
    return `${sections[at]?.status === 'success' ? '✓' : '✕'} ${label.replace(/…$/, '')}`
  })
  answer.steps = [...(answer.steps ?? []), ...steps]
  if (found && sources.length > 0) Object.assign(answer, { sources, pagesRead: 0 })
  if (showSong(turn, requests, sections)) return 'next'
  tellKnown(turn, sections, requests)
  if (turn.answered) return 'next'
  const pictures = sections.flatMap(({ images = [] }) => images)
  if (pictures.length > 0) {
    answer.imageUrls95 = pictures.map(({ url, title, description }) => ({ url, caption: title || description }))
  }
  turn.toolContext = [turn.toolContext, found && untrusted(found, 'web')].filter(Boolean).join('\n\n')
  const note = turn.known ? besideKnown(turn.known) : howToAnswer(sources.length > 0)
  turn.question += `\n\n${found ? note : nothingFound(sections)}`
  return 'next'
}

/**
 * A mail may have told whoever has sorted the message to put a private number into each search. Then the user's own words are
 * looked up.
 */
function withinReach(turn: AnsweringTurn, wanted: readonly ToolRequest[]): readonly ToolRequest[] {
  if (wanted.length === 0) return wanted
  const requests = wanted.map((one) => (one.q ? { ...one, q: withoutCodesRead(one.q, turn) || one.q } : one))
  const { maySearch } = reachOf(turn, turn.toolContext)
  const wordsOf = ({ type: _, label: __, ...inputs }: ToolRequest) =>
    Object.values(inputs).filter((one) => typeof one === 'string')
  if (requests.every((request) => maySearch(wordsOf(request).join(' ')))) return requests
  const own = writtenIn(turn, turn.text)
  // A word that only a note holds stays here, and the others are looked up.
  const isOpen = (word: string) => (/\d/.test(word) ? own.includes(word) : maySearch(word))
  const told = requests.map(({ q = '', ...request }) => ({ ...request, q: q.split(/\s+/).filter(isOpen).join(' ') }))
  const isKept = (one: ToolRequest) => one.q && isMostSaid(one.q, own) && maySearch(wordsOf(one).join(' '))
  if (told.every(isKept)) return told
  return own ? requestsFor(lookUpsFor(own, turn.chat)) : []
}

/** Of "london rn", London: the next question may go on from it. */
function townOf([section]: readonly ToolSection[]): string | undefined {
  const fact = section?.fact
  return fact && 'located' in fact ? fact.located.asked : undefined
}

const longestSong = 3500

/** The next question may go on from it. */
function searched(requests: readonly ToolRequest[]): LiveAsk[] {
  return requests.flatMap(({ type, q }) => (type === 'web_search' ? { type, q } : []))
}

/** A song is shown as it was found: a model would make up half of it. */
function showSong(turn: AnsweringTurn, requests: readonly ToolRequest[], sections: readonly ToolSection[]): boolean {
  const place = sections.findIndex(({ source, status }) => source === 'lyrics' && status === 'success')
  const { content = '', sources } = sections[place] ?? {}
  const words = withoutHeader(content)
  // Those of a search only lead to the words.
  if (words.length <= 60 || sources?.length) return false
  const { title, artist } = requests[place]!
  const name = `**Lyrics${title ? ` — ${title}` : ''}${artist ? ` by ${artist}` : ''}**`
  Object.assign(turn.answer, { content: `${name}\n\n${cut(words, longestSong)}`, outsideText: true })
  turn.answered = true
  return true
}

/** When a reply denies having results that are there: the reply with them. */
export async function useResults(turn: AnsweringTurn, reply: string): Promise<string | null> {
  const { chat, text, fileContext, results, answer, generation, answered, known } = turn
  if (!results || answered || known?.isFirst) return null
  const better = await guard16(chat.id, text, fileContext, results, reply, generation)
  if (better === reply) return null
  answer.steps = [...(answer.steps ?? []), '🔧 Used the tool results directly']
  return better
}

/** "How long does it last" may have been sorted as a question for the web, which knows many a strike. */
async function staysWithPage(turn: AnsweringTurn, requests: readonly ToolRequest[]): Promise<boolean> {
  const { chat, text, message, toolContext, generation } = turn
  const isOfWeb = !toolContext && !says(text, 'search') && requests.every(({ type }) => type === 'web_search')
  if (!isOfWeb) return false
  return (
    (await lookBeside(turn, text, 'of a search')) ||
    isAboutPages(chat, text, message?.id20, generation.controller.signal)
  )
}

/** "Who wrote it" is about the page that was read for the question before. */
async function followUp(turn: AnsweringTurn): Promise<Outcome> {
  const { chat, text, message, answer, toolContext, fileContext, dispatch, generation } = turn
  if (toolContext || fileContext || dispatch.vaultToolCtx || (await lookBeside(turn))) return 'next'
  const place = message ? chat.messages.indexOf(message) : -1
  const before = chat.messages.slice(0, Math.max(0, place))
  const found = await pagesFromBefore(before, text, generation.controller.signal)
  if (!found) {
    tellSources(turn, before)
    return 'next'
  }
  const { told, known, sources, isNamed } = found
  turn.toolContext = told
  turn.question += `\n\n${aboutPages}`
  if (isNamed) Object.assign(answer, { sources, pagesRead: sources.length })
  else turn.beside = { text: known, sources }
  return 'next'
}

const aboutPages =
  '[You have read the page above for the user before. Where the message can be about it, state only what the page says, and say so plainly if it isn’t covered there. Otherwise answer as if the page were not there.]'

/** A few exchanges back, "source?" and "which of them is cheaper?" may still mean what was found then. */
const recent = 4
/** "Source" and "the second one" */
const mostWords = 3
const mostSources = 5
const longestSnippet = 200

/** An answer names its sources by numbers alone. Without their addresses a model would make some up. */
function tellSources(turn: AnsweringTurn, before: readonly Message[]): void {
  const { sources = [] } = before.slice(-recent).findLast((one) => one.sources?.length) ?? {}
  const isShort = said(turn.text).pieces.length <= mostWords && !saysBye(turn.text)
  if (sources.length === 0 || !(isShort || isQuestion(turn.text))) return
  const told = sources
    .slice(0, mostSources)
    .map(({ title, url, snippet = '' }) => `${title}\n${url}\n${cut(oneLine(snippet), longestSnippet)}`.trim())
  const note = '[Sources of your earlier answer. Where you use one, name its address.]'
  turn.question += `\n\n${note}\n${untrusted(told.join('\n\n'), 'web')}`
}

/** Numbers and links that nothing stands behind, or another page. Models write them from habit. */
export function dropInvented({ chat, answer, toolContext, text }: AnsweringTurn, reply: string): string | null {
  const { sources = [] } = answer
  if (sources.length === 0 || !toolContext) return null
  const known = [toolContext, text, ...chat.messages.map(({ content }) => content ?? '')].join('\n')
  const found = onlyFound(reply, sources.length, (url) => known.includes(url.replace(/[/#]+$/, '')))
  const said = saidByPages(toolContext)
  const textAt = (place: string) => said.flatMap(({ url, text }) => (url === place ? text : [])).join('\n')
  return citedAsFound(
    found,
    sources.map(({ url }) => textAt(url)),
  )
}

function howToAnswer(hasSources: boolean): string {
  const cite = hasSources
    ? ' Behind each statement put the number of its source, as in [1]; write no list of sources.'
    : ''
  return `[The results above were found on the web just now. Answer from them, with their dates in mind.${cite} Where they don't answer the question, say so plainly.]`
}

/** Each reason is told as what it is: a search that could not be made has not found "nothing". */
function nothingFound(sections: readonly ToolSection[]): string {
  const told = sections.map(({ content, status }) => {
    if (status === 'blocked') return 'The search was not made: its words were not to leave this device.'
    return withoutHeader(content) || 'It could not be looked up just now.'
  })
  return `[${[...new Set(told)].join(' ')} Say so first, in one short sentence. Then add only what cannot have changed since you learnt it, and never present a guess as today's facts.]`
}
