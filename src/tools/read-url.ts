import type { Source } from '#chats/message-fields'
import type { Chat } from '#core/records'
import { passagesFor } from '#files/for-model'
import { termsOf } from '#files/passages'
import { pinnedModel76 } from '#models/catalogue'
import { pickedModel76 } from '#models/picked-model'
import { roomForFiles } from '#models/talk-room'
import { untrusted } from '#rules/model-calls'
import { pageStateLabel } from '#rules/page-state'
import { extractUrls, isBareUrlTurn } from '#rules/urls'
import type { Findings } from '#tools/kinds'
import { fetchPageRich88, type PageRead, pageFromBefore, selectPagePassages20 } from '#tools/search/pages'

/**
 * What the pages of the answer before say on the next question. Nothing when the question has nothing to do with them:
 * they would only hold the answer up.
 */
export async function pagesFromBefore(sources: readonly Source[], question: string, signal?: AbortSignal) {
  const read = sources.slice(0, mostPages).map(async ({ url }, at) => {
    const { fullText = '' } = await pageFromBefore(url, { signal, allowBrowseDeep: false })
    const text = fullText && isAbout(fullText, question) ? selectPagePassages20(fullText, question) : ''
    return text && `[PAGE ${at + 1}] ${url}\n${untrusted(text, 'page')}`
  })
  return (await Promise.all(read)).filter(Boolean).join('\n\n')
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
}

/** A page is read for one question: more of it would cost a model at home a minute. */
const mostOfPages = 24_000
const mostPages = 3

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
  const addresses = [...new Set([address, ...extractUrls(question)])].slice(0, mostPages)
  const reads = await Promise.all(addresses.map(async (url) => ({ url, read: await fetchPageRich88(url, { signal }) })))
  const found = reads.filter(({ read }) => read.text)
  const missing = reads.filter(({ read }) => !read.text)
  const room = Math.min(mostOfPages, roomForFiles(pinnedModel76() || pickedModel76(chat))) / Math.max(1, found.length)
  const pages = found.map(async ({ url, read }, at) => {
    const text = await passagesFor(read.fullText ?? read.text, question, Math.floor(room))
    return `[PAGE ${at + 1}] ${read.pageUrl ?? url}\n${untrusted(`${titleOf(read)}${text}`, 'page')}`
  })
  const steps = reads.map(
    ({ url, read }) => `${read.text ? '✓' : '✕'} ${read.text ? 'Read' : 'Could not read'} ${shown(url)}`,
  )
  return {
    handled: false,
    findings: {
      text: (await Promise.all(pages)).join('\n\n'),
      sources: found.map(({ url, read }, at): Source => {
        return { n: at + 1, url: read.pageUrl ?? url, title: read.title || shown(url) }
      }),
      steps,
    },
    note: [
      (isBareUrlTurn(question) || !/\s/.test(question.trim())) && 'Summarise this page.',
      found.length > 0 && howToAnswer(found.length > 1, productCheck),
      ...missing.map(({ url, read }) => notRead(url, read)),
      missing.length > 0 && productCheck && notSoldOut,
      product && found.length > 0 && `The page is meant to show this product: ${product}. If it shows another, say so.`,
    ]
      .filter(Boolean)
      .join(' '),
  }
}

/** A page whose text is at hand, as one that is open in the browser. */
export async function answerFromPage(
  chat: Chat,
  question: string,
  { url, title, text }: { url: string; title: string; text: string },
): Promise<Answerable> {
  const room = Math.min(mostOfPages, roomForFiles(pinnedModel76() || pickedModel76(chat)))
  const told = await passagesFor(text, question, Math.floor(room))
  return {
    handled: false,
    findings: {
      text: `[PAGE 1] ${url}\n${untrusted([title, told].filter(Boolean).join('\n\n'), 'page')}`,
      sources: [{ n: 1, url, title: title || shown(url) }],
      steps: [`✓ Read ${shown(url)} in the browser`],
    },
    note: howToAnswer(false),
  }
}

function howToAnswer(areSeveral: boolean, productCheck?: boolean): string {
  const whose = areSeveral
    ? 'the pages above say; put the number of its page behind each statement, as in [1]'
    : 'the page above says'
  const store = productCheck ? ' Name the store, and say that you have read its product page.' : ''
  return `[State only what ${whose}. If the question isn't covered there, say so plainly.${store}]`
}

const notSoldOut =
  'A page that could not be read says nothing about whether the product is in stock: never say it is out of stock.'

function notRead(url: string, { state, error }: PageRead): string {
  const why = error === 'dns resolution failed' ? 'has an address that does not exist' : pageStateLabel(state)
  return `[The page at ${url} could not be read just now: it ${why}. Say that plainly first. Never guess what it says, and never take its address for its content; suggest to check the address or to paste the text here.]`
}

const titleOf = ({ title, text }: PageRead) => (title && !text.startsWith(title) ? `${title}\n\n` : '')

function shown(url: string): string {
  return url
    .replace(/^https?:\/\/(?:www\.)?/i, '')
    .replace(/\/$/, '')
    .slice(0, 60)
}
