import { answeredNow } from '#chats/message'
import { holdsOthersWords, surelyOwn } from '#chats/others-words'
import { guard } from '#core/guard'
import { inQuiet } from '#core/in-quiet'
import { late } from '#core/late'
import type { FeedPost, Message } from '#core/records'
import { repaint } from '#core/shows'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { allKnown } from '#memory/facts/all-known'
import { languageFact } from '#memory/facts/facts'
import { createPost104, type NewPost } from '#memory/feed/feed'
import {
  buildRegenPrompt104,
  type Found,
  isWorthTelling,
  type Material,
  pageOf,
  parseRegenReply104,
  tasteSummary104,
} from '#memory/feed/feed-notes-by-model'
import { mayHoldOthers } from '#memory/of-others'
import { cut } from '#rules/text'
import { searchWeb } from '#tools/search/web'

/** New notes, from what the user has told and from pages of the web. */

const legMs = 120_000
const shortest = 20
const mostKnown = 20
const most = { told: 20, searches: 3, perSearch: 3, snippet: 300, line: 200, lines: 8 }

/** Why there are no new notes: nothing to write from, nobody to write, or nothing new. */
type Lack = 'material' | 'model' | 'news'

interface Attempt {
  notes: NewPost[]
  lack?: Lack
}

let current: object | null = null
let lack: Lack | undefined

export const isWriting = (): boolean => current !== null
/** Why the latest try has brought nothing. */
export const lackOfNotes = (): Lack | undefined => lack

/**
 * Has notes written when the model has nothing else to do. A later call takes the place of an earlier one, since what
 * the Feed is to cover may have changed.
 */
export async function regenerateFeed104(): Promise<void> {
  const own = {}
  const isWanted = () => current === own
  current = own
  lack = undefined
  repaint()
  const outcome = await guard('Writing notes', () => inQuiet('Writing notes for your Feed', write, isWanted), null)
  if (!isWanted()) return
  current = null
  if (outcome) keepNotes(outcome)
  repaint()
}

export function stopWriting(): void {
  current = null
}

/** For good: what is being written just now ends as well, and what was suggested goes. */
export function turnFeed(isOn: boolean): void {
  const { feed104: feed } = state
  if (!isOn) {
    stopWriting()
    feed.queue = feed.queue.filter(({ status }) => status !== 'pending')
  }
  feed.isOff = !isOn
  save()
}

/** For a turn in which the user waits for them. */
export async function writeNow(stop: AbortSignal): Promise<FeedPost[]> {
  const attempt = await write(stop)
  const posts = stop.aborted ? [] : keepNotes(attempt)
  repaint()
  return posts
}

function keepNotes(attempt: Attempt): FeedPost[] {
  lack = attempt.lack
  const { feed104: feed } = state
  const now = Date.now()
  // The first one is the newest, so that it stands first.
  const posts = attempt.notes.flatMap((note, place) => createPost104(feed, note, now - place) ?? [])
  if (posts.length > 0) {
    feed.lastGen = now
    save()
  }
  return posts
}

async function write(stop: AbortSignal): Promise<Attempt> {
  const { brief, posts, taste } = state.feed104
  const known = whatIsKnown()
  const recent = recentLines()
  if (!brief && known.length + recent.length === 0) return { notes: [], lack: 'material' }
  const searches = brief ? await searchesFor(brief, stop) : []
  // Whoever has no answer to that has no notes to write either.
  if (!searches) return { notes: [], lack: 'model' }
  const found = brief && searches.length === 0 ? null : await lookUp(searches, stop)
  if (found?.length === 0 && known.length + recent.length === 0) return { notes: [], lack: 'news' }
  const material: Material = {
    brief,
    taste: tasteSummary104(state.feed104),
    recent,
    known,
    found,
    told: [...posts.slice(-most.told).map(({ title }) => title), ...taste.unwanted],
  }
  const prompt = buildRegenPrompt104(material)
  const system = 'You write short Feed posts. Follow the shape exactly: TITLE: then BODY: per post.'
  const reply = await late.auxCall79?.(prompt, system, {
    timeoutMs: legMs,
    leastLength: shortest,
    purpose: 'feed-regenerate',
    stop,
  })
  if (!reply?.trim()) return { notes: [], lack: 'model' }
  const given = `${prompt} ${new Date().toISOString()}`
  const from = !found ? 'From what you want to read about' : 'From your goals and what you have told Vexora'
  const notes = parseRegenReply104(reply)
    .filter((note) => isWorthTelling(note, material, given))
    .map((note) => {
      const { title, body } = note
      const page = pageOf(note, material)
      if (!page) return { title, body, why: from }
      return { title, body, why: 'found on the web', page: { title: page.title, url: page.url } }
    })
  return { notes, lack: notes.length > 0 ? undefined : 'news' }
}

function whatIsKnown(): string[] {
  const goals = state.goals104.list
    .filter(({ status, muted }) => status === 'active' && !muted)
    .map(({ title, timeframe, entries }) => {
      const latest = entries.at(-1)?.text
      return `Goal: ${title}${timeframe && ` (by ${timeframe})`}${latest ? `; latest progress: ${cut(latest, most.line)}` : ''}`
    })
  const known = allKnown().flatMap(({ text }) => (text.startsWith(languageFact) ? [] : text))
  return [...goals, ...known].filter((line) => !mayHoldOthers(line)).slice(0, mostKnown)
}

/**
 * Nothing of a temporary chat goes on from there. Where others have had their say only the user's own words do: the Feed would tell
 * the rest as the app's.
 */
function recentLines(): string[] {
  const chat = openChat()
  if (!chat || isTemporary(chat)) return []
  // What has no answer yet is the order for these notes, and tells nothing to write of.
  const now = chat.messages.lastIndexOf(answeredNow(chat)!)
  const isAnswered = chat.messages.slice(now + 1).some(({ role, content }) => role === 'assistant' && content.trim())
  const told = now < 0 || isAnswered ? chat.messages : chat.messages.slice(0, now)
  const isShared = holdsOthersWords(chat)
  return told
    .slice(-most.lines)
    .map((message) => ({ ...message, content: isShared ? ownWordsIn(message) : message.content }))
    .filter(({ role, hidden71, content }) => role !== 'system' && !hidden71 && content?.trim())
    .map(({ role, content }) => `${role === 'user' ? 'Them' : 'Vexora'}: ${cut(content.trim(), most.line)}`)
}

const ownWordsIn = (message: Message) => (message.role === 'user' ? surelyOwn(message) : '')

/** Pages that no note has told of. Only the words of the brief are searched for, never what else is known of the user. */
async function lookUp(searches: readonly string[], stop: AbortSignal): Promise<Found[]> {
  const known = new Set(state.feed104.posts.map(({ page }) => page?.url))
  const found = await Promise.all(searches.map((words) => searchWeb(words, stop)))
  const fresh = found.flatMap((pages) => pages.filter(({ url }) => !known.has(url)).slice(0, most.perSearch))
  const pages = new Map(fresh.map((page) => [page.url, { ...page, snippet: cut(page.snippet, most.snippet) }]))
  return [...pages.values()]
}

/** None where no page would help, null when no model answers. It is asked once for each brief. */
async function searchesFor(brief: string, stop: AbortSignal): Promise<string[] | null> {
  const { searches } = state.feed104
  if (searches.brief === brief) return searches.words
  const prompt = `Somebody wants to read short notes on this:\n${brief}\n\nWhich web searches find fresh and useful pages for it? One to ${most.searches}, each a few words in the same language, one a line and nothing else. Where no page would help, answer NONE.`
  const reply = await late.auxCall79?.(prompt, 'You write web searches.', {
    timeoutMs: legMs,
    purpose: 'feed-searches',
    stop,
  })
  if (!reply?.trim()) return null
  const words = reply
    .split('\n')
    .map((line) => line.replace(/^\s*(?:[-*•]|\d[.)])?\s*["“]?|["”\s]+$/g, ''))
    .filter((line) => line && line.length <= 120 && !/^none\W*$/i.test(line))
    .slice(0, most.searches)
  state.feed104.searches = { brief, words }
  return words
}
