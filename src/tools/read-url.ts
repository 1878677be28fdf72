import { mayOpenUnseen } from '#chats/lists/opened-unseen'
import type { Source } from '#chats/messages/message-fields'
import { withoutPasted } from '#chats/others-words'
import type { Chat } from '#core/records'
import { isTemporary } from '#core/temporary'
import { passagesFor } from '#files/for-model'
import { pinnedModel76 } from '#models/catalogue'
import { roomForFiles } from '#models/long-talks/room-for-talk'
import { pickedModel76 } from '#models/picked-model'
import { urlsSaid } from '#rules/asks/address-said'
import { isBareUrlTurn } from '#rules/asks/page-wanted'
import { tellingOf } from '#rules/language/languages'
import { type PageState, pageStateLabel } from '#rules/pages/page-state'
import { leavesOpen, offerLine106, offerVsPage106, productAsk, wrongProduct106 } from '#rules/pages/product-pages'
import { normalizeUrl } from '#rules/pages/urls'
import { cut } from '#rules/text'
import { storeName106 } from '#rules/time/watched-pages'
import { untrusted } from '#rules/wire/model-calls'
import type { Findings } from '#tools/look-ups'
import { cardOf, fetchPageRich88, keepOpenPage, type PageRead } from '#tools/search/read-page'
import { verifiedRecord106 } from '#tools/search/verified-pages'
import { tellUnread } from '#tools/unreadable-pages'
import { mayOpenGiven, wantsLink } from '#wishes/answers'

interface Wanted {
  /** The product that the page is to show. */
  product?: string
  /** Its price or stock is asked for. */
  productCheck?: boolean
  signal?: AbortSignal
}

/** The model still has to answer. */
interface Answerable {
  handled: boolean
  findings?: Findings
  note?: string
  told?: string
  /** The page could be read only in a browser that the user sees and can sign in with. */
  forBrowser?: string
  /** It is a page of a site, which may say more behind its links and buttons. */
  leadsOn?: true
}

/** A page is read for one question: more of it would cost a model at home a minute. */
const mostOfPages = 24_000
const mostPages = 5

/**
 * Reads the pages that a message names, for the model to answer from them and from nothing else. What can't be read the
 * app tells by itself, with the reason.
 */
export async function readUrlDeterministic20(
  chat: Chat,
  address: string,
  question: string,
  { product, productCheck, signal }: Wanted = {},
): Promise<Answerable> {
  const named = mayBeRead(chat, address, question)
  if (named.length === 0) return { handled: false }
  const asks = productCheck ? (productAsk(question) ?? { price: true, stock: true }) : undefined
  const reads = await Promise.all(
    named
      .slice(0, mostPages)
      .map(async (url) => ({ url, read: await fetchPageRich88(url, { signal, product: asks }) })),
  )
  const found = reads.filter(({ read }) => read.text)
  const missing = reads.filter(({ read }) => !read.text)
  const [{ read: only }, ...more] = reads as [(typeof reads)[0], ...typeof reads]
  const isAlone = more.length === 0
  const isOther = Boolean(product && only.text && wrongProduct106(only, product))
  const isOpen = Boolean(asks && only.text && leavesOpen(only, asks))
  if (asks && !isTemporary(chat) && only.text && !isOther && !isOpen && isAlone)
    verifiedRecord106(only.pageUrl ?? address, only.offer?.name || only.title || question)
  const forBrowser = !isAlone ? '' : isOther ? otherProduct(product!) : isOpen ? noPrice : whyBrowser(only)
  return {
    handled: false,
    ...(forBrowser && { forBrowser }),
    ...(only.text && !only.isPdf && isAlone && { leadsOn: true as const }),
    ...(missing.length > 0 && { told: toldUnread(missing, chat, question) }),
    findings: {
      text: await textOfPages(found, chat, question),
      sources: found.map(({ url, read }, at): Source => {
        return { n: at + 1, url: read.pageUrl ?? url, title: read.title || shown(url) }
      }),
      steps: reads.map(({ url, read }) => (read.text ? `✓ Read ${shown(url)}` : `✕ Could not read ${shown(url)}`)),
      seen: found.map(({ read }) => cardOf(read)).find(Boolean),
    },
    note: [
      (isBareUrlTurn(question) || !/\s/.test(question.trim())) && 'Summarise this page.',
      found.length > 0 && howToAnswer(found.length > 1, productCheck && isAlone ? storeName106(address) : ''),
      missing.length > 0 &&
        `[The user has been told that these pages could not be read: ${missing.map(({ url }) => url).join(', ')}. Never guess what they say.]`,
      named.length > mostPages && `[Only the first ${mostPages} pages were read. Say so.]`,
      product && found.length > 0 && `The page is meant to show this product: ${product}. If it shows another, say so.`,
    ]
      .filter(Boolean)
      .join(' '),
  }
}

interface ReadAt {
  url: string
  read: PageRead
}

/** In a mail that was pasted, a link may confirm something as soon as it's opened. */
function mayBeRead(chat: Chat, address: string, question: string): string[] {
  const pasted = chat.messages.findLast(({ role }) => role === 'user')?.pasted
  const own = withoutPasted({ content: question, pasted })
  const mayOpen = (url: string) =>
    own.includes(url)
      ? normalizeUrl(url) === normalizeUrl(address) || mayOpenGiven(url, own)
      : mayOpenUnseen(normalizeUrl(url), chat, wantsLink(own))
  return [...new Set([address, ...urlsSaid(question)])].filter(mayOpen)
}

/** What bears on the question, as much of each as the model has room for. */
async function textOfPages(found: readonly ReadAt[], chat: Chat, question: string): Promise<string> {
  const room = Math.min(mostOfPages, roomForFiles(pinnedModel76() || pickedModel76(chat))) / Math.max(1, found.length)
  const pages = found.map(async ({ url, read }, at) => {
    const text = await passagesFor(read.fullText ?? read.text, question, Math.floor(room))
    return `[PAGE ${at + 1}] ${read.pageUrl ?? url}\n${untrusted(`${titleOf(read)}${offerOf(read)}${text}`, 'page')}`
  })
  return (await Promise.all(pages)).join('\n\n')
}

function toldUnread(missing: readonly ReadAt[], chat: Chat, question: string): string {
  const words = urlsSaid(question).reduce((rest, url) => rest.replace(url, ' '), question)
  return tellUnread(
    missing.map(({ url, read }) => ({ name: shown(url), read })),
    tellingOf(words, chat.messages),
  )
}

/** A page whose text is at hand, as one that is open in the browser. */
export async function answerFromPage(chat: Chat, question: string, page: ReadPage): Promise<Answerable> {
  return answerFromPages(chat, question, [page], 'in the browser')
}

export interface ReadPage {
  url: string
  title: string
  text: string
}

/** Several, each with its number. `where` they were read is said in the steps of the answer. */
export async function answerFromPages(
  chat: Chat,
  question: string,
  pages: readonly ReadPage[],
  where: string,
): Promise<Answerable> {
  for (const page of pages) keepOpenPage(page)
  const room = Math.min(mostOfPages, roomForFiles(pinnedModel76() || pickedModel76(chat))) / pages.length
  const told = pages.map(async ({ url, title, text }, at) => {
    const passages = await passagesFor(text, question, Math.floor(room))
    return `[PAGE ${at + 1}] ${url}\n${untrusted([title, passages].filter(Boolean).join('\n\n'), 'own-page')}`
  })
  return {
    handled: false,
    findings: {
      text: (await Promise.all(told)).join('\n\n'),
      sources: pages.map(({ url, title }, at) => ({ n: at + 1, url, title: title || shown(url), isOpen: true })),
      steps: pages.map(({ url }) => `✓ Read ${shown(url)} ${where}`),
    },
    note: howToAnswer(pages.length > 1),
  }
}

function howToAnswer(areSeveral: boolean, shop: string = ''): string {
  const whose = areSeveral
    ? 'the pages above say; put the number of its page behind each statement, as in [1]'
    : 'the page above says'
  const store = shop && ` Name the store (${shop}), and say that you have read its product page.`
  const rest = areSeveral ? '' : ' Who wants the whole site has to hear that you have read this page alone.'
  return `[State only what ${whose}. If the question isn't covered there, say so plainly.${rest}${store}]`
}

const noPrice = 'The page read fine, but it shows no price or stock state — checking in the browser instead.'
const otherProduct = (product: string) =>
  `The page that opened is not the product asked for (${cut(product, 80)}) — checking in the browser instead.`
/** The user can pass these, and nobody else. */
const walls: readonly PageState[] = ['login_wall', 'blocked', 'consent_wall', 'loading_shell']

function whyBrowser({ text, state, via, error = '' }: PageRead): string {
  const isWall = !text && via !== 'gate' && walls.includes(state) && !error?.startsWith('blocked')
  return isWall
    ? `The page could not be read just now: it ${pageStateLabel(state)}. Checking in the browser instead.`
    : ''
}

/** Shops say the price for machines, also where the text leaves it to a script. */
export function offerOf({ offer, text, title }: PageRead): string {
  if (!offer) return ''
  const shown = offerVsPage106(offer, text, title)
  const note = shown && ` Note: the page itself shows ${shown}, and the page text wins.`
  return `${offerLine106(offer)}${note}\n\n`
}

const titleOf = ({ title, text }: PageRead) => (title && !text.startsWith(title) ? `${title}\n\n` : '')

function shown(url: string): string {
  return url
    .replace(/^https?:\/\/(?:www\.)?/i, '')
    .replace(/\/$/, '')
    .slice(0, 60)
}
