import type { Source } from '#chats/messages/message-fields'
import type { Chat, Message } from '#core/records'
import { passagesFor } from '#files/for-model'
import { untrusted } from '#rules/wire/model-calls'
import { type Bearing, bearingOf } from '#tools/page-talk'
import { offerOf } from '#tools/read-url'
import { fetchPageRich88, openPageRead, type PageRead } from '#tools/search/read-page'
import { saysBye } from '#wishes/answers'

export interface PagesBefore {
  /** For the model, to answer from. */
  told: string
  /** They and the answer before them, to find out what a reply has taken from them. */
  known: string
  sources: Source[]
  /** The message has a word of theirs. Otherwise it may be about something else as well. */
  isNamed: boolean
}

const longestFollowUp = 200
const mostPages = 5
const mostOfPages = 6000

/** The pages that a message goes on from, with what they say on it. Nothing where it is about something else. */
export async function pagesFromBefore(
  before: readonly Message[],
  question: string,
  signal?: AbortSignal,
): Promise<PagesBefore | null> {
  const read = await bearingOn(before, question, signal)
  if (!read) return null
  const { pages, known, sources, isNamed } = read
  const told = pages.map(async ({ url, page, text }, at) => {
    const passages = await passagesFor(text, question, Math.floor(mostOfPages / pages.length))
    return `[PAGE ${at + 1}] ${url}\n${untrusted(`${offerOf(page)}${passages}`, page.via === 'browser' ? 'own-page' : 'page')}`
  })
  return { told: (await Promise.all(told)).join('\n\n'), known, sources, isNamed }
}

/**
 * Whether a question stays with the page that was just read: "when does the strike start" would otherwise be looked up on
 * the web, and answered from some other strike.
 */
export async function isAboutPages(
  { messages }: Chat,
  question: string,
  messageId?: string,
  signal?: AbortSignal,
): Promise<boolean> {
  const place = messages.findLastIndex(({ id20 }) => id20 && id20 === messageId)
  const read = await bearingOn(messages.slice(0, place < 0 ? undefined : place), question, signal)
  return read !== null && !read.isNews
}

interface Read extends Bearing {
  sources: Source[]
  known: string
  pages: { url: string; page: PageRead; text: string }[]
}

async function bearingOn(before: readonly Message[], question: string, signal?: AbortSignal): Promise<Read | null> {
  const last = lastRead(before)
  if (!last || question.length > longestFollowUp || saysBye(question)) return null
  const { sources, answer, isNext } = last
  const reads = sources.slice(0, mostPages).map(async ({ url, isOpen }) => {
    const again = () => fetchPageRich88(url, { signal, allowBrowseDeep: false, maxAgeMinutes: 15 })
    const page = isOpen ? openPageRead(url) : await again()
    return { url, page, text: page.fullText ?? page.text }
  })
  const pages = (await Promise.all(reads)).filter(({ text }) => text)
  if (pages.length === 0) return null
  const known = [...pages.map(({ text }) => text), answer].join('\n')
  const bearing = bearingOf(question, known)
  return bearing && (isNext || bearing.isNamed) ? { ...bearing, sources, known, pages } : null
}

/** In messages: a joke in between doesn't end the talk about a page, and another look-up does. */
const recent = 6

function lastRead(before: readonly Message[]): { sources: Source[]; answer: string; isNext: boolean } | null {
  const shown = before.filter(({ hidden71 }) => !hidden71).slice(-recent)
  const at = shown.findLastIndex(({ role, sources, lookedUp }) => role === 'assistant' && (sources?.length || lookedUp))
  const { sources = [], pagesRead, content = '', brought } = shown[at] ?? {}
  // One out of a file may be said to have read anything, and a link may agree to something as soon as it's opened.
  if (!pagesRead || brought) return null
  // "Ok thanks" speaks of nothing else.
  const isNext = shown.slice(at + 1).every(({ role, content = '' }) => role === 'assistant' || saysBye(content))
  return { sources, answer: content, isNext }
}
