import type { Token, Tokens } from 'marked'
import { isCalledLikeOther, personAt } from '#render/leads-elsewhere'
import { isHere } from '#render/links'
import { tokensOf } from '#render/parser'
import { escapePattern } from '#rules/phrases'
import { asSeen, hasNoLook, safely } from '#rules/text'

/**
 * Markdown that says what its reader has seen, and nothing besides: the address of "[plan][1]" stands in its link, and what no screen shows is
 * gone. A link whose address isn't to hide behind its words has it beside them.
 */
export function writtenOut(markdown: string, mayHide: MayHide = (_, words) => words === undefined): string {
  const text = asSeen(markdown)
  // What nobody can follow is shown as it stands.
  return safely(() => inside(tokensOf(text), text, mayHide), text)
}

/** Whether an address may stand behind the words of a link, or these words behind the picture at that address. */
type MayHide = (address: string, words?: string) => boolean

function inside(tokens: readonly Token[], source: string, mayHide: MayHide): string {
  let written = ''
  let rest = source
  for (const token of tokens) {
    const found = placeOf(token.raw, rest)
    if (!found) continue
    written += rest.slice(0, found.at) + one(token, found.text, mayHide)
    rest = rest.slice(found.at + found.text.length)
  }
  return written + rest
}

/** In a quote or a list, each line has signs before it that the parser has taken off. */
function placeOf(raw: string, source: string): { at: number; text: string } | null {
  const at = source.indexOf(raw)
  if (at >= 0) return { at, text: raw }
  const lines = raw.trim().split('\n')
  const found = new RegExp(lines.map((line) => escapePattern(line.trim())).join('\\s*\\n[\\s>]*'))
  const match = found.exec(source)
  return match && { at: match.index, text: match[0] }
}

function one(token: Token, source: string, mayHide: MayHide): string {
  if (token.type === 'def') return ''
  if (token.type === 'link') return linkOf(token as Tokens.Link, source, mayHide)
  if (token.type === 'image') {
    const { text, href, title } = token as Tokens.Image
    // What loads by itself has no words in view, and in such data more may lie than the picture.
    if (/^(?:data|blob|https?):|^\//i.test(href) && isHere(href) && !mayHide(href, text))
      return /^data:/i.test(href) ? '' : `![](${destination(href)})`
    return title || !source.endsWith(')') ? `![${text}](${destination(href)})` : source
  }
  if (token.type === 'code') return codeOf(token as Tokens.Code, source)
  const { tokens, items, header, rows } = token as Partial<Omit<Tokens.Table, 'type'>> & {
    tokens?: Token[]
    items?: Token[]
  }
  const cells = header && rows && [header, ...rows].flat().flatMap((cell) => cell.tokens)
  if (token.type === 'list' && items) return listOf(token as Tokens.List, source, mayHide)
  const within = tokens ?? items ?? cells
  if (within) return inside(within, source, mayHide)
  return token.type === 'text' ? source.replace(byName, (name) => (hasNoLook(name) ? '' : name)) : source
}

/** Whatever number stands before an item, the next one in the row is seen. */
function listOf({ items, ordered, start }: Tokens.List, source: string, mayHide: MayHide): string {
  let written = ''
  let rest = source
  for (const [at, { raw, tokens }] of items.entries()) {
    const found = placeOf(raw, rest)
    if (!found) continue
    const text = inside(tokens, found.text, mayHide)
    const number = `$1${Number(start || 0) + at}`
    written += rest.slice(0, found.at) + (ordered ? text.replace(/^(\s*)\d+/, number) : text)
    rest = rest.slice(found.at + found.text.length)
  }
  return written + rest
}

/** "&zwj;" and "&#8203;" */
const byName = /&(?:#\d{1,7}|#x[\da-f]{1,6}|\w{2,30});/gi

function linkOf({ text, href, title, tokens }: Tokens.Link, source: string, mayHide: MayHide): string {
  // An address that stands there by itself.
  if (!source.startsWith('[')) return source
  if (!text.trim()) return ''
  const words = inside(tokens, text, mayHide)
  // A place in the app is none for others, and what stands in its address nobody has seen.
  if (!/^(?:https?|mailto|tel):/i.test(href)) return words
  if (words !== href && !mayHide(href)) return `${words} (${href})`
  const person = personAt(href)
  if (person && isCalledLikeOther(words, href)) return `${words} (${person})`
  const plain = withoutCopies(href)
  const isAsItWas = !title && words === text && plain === href && source.endsWith(')')
  return isAsItWas ? source : `[${words}](${destination(plain)})`
}

/** Nobody sees who else would get what they write there. */
const withoutCopies = (address: string): string =>
  /^mailto:/i.test(address) ? address.replace(/([?&])(?:to|cc|bcc)=[^&]*(?:&|$)/gi, '$1').replace(/[?&]$/, '') : address

const destination = (address: string) => (/[\s()<>]/.test(address) ? `<${address}>` : address)

/** Behind the name of a language nothing is shown, and of a drawing neither remarks nor what is said to those who don't see it. */
const unseenInDrawing =
  /^[\s>]*(?:%%|click\s|acc(?:Title|Descr)\s*:).*\n|^[\s>]*accDescr\s*\{[^}]*\}|;\s*acc(?:Title|Descr)\s*:[^\n]*/gm
function codeOf({ lang = '' }: Tokens.Code, source: string): string {
  const code = /\s/.test(lang.trim()) ? source.replace(/^(\s*(?:`{3,}|~{3,})[^\S\n]*\S+)[^\n]*/, '$1') : source
  if (!/^mermaid\b/i.test(lang)) return code
  // Of what stands before it, the title alone is drawn.
  const drawn = code.replace(
    /^([\s>]*---\n)([\s\S]*?)(\n[\s>]*---\n)/m,
    (_, start, head: string, end) => start + (/^[\s>]*title:.*/m.exec(head)?.[0] ?? '') + end,
  )
  return drawn.replace(unseenInDrawing, '')
}
