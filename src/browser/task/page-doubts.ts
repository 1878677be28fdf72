import { lineOf, linesOf, type PageLine } from '#browser/task/page-lines'
import type { Snapshot } from '#browser/task/record'
import { lvHost102 } from '#rules/pages/browser-address'
import type { PageElement } from '#rules/wire/live-view-routes'

/**
 * Which lines of a page say nothing about what has happened there: those that the user, or a task for them, has just
 * written into it, and those of others who want to be clicked.
 */
export interface Doubts {
  /** What stands in the fields of the page. */
  fields: string[]
  /** What stands on its buttons. A free time or a price may stand there too. */
  buttons: ReadonlySet<string>
  /** Lines of a text that is still being written. */
  drafts: ReadonlySet<PageLine>
  isAdvert(line: PageLine): boolean
}

const known = new WeakMap<Snapshot, Doubts>()

export function doubtsAbout(page: Snapshot): Doubts {
  const before = known.get(page)
  if (before) return before
  const written = page.elements.filter(isWrittenIn).map(({ text }) => lineOf(text).form)
  const fields = page.elements
    .filter(({ tag, type = '' }) => /^(?:input|textarea|select)$/.test(tag) && !noText.test(type))
    .map(({ value = '' }) => lineOf(value).form)
  const doubts: Doubts = {
    fields: [...fields, ...written].filter(Boolean),
    buttons: new Set(
      page.elements.flatMap(({ tag, text }) => (tag === 'button' && !/\d/.test(text) ? lineOf(text).form : [])),
    ),
    drafts: linesIn(page, written),
    isAdvert: advertsIn(page),
  }
  known.set(page, doubts)
  return doubts
}

const longestFailure = 1500

/** It only says that there is no such page, or that the site has failed. Some apps live behind such an answer. */
export const isFailure = ({ status = 200, text }: Snapshot): boolean => status >= 400 && text.length < longestFailure

const noText = /^(?:submit|button|image|reset|checkbox|radio|hidden|password)$/

/** Fields for longer texts are often no fields at all: their text is part of the page's. */
function isWrittenIn({ tag, role = '' }: PageElement): boolean {
  return /^(?:textbox|searchbox|combobox)$/.test(role) && !/^(?:input|textarea|select|button|a)$/.test(tag)
}

function linesIn(page: Snapshot, texts: readonly string[]): Set<PageLine> {
  const found = new Set<PageLine>()
  const all = texts.filter(Boolean)
  if (all.length === 0) return found
  for (const line of linesOf(page, page.text).lines) {
    if (all.some((text) => text.includes(line.form) || line.form.startsWith(text))) found.add(line)
  }
  return found
}

const label =
  /^(?:ads?|advertisement|advert|sponsored|promoted|anzeige|werbung|gesponsert|publicidad|anuncio|patrocinado|publicite|annonce|广告|廣告|推广|広告)(?![a-z\d])/
/** An advert is a few lines long. */
const mostBehind = 3

/** Asked only of lines that would prove something: a page has hundreds of links. */
function advertsIn(page: Snapshot): (line: PageLine) => boolean {
  const own = siteOf(lvHost102(page.url))
  let leaving: string[] | undefined
  return (line) => {
    leaving ??= page.elements
      .filter(({ tag, href = '' }) => tag === 'a' && /^https?:/.test(href) && siteOf(lvHost102(href)) !== own)
      .map(({ text }) => lineOf(text).form)
    const { lines } = linesOf(page, page.text)
    const at = lines.indexOf(line)
    return (
      leaving.some((text) => text.includes(line.form)) ||
      lines.slice(Math.max(0, at - mostBehind), at + 1).some(({ form }) => label.test(form))
    )
  }
}

/** "shop.example" for all that lies below it. */
function siteOf(host: string): string {
  return host.toLowerCase().split('.').slice(-2).join('.')
}

const denial =
  /(?:(?<![a-z])(?:not|never|cannot|no longer|failed to|unable to|nicht|kein[a-z]*|nie|no (?:se|ha|han|esta|fue|pudo|hemos|es)|ne|pas)(?![a-z])|n't(?![a-z])|未|没有|沒有|无法|無法|不能|失败|失敗)/

/** "Your order was not placed" has the words of an order that was. */
export function isDenied(line: string, pattern: string): boolean {
  if (denial.test(pattern)) return false
  const at = line.indexOf(pattern)
  const around = at < 0 ? line : line.slice(0, at + pattern.length + 20)
  const sentence = around
    .slice(0, at < 0 ? undefined : at)
    .split(/[.!?。！？]/)
    .pop()!
  return denial.test(at < 0 ? line : sentence + around.slice(at + pattern.length))
}
