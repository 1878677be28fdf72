import type { Source } from '#chats/messages/message-fields'
import { escapeText, html, type Markup } from '#kit/markup'
import { fmtDate68 } from '#render/dates'
import { hostOf, safeHref } from '#render/links'
import { inTextOnly, inWholeLines } from '#render/outside-code'

const labels = { NOTE: 'Note', TIP: 'Tip', WARNING: 'Warning', IMPORTANT: 'Important', CAUTION: 'Caution' }
const callout = new RegExp(
  `<blockquote( dir="auto")?>\\s*<p>\\s*\\[!(${Object.keys(labels).join('|')})\\]\\s*(?:<br>\\s*)?`,
  'g',
)

/** A quote that begins with "[!NOTE]" and the like. */
export function callouts68(markup: string): string {
  return markup.replace(callout, (_, direction = '', kind: keyof typeof labels) => {
    // With a direction of its own, it doesn't decide that of the quote.
    const label = `<span class="callout-label68" dir="ltr">${labels[kind]}</span>`
    return `<blockquote${direction} class="callout68 callout-${kind.toLowerCase()}"><p>${label} `
  })
}

const countsUp = /^(\w+)\b.+\b\1$|\s[a-z]$/s

/** The marks of "C++ and Notepad++" stand behind a letter, and mean themselves, and so do those of "++i and i++". */
export function underline68(markup: string): string {
  return inTextOnly(markup, (text) =>
    text.replace(/(?<![\p{L}\p{N}+])\+\+(?!\s)([^+]+)(?<!\s)\+\+(?!\+)/gu, (marked, words) =>
      countsUp.test(words) ? marked : `<u>${words}</u>`,
    ),
  )
}

/** Their definitions, in the order in which they are listed. */
export type Footnotes = ReadonlyMap<string, string>

export function extractFootnotes68(text: string): { text: string; notes: Footnotes } {
  const notes = new Map<string, string>()
  const rest = inWholeLines(text, (all, words) =>
    all.replace(/^\[\^([\w-]{1,20})\]:[^\S\n]*(.*)$/gm, (_, id: string, note: string) => {
      // A second one would else be lost, and nobody would know what it says.
      notes.set(id, [notes.get(id), words.show(note)].filter(Boolean).join(' '))
      return ''
    }),
  )
  // Whole numbers first.
  const isNumber = (id: string) => /^(?:0|[1-9]\d*)$/.test(id)
  const numbers = [...notes].filter(([id]) => isNumber(id)).sort(([one], [other]) => Number(one) - Number(other))
  return { text: rest, notes: new Map([...numbers, ...[...notes].filter(([id]) => !isNumber(id))]) }
}

/** `show` makes markup of a note's text. */
export function footnoteRefs68(markup: string, notes: Footnotes, show: (note: string) => string = escapeText): string {
  if (notes.size === 0) return markup
  const withLinks = inTextOnly(markup, (text) =>
    text.replace(/\[\^([\w-]{1,20})\]/g, (mark, id: string) =>
      notes.has(id) ? `<sup class="fn68"><a href="#fn68-${id}" id="fnref68-${id}">${id}</a></sup>` : mark,
    ),
  )
  const list = Array.from(notes, ([id, note]) => {
    return `<div class="footnote68" id="fn68-${id}"><a href="#fnref68-${id}">${id}</a>. ${show(note)}</div>`
  })
  return `${withLinks}<div class="footnotes68">${list.join('')}</div>`
}

/** A card for each source that the answer names; nothing is fetched for it. */
export function linkCards68(markup: string, sources: readonly Source[] = []): string {
  const named = new Map<string, Source>()
  for (const source of sources) {
    const { url } = source
    if (url && !named.has(url) && (markup.includes(escapeText(url)) || markup.includes(url))) named.set(url, source)
  }
  if (named.size === 0) return markup
  return markup + html`<div class="link-cards68">${Array.from(named.values(), linkCard)}</div>`.text
}

function linkCard({ url, title, date }: Source): Markup {
  const host = hostOf(url)
  const inner = html`<span class="link-card-ic68" aria-hidden="true">${host ? [...host][0]!.toUpperCase() : '?'}</span><span class="link-card-title68">${title || url}</span><span class="link-card-src68">${host}${date ? ` · ${fmtDate68(date)}` : ''}</span>`
  const href = safeHref(url)
  if (!href) return html`<div class="link-card68">${inner}</div>`
  return html`<a class="link-card68" href="${href}" target="_blank" rel="noopener noreferrer">${inner}</a>`
}
