import type { Source } from '#chats/message-fields'
import type { Chat } from '#core/records'
import { passagesFor } from '#files/for-model'
import { termsOf } from '#files/passages'
import { pinnedModel76 } from '#models/catalogue'
import { pickedModel76 } from '#models/picked-model'
import { roomForFiles } from '#models/talk-room'
import { tongueOf } from '#rules/language/languages'
import { type PageState, pageStateLabel } from '#rules/pages/page-state'
import { leavesOpen, offerLine106, offerVsPage106, productAsk, wrongProduct106 } from '#rules/pages/product-pages'
import { extractUrls, isBareUrlTurn } from '#rules/pages/urls'
import { cut } from '#rules/text'
import { storeName106 } from '#rules/time/watches'
import { untrusted } from '#rules/wire/model-calls'
import type { Findings } from '#tools/kinds'
import { cardOf, fetchPageRich88, type PageRead, selectPagePassages20 } from '#tools/search/pages'
import { verifiedRecord106 } from '#tools/search/verified-pages'
import { said } from '#wishes/said'

/**
 * What the pages of the answer before say on the next question. Nothing when the question has nothing to do with them:
 * they would only hold the answer up.
 */
export async function pagesFromBefore(sources: readonly Source[], question: string, signal?: AbortSignal) {
  const read = sources.slice(0, mostPages).map(async ({ url }, at) => {
    const page = await fetchPageRich88(url, { signal, allowBrowseDeep: false, maxAgeMinutes: 15 })
    const { fullText = '' } = page
    const text = fullText && isAbout(fullText, question) ? selectPagePassages20(fullText, question) : ''
    return text && `[PAGE ${at + 1}] ${url}\n${untrusted(`${offerOf(page)}${text}`, 'page')}`
  })
  return (await Promise.all(read)).filter(Boolean).join('\n\n')
}

/**
 * Whether a question goes on from the page that was just read: "When does the strike start?" would otherwise be looked up
 * on the web, and answered from some other strike.
 */
export async function isAboutPages({ messages }: Chat, question: string): Promise<boolean> {
  const { sources = [], pagesRead } = messages.findLast(({ role }) => role === 'assistant') ?? {}
  if (!pagesRead || question.length > longestFollowUp) return false
  const { pieces } = said(question)
  const idle = ['little', 'asks', 'when', 'time', 'last', 'end'] as const
  const words = pieces.flatMap(({ text, marks }) =>
    idle.some((mark) => marks.has(mark)) || text.length < 5 ? [] : text.toLowerCase(),
  )
  const reads = sources.slice(0, mostPages).map(async ({ url }) => {
    const { text = '' } = await fetchPageRich88(url, { allowBrowseDeep: false, maxAgeMinutes: 15 })
    // Of a page in another language the words tell nothing.
    const isOther = text !== '' && pieces.length > 3 && tongueOf(cut(text, 2000)) !== tongueOf(question)
    return isOther || words.some((word) => text.toLowerCase().includes(word))
  })
  return (await Promise.all(reads)).includes(true)
}

const longestFollowUp = 200
/** "Summarise it in three points" has no word of the page, and is about nothing else. */
const ofWhole = [
  /^(?:please |can you |could you )*(?:summari[sz]e|sum up|shorten|explain|translate|compare|quote|list) (?:it|this|that|them|these|both|the (?:page|article|text|site|post))(?!\w)/i,
  /^(?:please )?(?:summari[sz]e|summary|tl;?dr|more details?|tell me more)(?:\W*$| (?:in|as|with|for) )/i,
  /^(?:bitte )?(?:fass\p{L}*|erklär\p{L}*|übersetz\p{L}*|vergleich\p{L}*|kürz\p{L}*) (?:mir )?(?:es|das|sie|ihn|beide|den (?:artikel|text)|die seite)(?!\p{L})|^zusammenfassung\W*$/iu,
  /^(?:por favor,? )?(?:res[uú]me(?:lo|la)|trad[uú]ce(?:lo|la)|expl[ií]ca(?:lo|la)|comp[aá]ra(?:los|las)|resume (?:esto|eso|el artículo|la página))(?!\p{L})|^(?:résume|traduis|explique)[- ](?:le|la|les|ça)(?!\p{L})/iu,
  /^(?:请|請)?(?:总结|總結|翻译|翻譯|解释|解釋|比较|比較)(?:一下|它|这|這|成|\W*$)/,
]

function isAbout(page: string, question: string): boolean {
  if (question.length > longestFollowUp) return false
  const text = page.toLowerCase()
  const words = termsOf(question, page.length).filter((word) => word.length > 4 || /[^\p{Script=Latin}\d]/u.test(word))
  return (
    words.some((word) => text.includes(word)) ||
    /[?？؟]\s*$/.test(question) ||
    ofWhole.some((order) => order.test(question.trim()))
  )
}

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
  /** The page could be read only in a browser that the user sees and can sign in with. */
  forBrowser?: string
}

/** A page is read for one question: more of it would cost a model at home a minute. */
const mostOfPages = 24_000
const mostPages = 5

/**
 * Reads the pages that a message names, for the model to answer from them and from nothing else. What can't be read is
 * told as such, with the reason.
 */
export async function readUrlDeterministic20(
  chat: Chat,
  address: string,
  question: string,
  { product, productCheck, signal }: Wanted = {},
): Promise<Answerable> {
  const named = [...new Set([address, ...extractUrls(question)])]
  const addresses = named.slice(0, mostPages)
  const asks = productCheck ? (productAsk(question) ?? { price: true, stock: true }) : undefined
  const reads = await Promise.all(
    addresses.map(async (url) => ({ url, read: await fetchPageRich88(url, { signal, product: asks }) })),
  )
  const found = reads.filter(({ read }) => read.text)
  const missing = reads.filter(({ read }) => !read.text)
  const room = Math.min(mostOfPages, roomForFiles(pinnedModel76() || pickedModel76(chat))) / Math.max(1, found.length)
  const pages = found.map(async ({ url, read }, at) => {
    const text = await passagesFor(read.fullText ?? read.text, question, Math.floor(room))
    return `[PAGE ${at + 1}] ${read.pageUrl ?? url}\n${untrusted(`${titleOf(read)}${offerOf(read)}${text}`, 'page')}`
  })
  const steps = reads.map(
    ({ url, read }) => `${read.text ? '✓' : '✕'} ${read.text ? 'Read' : 'Could not read'} ${shown(url)}`,
  )
  const [{ read: only }, ...more] = reads as [(typeof reads)[0], ...typeof reads]
  const isOther = Boolean(product && only.text && wrongProduct106(only, product))
  const isOpen = Boolean(asks && only.text && leavesOpen(only, asks))
  if (asks && !chat.ephemeral && only.text && !isOther && !isOpen && more.length === 0)
    verifiedRecord106(only.pageUrl ?? address, only.offer?.name || only.title || question)
  const forBrowser = more.length > 0 ? '' : isOther ? otherProduct(product!) : isOpen ? noPrice : whyBrowser(only)
  return {
    handled: false,
    ...(forBrowser && { forBrowser }),
    findings: {
      text: (await Promise.all(pages)).join('\n\n'),
      sources: found.map(({ url, read }, at): Source => {
        return { n: at + 1, url: read.pageUrl ?? url, title: read.title || shown(url) }
      }),
      steps,
      seen: found.map(({ read }) => cardOf(read)).find(Boolean),
    },
    note: [
      (isBareUrlTurn(question) || !/\s/.test(question.trim())) && 'Summarise this page.',
      found.length > 0 && howToAnswer(found.length > 1, productCheck && more.length === 0 ? storeName106(address) : ''),
      ...missing.map(({ url, read }) => notRead(url, read)),
      named.length > mostPages && `[Only the first ${mostPages} pages were read. Say so.]`,
      missing.length > 0 && productCheck && notSoldOut,
      product && found.length > 0 && `The page is meant to show this product: ${product}. If it shows another, say so.`,
    ]
      .filter(Boolean)
      .join(' '),
  }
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
  const room = Math.min(mostOfPages, roomForFiles(pinnedModel76() || pickedModel76(chat))) / pages.length
  const told = pages.map(async ({ url, title, text }, at) => {
    const passages = await passagesFor(text, question, Math.floor(room))
    return `[PAGE ${at + 1}] ${url}\n${untrusted([title, passages].filter(Boolean).join('\n\n'), 'page')}`
  })
  return {
    handled: false,
    findings: {
      text: (await Promise.all(told)).join('\n\n'),
      sources: pages.map(({ url, title }, at) => ({ n: at + 1, url, title: title || shown(url) })),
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
  return `[State only what ${whose}. If the question isn't covered there, say so plainly.${store}]`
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
function offerOf({ offer, text, title }: PageRead): string {
  if (!offer) return ''
  const shown = offerVsPage106(offer, text, title)
  const note = shown && ` Note: the page itself shows ${shown}, and the page text wins.`
  return `${offerLine106(offer)}${note}\n\n`
}

const notSoldOut =
  'A page that could not be read says nothing about whether the product is in stock: never say it is out of stock.'

function notRead(url: string, { state, error, via }: PageRead): string {
  const why =
    error === 'dns resolution failed'
      ? 'has an address that does not exist'
      : // It was never asked.
        via === 'gate'
        ? 'has an address that this app does not read, such as one in a private network'
        : pageStateLabel(state)
  return `[The page at ${url} could not be read just now: it ${why}. Say that plainly first. Never guess what it says, and never take its address for its content; suggest to check the address or to paste the text here.]`
}

const titleOf = ({ title, text }: PageRead) => (title && !text.startsWith(title) ? `${title}\n\n` : '')

function shown(url: string): string {
  return url
    .replace(/^https?:\/\/(?:www\.)?/i, '')
    .replace(/\/$/, '')
    .slice(0, 60)
}
