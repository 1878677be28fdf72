import { domainToASCII } from 'node:url'
import { htmlToText } from '#rules/answers/research'
import { type MailPart, shownHtml, shownInMail } from '#rules/pages/shown-in-mail'
import { listOf, recordOf } from '#rules/record'
import { oneLine, safely, textOf } from '#rules/text'
import { withPlainSigns } from '../outside/signs'
import { Refused } from './service'

/** A mail as people write it. Whom it goes to stands in one text or a list, with or without names. */
export interface Draft {
  from?: unknown
  to?: unknown
  cc?: unknown
  bcc?: unknown
  subject?: unknown
  body?: unknown
  /** The `Message-ID` of the mail that is answered, and those of the talk before it. */
  inReplyTo?: unknown
  references?: unknown
  /** Nobody has written it just now, which other machines have to know. */
  isAutomatic?: unknown
  /** Files that go along, each with its name, its type and its `content` in Base64. */
  attachments?: unknown
}

export interface Address {
  name: string
  address: string
}

/** `Ann Lee <ann@lake.example>, "Lee, Ben" <ben@lake.example>` is two people. */
export function addressesIn(value: unknown): Address[] {
  const all = (Array.isArray(value) ? value : [value]).map(textOf).join(', ')
  const people = all.match(/(?:"(?:\\.|[^"\\])*"|<[^>]*>|[^",;<\n])+/g) ?? []
  return people
    .map((person) => oneLine(person))
    .filter(Boolean)
    .map((person) => {
      const [, named = '', inside] = /^(.*?)\s*<([^>]*)>$/.exec(person) ?? []
      const name = named.replace(/^"(.*)"$/, '$1').replace(/\\(.)/g, '$1')
      const [, user, host = ''] =
        /^([^\s@"(),:;<>[\]\\]+)@([^\s@"(),:;<>[\]\\]+)$/.exec((inside ?? person).trim()) ?? []
      const domain = domainToASCII(host)
      if (!user || !domain)
        throw new Refused('invalid_request', { missing: `a mail address for ${person}`, address: person })
      return { name, address: `${user}@${domain}` }
    })
}

/**
 * Who has written a mail, as nobody can take it for somebody else: "service@bank.example, The Bank <eve@evil.example>" is Eve, who has chosen all that
 * stands before her address.
 */
export function senderIn(from: string): string {
  const [, called = '', address = ''] = /^(.*)<([^<>\s]+@[^<>\s]+)>[^<>]*$/s.exec(from) ?? []
  if (!address) return from.replace(/\([^()]*\)/g, ' ').trim() || from
  const isPlain = /^\s*(?:"(?:\\.|[^"\\])*"|[^",;<>]*)\s*$/.test(called)
  return isPlain
    ? from
    : `"${oneLine(called)
        .trim()
        .replace(/["\\<>]/g, '')}" <${address}>`
}

/** The whole mail as it travels, for services that take it so. */
export function asMessage(draft: Draft): string {
  const people = (value: unknown) =>
    addressesIn(value)
      .map(({ name, address }) => (name ? `${inHeader(name, true)} <${address}>` : address))
      .join(',\r\n ')
  const ids = (value: unknown) => (textOf(value).match(/<[^<>\s]+>/g) ?? []).join('\r\n ')
  const headers = {
    From: people(draft.from),
    To: people(draft.to),
    Cc: people(draft.cc),
    Bcc: people(draft.bcc),
    Subject: inHeader(oneLine(textOf(draft.subject))),
    'In-Reply-To': ids(draft.inReplyTo),
    References: ids(draft.references || draft.inReplyTo),
    'Auto-Submitted': draft.isAutomatic === true ? 'auto-replied' : '',
    'MIME-Version': '1.0',
  }
  const body = Buffer.from(textOf(draft.body).replace(/\r\n?|\n/g, '\r\n')).toString('base64')
  const text = asPiece({ 'Content-Type': 'text/plain; charset=UTF-8' }, body)
  const files = listOf(draft.attachments).map(asAttachment)
  if (files.length === 0) return `${inLines(headers)}\r\n${text}`
  const pieces = [text, ...files].map((piece) => `--${border}\r\n${piece}\r\n`).join('')
  return `${inLines({ ...headers, 'Content-Type': `multipart/mixed; boundary="${border}"` })}\r\n\r\n${pieces}--${border}--`
}

/** No line of Base64 begins with two dashes. */
const border = '=_next_part'

const inLines = (headers: Record<string, string>): string =>
  Object.entries(headers)
    .flatMap(([name, value]) => (value ? `${name}: ${value}` : []))
    .join('\r\n')

const asPiece = (headers: Record<string, string>, base64: string): string =>
  `${inLines({ ...headers, 'Content-Transfer-Encoding': 'base64' })}\r\n\r\n${base64.replace(/.{76}/g, '$&\r\n')}`

function asAttachment(given: unknown): string {
  const { name, type, content } = recordOf(given)
  const kind = /^[\w.+-]+\/[\w.+-]+$/.test(textOf(type)) ? textOf(type) : 'application/octet-stream'
  const called = encodeURIComponent(Buffer.from(oneLine(textOf(name))).toString()).replace(
    /['()*]/g,
    (sign) => `%${sign.charCodeAt(0).toString(16)}`,
  )
  const file = Buffer.from(textOf(content), 'base64').toString('base64')
  return asPiece({ 'Content-Type': kind, 'Content-Disposition': `attachment; filename*=UTF-8''${called}` }, file)
}

/** Headers are plain ASCII in short lines; anything else is written as words of Base64, none of which splits a letter. */
function inHeader(text: string, isName = false): string {
  if (/^[\x20-\x7e]{0,60}$/.test(text)) return isName ? `"${text.replace(/["\\]/g, '\\$&')}"` : text
  const words = ['']
  for (const letter of text) {
    if (Buffer.byteLength(words.at(-1) + letter) > 39) words.push('')
    words[words.length - 1] += letter
  }
  return words.map((word) => `=?UTF-8?B?${Buffer.from(word).toString('base64')}?=`).join('\r\n ')
}

/** What a mail says, in lines, though it was made to look like a web page. Some of it is perhaps `unseen` there. */
export function textOfHtml(html: string, unseen: string[] = []): string {
  const odd: string[] = []
  const broken = shownHtml(withPlainSigns(html), odd)
    .replace(/\s+/g, ' ')
    .replace(/<br\s*\/?>|<\/(?:p|div|tr|li|h\d|blockquote|table)>/gi, '$&\n')
  const { text } = htmlToText(broken)
  unseen.push(...odd.map((words) => oneLine(htmlToText(words).text)).filter((words) => oneLine(text).includes(words)))
  return text
    .split('\n')
    .map((line) => line.trim())
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

export interface Attached {
  name: string
  type: string
  size: number
}

type Part = Record<string, unknown>

/** What a part of a message says about itself under this name, however that is written. */
export function headerOf(part: unknown, name: string): string {
  const found = listOf(recordOf(part).headers).find(
    (header) => textOf(recordOf(header).name).toLowerCase() === name.toLowerCase(),
  )
  return textOf(recordOf(found).value)
}

/** The text of a message in parts, as Gmail gives them. */
export const bodyOf = (payload: unknown, unseen: string[] = []): string =>
  shownInMail(asPart(payload, unseen)).replaceAll('\r\n', '\n').trim()

function asPart(payload: unknown, unseen: string[]): MailPart {
  const part = recordOf(payload)
  const type = textOf(part.mimeType || 'text/plain')
  const isText = !part.filename && /^text\/(?:plain|html)$/.test(type)
  const said = isText ? decoded(part) : ''
  const parts = listOf(part.parts).map((one) => asPart(one, unseen))
  return { type, text: type === 'text/html' ? textOfHtml(said, unseen) : said, parts }
}

/** Files that came along. Pictures that belong to the looks of the mail are none. */
export function attachedTo(payload: unknown): Attached[] {
  return partsIn(payload)
    .filter(
      (part) =>
        part.filename && !(/^inline/i.test(headerOf(part, 'Content-Disposition')) && headerOf(part, 'Content-ID')),
    )
    .map((part) => ({
      name: textOf(part.filename),
      type: textOf(part.mimeType),
      size: Number(recordOf(part.body).size) || 0,
    }))
}

function partsIn(payload: unknown): Part[] {
  const part = recordOf(payload)
  const inside = listOf(part.parts)
  return inside.length > 0 ? inside.flatMap(partsIn) : [part]
}

/** Gmail mostly turns texts into UTF-8 and leaves the header as it was, so the bytes themselves are asked first. */
function decoded(part: Part): string {
  const bytes = Buffer.from(textOf(recordOf(part.body).data), 'base64url')
  const [, charset = 'windows-1252'] = /charset="?([^\s";]+)/i.exec(headerOf(part, 'Content-Type')) ?? []
  const as = (name: string, fatal = false) => safely(() => new TextDecoder(name, { fatal }).decode(bytes), null)
  // Its text is all ASCII, and says nothing as such.
  if (/^iso-2022/i.test(charset) && bytes.includes(0x1b)) return as(charset) ?? bytes.toString()
  return as('utf-8', true) ?? as(charset) ?? bytes.toString('latin1')
}
