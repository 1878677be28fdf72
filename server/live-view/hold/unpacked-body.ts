import { brotliDecompressSync, inflateRawSync } from 'node:zlib'
import { fromBytes } from '#rules/media/bytes'
import { fromOldLetters } from '#rules/pages/read-request'
import { safely } from '#rules/text'

/** What a browser tells of the body of a request. */
export interface Body {
  postData?: string
  postDataEntries?: { bytes?: string }[]
}

/** For a whole body, however many packs are in it. In bytes. */
const most = { unpacked: 5_000_000, packs: 20, looked: 2000 }

/** Whoever records visits packs what they send, or a part of a form, as do some shops. */
export function unpackedBody({ postData = '', postDataEntries = [] }: Body): string {
  const whole = Buffer.concat(postDataEntries.map(({ bytes = '' }) => Buffer.from(bytes, 'base64')))
  const wide = inTwoBytes(whole)
  if (wide) return wide
  const texts: string[] = []
  let from = 0
  let room = most.unpacked
  for (const { index } of [...whole.toString('latin1').matchAll(packs)].slice(0, most.packs)) {
    const found = index < from || room === 0 ? null : packAt(whole, index, room)
    if (!found) continue
    texts.push(whole.toString('utf8', from, index), found.text.toString())
    from = found.end
    room -= found.text.length
  }
  return from === 0
    ? (saidInBytes(whole) ?? withoutHead(whole) ?? inOldLetters(whole) ?? postData)
    : [...texts, whole.toString('utf8', from)].join('')
}

const isText = (text: string) => text !== '' && !text.includes('\ufffd')

/** Many a program talks in bytes, with numbers between its texts. */
function saidInBytes(whole: Buffer): string | undefined {
  const text = whole.toString()
  if (text === '' || (isText(text) && !/[^\P{C}\s]/u.test(text))) return undefined
  const said = fromBytes(whole)
  return said === undefined ? undefined : JSON.stringify(said)
}

/** A page may write its bytes as older sites did. What isn't written at all has other signs as well. */
function inOldLetters(whole: Buffer): string | undefined {
  if (whole.length === 0 || isText(whole.toString())) return undefined
  const text = whole
    .toString('latin1')
    .replace(/[\x80-\xff]+/g, (signs) => fromOldLetters(Uint8Array.from(Buffer.from(signs, 'latin1'))))
  return /[^\P{C}\s]/u.test(text) ? undefined : text
}

/** A browser can pack a whole body so that nothing in it says how. */
function withoutHead(whole: Buffer): string | undefined {
  if (whole.length === 0 || isText(whole.toString())) return undefined
  // A few signs may come out of anything.
  const [text] = [inflateRawSync, brotliDecompressSync]
    .map((open) => safely(() => open(whole, { maxOutputLength: most.unpacked }).toString(), ''))
    .filter(isText)
    .sort((one, other) => other.length - one.length)
  return text !== undefined && text.length > 3 ? text : undefined
}

/** A page may take two bytes for each letter. As a rule one of them is the same in a whole text, and the other one isn't. */
function inTwoBytes(whole: Buffer): string {
  if (whole.length < 8 || whole.length % 2 === 1) return ''
  const part = whole.subarray(0, most.looked)
  const [even, odd] = [0, 1].map((rest) => new Set(part.filter((_, at) => at % 2 === rest)).size) as [number, number]
  const isWide = part.includes(0) && Math.min(even, odd) * 3 <= Math.max(even, odd)
  return isWide ? new TextDecoder(even < odd ? 'utf-16be' : 'utf-16le').decode(whole) : ''
}

/** They begin where a line does. */
const packs = /(?<![^\n])(?:\x1f\x8b\x08|x[\x01^\x9c\xda])/g

/** Null where it is none, or grows into more than there is room for. */
function packAt(whole: Buffer, index: number, room: number): { text: Buffer; end: number } | null {
  const isGzip = whole[index] === 0x1f
  const start = isGzip ? endOfHead(whole, index) : index + 2
  const read = () => inflateRawSync(whole.subarray(start), { info: true, maxOutputLength: room }) as unknown as Unpacked
  const found = safely(read, null)
  return found && { text: found.buffer, end: start + found.engine.bytesWritten + (isGzip ? 8 : 4) }
}

interface Unpacked {
  buffer: Buffer
  engine: { bytesWritten: number }
}

/** Some name the file that was packed, and say more about it. */
function endOfHead(whole: Buffer, index: number): number {
  const marks = whole[index + 3] ?? 0
  const behindText = (at: number) => whole.indexOf(0, at) + 1 || whole.length
  let at = index + 10
  if (marks & 4) at += 2 + (whole[at] ?? 0) + (whole[at + 1] ?? 0) * 256
  if (marks & 8) at = behindText(at)
  if (marks & 16) at = behindText(at)
  return marks & 2 ? at + 2 : at
}
